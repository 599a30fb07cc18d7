import { confirmCard } from '../ask-user'
import { log } from '../log'
import { platform, type MainWindow } from '../platform'
import { isQuitting, quit } from '../quit/quit'

const CHECK_INTERVAL = 10_000
const FREEZE_TIME = 10_000

const QUESTION = {
  type: 'warning',
  title: '테보의료기',
  message: '화면이 응답하지 않습니다.',
  detail: '기다리면 하던 작업이 이어질 수 있습니다.\n화면을 다시 열면 저장하지 않은 내용은 사라집니다.',
  buttons: ['기다리기', '화면 다시 열기', '종료'],
  defaultId: 0,
  cancelId: 0,
} as const

async function checkPage(window: MainWindow, reopen: () => Promise<void>) {
  if (!(await window.isFrozen(FREEZE_TIME)) || isQuitting() || confirmCard.handleFrozenPage()) return
  log.warn('Window', '화면이 응답하지 않습니다.')
  const { response } = await platform().messageBox({ ...QUESTION, buttons: [...QUESTION.buttons] })
  if (response === 1) await reopen()
  if (response === 2) await quit()
}

/** Checks the page regularly: if it is frozen, not even its close button works. */
export function watchForFreeze(window: MainWindow, reopen: () => Promise<void>) {
  const next = () => {
    if (!window.alive || isQuitting()) return
    checkPage(window, reopen)
      .catch((error) => log.warn('Window', '화면 확인 실패:', error))
      .finally(() => setTimeout(next, CHECK_INTERVAL).unref())
  }
  setTimeout(next, CHECK_INTERVAL).unref()
}
