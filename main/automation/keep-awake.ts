import { log } from '../log'
import { platform } from '../platform'

let holders = 0
let release: (() => void) | null = null

/** Keeps the computer awake while at least one holder has not called the returned function. */
export function keepAwake(): () => void {
  holders++
  try {
    release ??= platform().blockPowerSave()
  } catch (error) {
    log.warn('Crawling', '절전 차단 시작 실패(무시):', error)
  }
  let isHeld = true
  return () => {
    if (!isHeld) return
    isHeld = false
    if (--holders > 0) return
    try {
      release?.()
    } catch (error) {
      log.warn('Crawling', '절전 차단 해제 실패(무시):', error)
    }
    release = null
  }
}
