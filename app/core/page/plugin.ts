/*
 * Puts shared helpers within reach of every component of the app. The one `properties` object
 * serves both sides: `install` copies it to the app's global properties at run time, and the type
 * derived from it extends Vue's component type, so a helper added there is typed without a second
 * list. The message centre is provided under a string key instead, and components must inject it.
 */
import type { App } from 'vue'
import { $apiUrls, getEnvironmentConfig, getKakaoRedirectUri } from '../http/api-urls'
import { $sendBranchId } from '../session/branch-id'
import { $dialog } from '../dialogs/dialog'
import { isDesktop } from '../environment'
import { $getErrorMessage } from '../dialogs/failure'
import { $format } from '../text/format'
import { $globalState, $setGlobalState } from '../session/global-state'
import { $http } from '../http/client'
import { globalMessageSystem } from '../dialogs/message-centre'
import { $notify, $toast } from '../dialogs/notify'
import * as labels from '../text/status-labels'

/** Available in every template without an import. */
const properties = {
  $http,
  $apiUrls,
  $env: { isDesktop: isDesktop() },
  $getEnvironmentConfig: getEnvironmentConfig,
  $getKakaoRedirectUri: getKakaoRedirectUri,
  $globalState,
  $setGlobalState,
  $sendBranchId,
  $format,
  $dialog,
  $getErrorMessage,
  $toast,
  $notify,
  $delivery_method: labels.deliveryMethodLabel,
  $delivery_status: labels.deliveryStatusLabel,
  $delivery_status_style: labels.deliveryStatusStyle,
  $rental_status: labels.rentalStatusLabel,
  $rental_status_style: labels.rentalStatusStyle,
  $status: labels.orderStatusLabel,
}
type Properties = typeof properties

/**
 * Merges with Vue's own interface. Without it the helpers would still work, but type checking
 * would reject them in components.
 */
declare module 'vue' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type -- the properties are declared above
  interface ComponentCustomProperties extends Properties {}
}

export const globalObjectPlugin = {
  install(app: App) {
    Object.assign(app.config.globalProperties, properties)
    app.provide('globalMessageSystem', globalMessageSystem)
  },
}
