import { pause } from './pause'
import { $dialog } from './dialogs/dialog'
import { pageSettings } from './environment'

/** The Korean address search is a third-party script, loaded on first use. */

interface PickedAddress {
  zonecode: string
  address: string
  roadAddress?: string
  jibunAddress?: string
  buildingName?: string
}

interface PostcodeOptions {
  oncomplete: (address: PickedAddress) => void
  width?: number
  height?: number
  left?: number
  top?: number
}

interface PostcodeService {
  new (options: PostcodeOptions): { open: (place?: { left?: number; top?: number }) => void }
}

declare global {
  interface Window {
    daum?: { Postcode?: PostcodeService }
  }
}

const SCRIPT_NAME = 'postcode.v2.js'
const isReady = () => !!window.daum?.Postcode

async function becomesReady(waitMs: number): Promise<boolean> {
  const deadline = Date.now() + waitMs
  while (!isReady()) {
    if (Date.now() >= deadline) return false
    await pause(100)
  }
  return true
}

function loadPostcodeScriptTag(timeoutMs: number): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script')
    const fail = (message: string) => {
      clearTimeout(timer)
      script.remove()
      reject(new Error(message))
    }
    const timer = setTimeout(() => fail('주소 검색 스크립트 로드 시간 초과'), timeoutMs)
    script.onload = () => {
      clearTimeout(timer)
      resolve()
    }
    script.onerror = () => fail('주소 검색 스크립트 로드 실패')
    const address = pageSettings().postcodeScript
    if (!address) return fail('주소 검색 스크립트 로드 실패')
    script.src = address
    document.head.append(script)
  })
}

/** Resolves when the search can be opened. A script element that is not ready after `waitMs` is replaced. */
export async function ensurePostcodeScript({ waitMs = 3000, timeoutMs = 10_000 } = {}): Promise<void> {
  if (isReady()) return
  const present = document.querySelector(`script[src*="${SCRIPT_NAME}"]`)
  if (present) {
    if (await becomesReady(waitMs)) return
    present.remove()
  }
  await loadPostcodeScriptTag(timeoutMs)
  if (!isReady()) throw new Error('주소 검색 스크립트가 준비되지 않았습니다')
}

/** Opens the search with the caller's options; the picked address arrives through `oncomplete`. */
export async function openPostcodePopup(options: PostcodeOptions): Promise<void> {
  await ensurePostcodeScript()
  new window.daum!.Postcode!(options).open()
}

/** Opens the address search in the middle of the window. If it cannot be loaded, the user sees an error. */
export async function searchAddress(onPick: (address: PickedAddress) => void): Promise<void> {
  const [width, height] = [500, 600]
  const left = Math.ceil((innerWidth - width) / 2)
  const top = Math.ceil((innerHeight - height) / 2)
  try {
    await openPostcodePopup({ oncomplete: onPick, width, height, left, top })
  } catch (error) {
    console.error('주소 검색 서비스 로딩 실패:', error)
    await $dialog.alert(
      'error',
      '오류',
      '주소 검색 서비스를 불러올 수 없습니다.\n인터넷 연결을 확인하고 다시 시도해주세요.',
    )
  }
}
