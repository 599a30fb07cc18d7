import type { ConfirmCardRequest } from '@bridge'
import { askUser } from '../ask-user'
import { claimsUnderWay } from '../automation/runs'
import { log } from '../log'
import { platform } from '../platform'
import { mainWindow } from '../window/current'
import { cleanupOnQuit, isInstallationPending } from './clean-up'

/** After the clean-up, the process is ended at the latest after this time. */
const EXIT_TIMEOUT = 3000

const QUESTION: ConfirmCardRequest = {
  type: 'question',
  buttons: ['종료', '취소'],
  defaultId: 1,
  cancelId: 1,
  title: '프로그램 종료',
  message: '프로그램을 종료하시겠습니까?',
  detail:
    '작성 중이던 주문서는 남아 있어 다음에 이어서 쓸 수 있습니다. 그 밖에 입력하던 내용은 저장되지 않습니다.',
  icon: 'quit',
}

let quitting = false
let ending: Promise<void> | null = null

/** True after the user has confirmed quitting, or during an update. No more questions are shown then. */
export const isQuitting = () => quitting

/** Set to false only if the program continues after a failed update. */
export function markQuitting(on = true) {
  quitting = on
  if (!on) ending = null
}

/** Text for the question before quitting: which running claims would be interrupted. */
export function runningClaimsWarning() {
  const [first, ...others] = claimsUnderWay()
  if (!first) return ''
  const whose = others.length ? `${first}님 외 ${others.length}건` : `${first}님`
  return `${whose}의 공단 청구가 진행 중입니다. 종료하면 중단되며, 접수 여부를 확인해야 할 수 있습니다.\n`
}

async function confirmQuit(): Promise<boolean> {
  if (quitting) return true
  try {
    const { response } = await askUser({ ...QUESTION, detail: runningClaimsWarning() + QUESTION.detail })
    if (response === 0) quitting = true
    return response === 0
  } catch (error) {
    log.error('App', '대화상자 표시 중 오류 발생', error)
    return false
  }
}

/** Asks the user before quitting. Without a page it quits at once. */
export async function requestQuit() {
  if (mainWindow()?.alive && !(await confirmQuit())) return
  await quit()
}

async function end(code: number) {
  quitting = true
  // Not awaited: a frozen page may never respond.
  void mainWindow()
    ?.hide()
    .catch(() => {})
  await cleanupOnQuit()
  const forced = setTimeout(() => {
    log.warn('App', '종료 후처리 지연 — 강제 종료')
    process.exit(code)
  }, EXIT_TIMEOUT)
  if (isInstallationPending()) clearTimeout(forced)
  await platform().close()
  process.exit(code)
}

/** Quits without a question. Further calls return the same promise. */
export function quit(code = 0): Promise<void> {
  return (ending ??= end(code))
}
