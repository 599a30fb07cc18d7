import { desktop } from '../environment'
import { clearSession } from './session'

export interface AppUpdate {
  previousVersion: string
  currentVersion: string
}
let parked: AppUpdate | null = null

/** Ends the session at the first start of a new version; returns whether it did. Never rejects. */
export async function consumeAppUpdateNotice(host = desktop()): Promise<boolean> {
  if (!host?.consumeAppUpdateFlag) return false
  try {
    const flag = (await host.consumeAppUpdateFlag()) as Partial<AppUpdate> & { updated?: boolean }
    if (flag?.updated !== true) return false
    const { previousVersion, currentVersion } = flag
    if (previousVersion && currentVersion) parked = { previousVersion, currentVersion }
    clearSession()
    console.info(
      `앱 업데이트 감지(${previousVersion || '없음'} → ${currentVersion}) — 다시 로그인이 필요합니다.`,
    )
    return true
  } catch (error) {
    console.warn('앱 업데이트 여부 확인 실패:', (error as Error).message)
    return false
  }
}

/** The update that the login page announces; null from the second call on. */
export function takeParkedAppUpdate(): AppUpdate | null {
  const update = parked
  parked = null
  return update
}
