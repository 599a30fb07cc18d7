import type { ConfirmCardRequest } from '@bridge'
import { log } from './log'
import type { MainWindow, MessageBox } from './platform'

interface App {
  window(): Pick<MainWindow, 'alive' | 'visible'> | null
  /** Whether the page still runs its scripts. */
  pageResponds(): Promise<boolean>
  showCard(): void
  messageBox(box: MessageBox, signal?: AbortSignal): Promise<{ response: number }>
}

interface Question {
  request: ConfirmCardRequest
  answer: Promise<{ response: number }>
  finish(answer: { response: number }): void
  /** asked: the page has not taken it yet; taken: the card is on the screen; box: a message box asks instead. */
  state: 'queued' | 'asked' | 'taken' | 'box'
  /** Aborted when nobody needs the answer any more. */
  signal?: AbortSignal
  fallback?: NodeJS.Timeout
}

/** How long the page may take to pick a question up. */
export const PAGE_TIMEOUT = 3000

/** Asks the user through a card in the main window, or through a message box where the page cannot show it. */
export class ConfirmCard {
  private questions: Question[] = []

  constructor(private app: App) {}

  /**
   * One question at a time: an equal one shares the answer of the open one, a different one waits for its turn. With the
   * signal it is taken back, as if it had been cancelled.
   */
  ask(request: ConfirmCardRequest, signal?: AbortSignal): Promise<{ response: number }> {
    if (signal?.aborted) return Promise.resolve({ response: request.cancelId })
    const key = JSON.stringify(request)
    const equal = this.questions.find((question) => JSON.stringify(question.request) === key)
    if (equal) {
      void this.replaceFrozenCard(equal)
      return equal.answer
    }
    let finish!: Question['finish']
    const answer = new Promise<{ response: number }>((resolve) => (finish = resolve))
    const question: Question = { request, answer, finish, state: 'queued', signal }
    this.questions.push(question)
    signal?.addEventListener('abort', () => this.withdraw(question), { once: true })
    if (this.questions.length === 1) this.present(question)
    return answer
  }

  /** The page froze: a question that it shows is asked by a box. False when nothing is asked. */
  handleFrozenPage(): boolean {
    const open = this.questions[0]
    if (open?.state === 'taken') this.askInMessageBox(open)
    return open !== undefined
  }

  /** The page takes the question; null when none waits. */
  pull(): ConfirmCardRequest | null {
    const open = this.questions[0]
    if (!open || open.state === 'box') return null
    clearTimeout(open.fallback)
    open.state = 'taken'
    return open.request
  }

  respond(index: unknown) {
    const open = this.questions[0]
    if (!open || open.state === 'box') return
    const valid = typeof index === 'number' && open.request.buttons[index] !== undefined
    this.finish(open, valid ? index : open.request.cancelId)
  }

  /** The page was loaded anew, crashed or is gone: a card that it showed went with it. */
  handlePageChange() {
    const open = this.questions[0]
    if (open && open.state !== 'box') this.present(open)
  }

  private present(question: Question) {
    clearTimeout(question.fallback)
    const window = this.app.window()
    if (!window?.alive || !window.visible) return this.askInMessageBox(question)
    question.state = 'asked'
    question.fallback = setTimeout(() => {
      log.warn('ConfirmCard', '카드가 응답하지 않아 기본 대화상자로 되돌립니다.')
      this.askInMessageBox(question)
    }, PAGE_TIMEOUT)
    this.app.showCard()
  }

  private askInMessageBox(question: Question) {
    clearTimeout(question.fallback)
    question.state = 'box'
    const { type, buttons, defaultId, cancelId, title, message, detail } = question.request
    void this.app
      .messageBox({ type, buttons, defaultId, cancelId, title, message, detail }, question.signal)
      .catch(() => ({ response: cancelId }))
      .then((answer) => this.finish(question, answer.response))
  }

  /** Asked again while the card is on the screen: a page that froze under it can't be answered any more. */
  private async replaceFrozenCard(question: Question) {
    if (question.state === 'taken' && !(await this.app.pageResponds())) this.handleFrozenPage()
  }

  private withdraw(question: Question) {
    if (this.questions[0] !== question) {
      this.questions = this.questions.filter((one) => one !== question)
      return question.finish({ response: question.request.cancelId })
    }
    const isShown = question.state === 'taken'
    this.finish(question, question.request.cancelId)
    // The page looks again, finds no question and closes its card.
    if (isShown && !this.questions.length) this.app.showCard()
  }

  private finish(question: Question, response: number) {
    if (this.questions[0] !== question) return
    clearTimeout(question.fallback)
    this.questions.shift()
    question.finish({ response })
    if (this.questions[0]) this.present(this.questions[0])
  }
}
