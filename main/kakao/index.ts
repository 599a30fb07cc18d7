/*
 * Connects the page's three Kakao requests to the popup sign-in, the opening of an external
 * address and the stored deep link.
 */
import { handle } from '../channels'
import { platform } from '../platform'
import { takeKakaoDeepLink } from './deep-link'
import { isKakaoAddress, openKakaoLoginWindow } from './login-window'

export function registerKakao() {
  handle('kakao-login', openKakaoLoginWindow)
  handle('kakao-open-external', async (address) => {
    // Throws on text that is no URL, before the host check answers.
    new URL(address)
    if (!isKakaoAddress(address)) return { success: false, error: 'invalid_auth_url' }
    await platform().openExternal(address)
    return { success: true }
  })
  handle('kakao-deeplink-ready', takeKakaoDeepLink)
}
