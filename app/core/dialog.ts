import { markRaw, shallowReactive, type Component } from 'vue'
import { redactNames } from './redact-names'

export * from './dialog-html'

export type DialogKind = 'error' | 'warning' | 'success' | 'info' | 'question'

interface AlertOptions {
  /** A body made by the builders of `dialog-html`, in place of `text` or below it. */
  html?: string
  button?: string
  /** Closes by itself; such a message has no button. */
  brief?: boolean
  /** False: a press beside it does not close it, so that nobody misses what it says. */
  closeOnBackdrop?: boolean
}

export interface ConfirmOptions {
  kind?: DialogKind
  title: string
  text?: string
  html?: string
  ok?: string
  cancel?: string
  /** A third button, between the two. */
  other?: string
  /** Which button does harm: the main one, or the third. */
  danger?: boolean | 'other'
  focus?: 'ok' | 'cancel' | 'other' | 'none'
  /** A CSS length; 420px when none is given. */
  width?: string
}

export interface PromptOptions {
  title: string
  text?: string
  type?: 'text' | 'textarea' | 'number' | 'date' | 'select' | 'password' | 'tel' | 'email'
  value?: string
  placeholder?: string
  min?: number | string
  max?: number | string
  maxLength?: number
  options?: { value: string; label: string }[]
  /** Says what is wrong, and the dialog stays open; nothing (or '') when all is well. */
  check?: (value: string) => string | null | undefined | Promise<string | null | undefined>
  ok?: string
  cancel?: string
}

interface FormOptions<Result = never> {
  kind?: DialogKind
  title: string
  ok: string
  /** None where it is empty: a form that only tells. */
  cancel?: string
  /** A CSS length; 480px when none is given. */
  width?: string
  focus?: 'ok' | 'cancel' | 'first'
  danger?: boolean
  /** A click beside the form cancels it; for forms in which nothing is typed. */
  closeOnBackdrop?: boolean
  /** Stores what was given. False, once the user knows why, keeps the form open with all that was typed. */
  store?: (result: Result) => Promise<boolean>
}

export interface Choice {
  value: string
  label: string
  text?: string
  /** An icon's name or its bare path data (24 by 24). */
  icon?: string
  /** Markup of the builders, shown above the choices while it is the chosen one. */
  about?: string
}

interface ChooseOptions {
  title: string
  text?: string
  options: Choice[]
  preset?: string
  ok?: string
  cancel?: string
}

/**
 * What the body of `$dialog.form` exposes. `submit` answers the result and the dialog closes; with a fault it stays open
 * and shows the message, with false it stays open silently (the form has said itself what is missing).
 */
export interface FormBody<Result> {
  submit: () => Result | FormError | false | Promise<Result | FormError | false>
  /** Nothing was given that could be confirmed: the button waits. */
  isEmpty?: boolean
  /** Asked when the user closes the dialog: false keeps it open. */
  mayClose?: () => boolean | Promise<boolean>
}
/** `return formError('...')` from `submit` keeps the form open and shows the message. */
export class FormError {
  constructor(readonly message: string) {}
}
export const formError = (message: string) => new FormError(message)

export type DialogRequest = { id: number; resolve(answer: unknown): void } & (
  | { type: 'alert'; kind: DialogKind; title: string; text?: string; options: AlertOptions }
  | { type: 'confirm'; options: ConfirmOptions }
  | { type: 'prompt'; options: PromptOptions }
  | { type: 'choose'; options: ChooseOptions }
  | { type: 'busy'; title: string; text?: string; onCancel?: () => void }
  | { type: 'form'; component: Component; props: Record<string, unknown>; options: FormOptions }
)

/**
 * What is to be shown. `DialogHost` (shell) draws it; what was asked before the page stood is shown as soon as it does.
 * There is one message at a time, and a new one takes the place of the open one. What people type into lies underneath:
 * a question or an error that comes up while it is open leaves it and what was typed alone.
 */
export const dialogRequests = shallowReactive<DialogRequest[]>([])
const isTypedInto = ({ type }: Pick<DialogRequest, 'type'>) => type === 'form' || type === 'prompt'
let nextId = 1

type Draft<T = DialogRequest> = T extends unknown ? Omit<T, 'id' | 'resolve'> : never

function ask<Answer>(request: Draft): { id: number; answer: Promise<Answer> } {
  const id = nextId++
  const answer = new Promise<Answer>((resolve) => {
    if (request.type !== 'form') {
      for (const open of dialogRequests.filter((one) => !isTypedInto(one))) settleDialog(open.id, null)
    }
    dialogRequests.push({ ...redactNames(request), id, resolve } as DialogRequest)
  })
  return { id, answer }
}

/** Takes a request off the screen and answers whoever waits for it. */
export function settleDialog(id: number, answer: unknown) {
  const index = dialogRequests.findIndex((request) => request.id === id)
  if (index < 0) return
  const [request] = dialogRequests.splice(index, 1)
  request.resolve(answer)
}

function alert(kind: DialogKind, title: string, text?: string, options: AlertOptions = {}): Promise<void> {
  return ask<void>({ type: 'alert', kind, title, text, options }).answer
}

/** The button that was pressed; null when the question was closed in any other way. */
function confirm(options: ConfirmOptions): Promise<'ok' | 'other' | null> {
  return ask<'ok' | 'other' | null>({ type: 'confirm', options }).answer
}

function prompt(options: PromptOptions): Promise<string | null> {
  return ask<string | null>({ type: 'prompt', options }).answer
}

function choose(options: ChooseOptions): Promise<string | null> {
  return ask<string | null>({ type: 'choose', options }).answer
}

/** Shows a component as the body of a dialog; it exposes `submit()` (see `FormBody`). Null when it was cancelled. */
function form<Result>(
  component: Component,
  props: Record<string, unknown>,
  options: FormOptions<Result>,
): Promise<Result | null> {
  return ask<Result | null>({ type: 'form', component: markRaw(component), props, options }).answer
}

export interface BusyDialog {
  update: (title: string, text?: string) => void
  /** Closes this notice only, never a message that has taken its place. */
  close: () => void
}

/** Notices whose work has not ended, also while a message stands in their place. */
const running = new Set<number>()

/** A spinner without buttons; with `onCancel`, Escape cancels the run. */
function busy(title: string, text?: string, options: { onCancel?: () => void } = {}): BusyDialog {
  const { id } = ask<void>({ type: 'busy', title, text, ...options })
  running.add(id)
  return {
    update(newTitle, newText) {
      const index = dialogRequests.findIndex((request) => request.id === id)
      if (index < 0) return
      const words = redactNames({ title: newTitle, text: newText })
      dialogRequests[index] = { ...dialogRequests[index], ...words } as DialogRequest
    },
    close() {
      running.delete(id)
      settleDialog(id, undefined)
    },
  }
}

/** Asks in the middle of something; its notice comes back if it still runs, and the page stays out of reach. */
export async function overNotice<Answer>(question: () => Promise<Answer>): Promise<Answer> {
  const notice = dialogRequests.find(({ type }) => type === 'busy')
  const answer = await question()
  if (notice && running.has(notice.id) && dialogRequests.every(isTypedInto)) dialogRequests.push(notice)
  return answer
}

export const $dialog = { alert, confirm, prompt, form, choose, busy }
