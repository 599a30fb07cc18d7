/*
 * Gathers the app's shared helpers in one object and hands them to Vue when the plugin is
 * installed. The type of that same object extends Vue's component type, so templates are checked
 * against what is really there. The message centre goes another way, through `provide`.
 */
import type { App } from 'vue'
import { $apiUrls, getEnvironmentConfig, getKakaoRedirectUri } from './api-urls'
import { $sendBranchId } from './branch-id'
import { $dialog } from './dialog'
import { isDesktop } from './environment'
import { $getErrorMessage } from './failure'
import { $format } from './format'
import { $globalState, $setGlobalState } from './global-state'
import { $http } from './http/client'
import { globalMessageSystem } from './message-centre'
import { $notify, $toast } from './notify'
import * as labels from './status-labels'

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
 * A helper added to or removed from `properties` changes the component type with it, so nothing
 * has to be declared twice.
 */
declare module 'vue' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type -- the properties are declared above
  interface ComponentCustomProperties extends Properties {}
}

export const globalObjectPlugin = {
  install(app: App) {
    Object.assign(app.config.globalProperties, properties)
    // Components get this one with `inject` under the same string; it is no template property.
    app.provide('globalMessageSystem', globalMessageSystem)
  },
}
