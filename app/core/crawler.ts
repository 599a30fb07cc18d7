import type { DesktopBridge } from '@bridge/index'
import { $dialog } from './dialogs/dialog'
import { desktop } from './environment'

/** The host, which does the crawling. In a plain browser the user sees a warning and the result is undefined. */
export async function crawler(): Promise<DesktopBridge | undefined> {
  const host = desktop()
  if (!host) await $dialog.alert('warning', '알림', '크롤링은 데스크톱 앱에서만 사용 가능합니다.')
  return host
}
