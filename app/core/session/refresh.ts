import type { StoredUserInfo } from '@bridge/server'
import { $apiUrls } from '../http/api-urls'
import { desktop } from '../environment'
import { sendDirectly } from '../http/direct'
import { sendThroughHost } from '../http/host'
import { readValues } from '../http/read-values'
import { mergeUser } from './session'
import { issueTime, isTokenValid, storedToken } from './token'

let running: Promise<string | null> | undefined

/** Returns a new token for this one, or null. Simultaneous calls share one request. */
export function refreshSession(old: string): Promise<string | null> {
  const current = storedToken()
  if (current && current !== old) return Promise.resolve(current)
  running ??= requestToken(old).finally(() => (running = undefined))
  return running
}

const DAY_MS = 24 * 3_600_000
const CHECK_MS = 30 * 60_000

/** Renews a token that is a day old: a login that expires would close the pages on which the user is typing. */
export function keepSessionAlive(): void {
  setInterval(() => {
    const token = storedToken()
    if (token && isTokenValid(token) && Date.now() - issueTime(token) > DAY_MS) void refreshSession(token)
  }, CHECK_MS)
}

interface Renewal {
  statusCode?: number | string
  token?: string
  userInfo?: StoredUserInfo
}

async function requestToken(old: string): Promise<string | null> {
  try {
    const send = desktop() ? sendThroughHost : sendDirectly
    const reply = await send({
      method: 'post',
      url: `${$apiUrls.corvanta}/refreshToken`,
      data: {},
      headers: { Authorization: `Bearer ${old}` },
      timeout: 5000,
    })
    // Meanwhile the user may have signed out or changed.
    const { statusCode, token, userInfo } = readValues(reply.data ?? {}) as Renewal
    if (Number(statusCode) !== 200 || !token || storedToken() !== old) return null
    localStorage.setItem('token', token)
    if (userInfo) await mergeUser(userInfo)
    return token
  } catch (error) {
    console.error('토큰 갱신 실패:', (error as Error).message)
    return null
  }
}
