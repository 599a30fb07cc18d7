import type { StoredUserInfo } from '@bridge/server'
import { $apiUrls } from '../http/api-urls'
import { sendDirectly } from '../http/direct'
import { mergeUser } from './session'
import { storedToken } from './token'

let running: Promise<string | null> | undefined

/** Returns a new token for one that the server refused, or null. Simultaneous calls share one request. */
export function refreshSession(refused: string): Promise<string | null> {
  const current = storedToken()
  if (current && current !== refused) return Promise.resolve(current)
  running ??= requestToken(refused).finally(() => (running = undefined))
  return running
}

interface Renewal {
  statusCode?: number
  token?: string
  userInfo?: StoredUserInfo
}

async function requestToken(refused: string): Promise<string | null> {
  try {
    const reply = await sendDirectly({
      method: 'post',
      url: `${$apiUrls.corvanta}/refreshToken`,
      data: {},
      headers: { Authorization: `Bearer ${refused}` },
      timeout: 5000,
    })
    // Meanwhile the user may have signed out or changed.
    const { statusCode, token, userInfo } = (reply.data ?? {}) as Renewal
    if (statusCode !== 200 || !token || storedToken() !== refused) return null
    localStorage.setItem('token', token)
    if (userInfo) await mergeUser(userInfo)
    return token
  } catch (error) {
    console.error('토큰 갱신 실패:', (error as Error).message)
    return null
  }
}
