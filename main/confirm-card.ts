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
  /** offered: the page has not fetched the question yet; card and box: where the question is shown. */
  state: 'queued' | 'offered' | 'card' | 'box'
  /** Withdraws the question. */
  signal?: AbortSignal
  fallback?: NodeJS.Timeout
}

/** Time the page has to fetch a question. */
export const PAGE_TIMEOUT = 3000

/** Asks the user with a card in the main window, or with a message box if the page can't show it. */
export class ConfirmCard {
  private questions: Question[] = []

  constructor(private app: App) {}

  /**
   * Shows one question at a time. Equal questions share one answer; different ones wait in a queue. The signal withdraws
   * the question and returns the cancel button.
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

  /** Moves a question from the frozen page to a message box. Returns false if there is no question. */
  handleFrozenPage(): boolean {
    const open = this.questions[0]
    if (open?.state === 'card') this.askInMessageBox(open)
    return open !== undefined
  }

  /** The page fetches the question; null if there is none. */
  pull(): ConfirmCardRequest | null {
    const open = this.questions[0]
    if (!open || open.state === 'box') return null
    clearTimeout(open.fallback)
    open.state = 'card'
    return open.request
  }

  respond(index: unknown) {
    const open = this.questions[0]
    if (!open || open.state === 'box') return
    const valid = typeof index === 'number' && open.request.buttons[index] !== undefined
    this.finish(open, valid ? index : open.request.cancelId)
  }

  /** Shows the question again after the page was reloaded, crashed or closed. */
  handlePageChange() {
    const open = this.questions[0]
    if (open && open.state !== 'box') this.present(open)
  }

  private present(question: Question) {
    clearTimeout(question.fallback)
    const window = this.app.window()
    if (!window?.alive || !window.visible) return this.askInMessageBox(question)
    question.state = 'offered'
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

  /** If the page froze while it showed the card, its buttons don't work. */
  private async replaceFrozenCard(question: Question) {
    if (question.state === 'card' && !(await this.app.pageResponds())) this.handleFrozenPage()
  }

  private withdraw(question: Question) {
    if (this.questions[0] !== question) {
      this.questions = this.questions.filter((one) => one !== question)
      return question.finish({ response: question.request.cancelId })
    }
    const isShown = question.state === 'card'
    this.finish(question, question.request.cancelId)
    // The page fetches again, gets no question and closes its card.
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
