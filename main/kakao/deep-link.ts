/*
 * Finds a Kakao sign-in link in a list of arguments, reads its code or error, and hands it to the
 * page. A link that arrives before the page has loaded, or without a live window, waits in a
 * single slot until the page fetches it.
 */
import type { KakaoDeepLink } from '@bridge'
import { pageLoadedAt, send } from '../channels'
import { log } from '../log'
import { mainWindow } from '../window/current'

const LINK = 'corvanta://oauth/kakao'

/**
 * Holds one link at most; a later one replaces it.
 */
let waiting: KakaoDeepLink | null = null

export const findKakaoDeepLink = (args: readonly unknown[]) =>
  args.find((arg): arg is string => typeof arg === 'string' && arg.startsWith(LINK))

function readKakaoDeepLink(address: string): KakaoDeepLink {
  const { searchParams } = new URL(address)
  return { code: searchParams.get('code') || null, error: searchParams.get('error') || null }
}

/** Sends the link to the page, or stores it until the page asks for it. */
export function deliverKakaoDeepLink(address: string | undefined) {
  if (!address) return
  let link: KakaoDeepLink
  try {
    link = readKakaoDeepLink(address)
  } catch (error) {
    return log.warn('Kakao', '딥링크 파싱 실패 (무시):', (error as Error).message)
  }
  const window = mainWindow()
  if (!window?.alive || !pageLoadedAt()) {
    waiting = link
    return
  }
  send('kakao-deeplink', link)
  void window.focus().catch(() => {})
}

export function takeKakaoDeepLink() {
  const link = waiting
  // Emptied so that the same link is not handed out twice.
  waiting = null
  return link
}
