import { markRaw, shallowReactive, type Component } from 'vue'
import { plainText } from './dialog-html'
import { $notify } from './notify'
import { continueOperation, currentOperation, lockOperation, type Operation } from '../http/operation'
import { redactNames } from '../text/redact-names'

export * from './dialog-html'

export type DialogKind = 'error' | 'warning' | 'success' | 'info' | 'question'

interface AlertOptions {
  /** A body made by the builders of `dialog-html`, in place of `text` or below it. */
  html?: string
  button?: string
  /** Closes by itself; such a message has no button. */
  brief?: boolean
  /** False: a click outside does not close it, so that the message is not missed. */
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
  /** The destructive button: the main one (true) or the third. */
  danger?: boolean | 'other'
  focus?: 'ok' | 'cancel' | 'other' | 'none'
  /** CSS length; default 420px. */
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
  options?: { value: string; label: string }[]
  /** Returns an error, which keeps the dialog open; nothing or '' if the value is valid. */
  check?: (value: string) => string | null | undefined | Promise<string | null | undefined>
  ok?: string
  cancel?: string
}

interface FormOptions<Result = never> {
  kind?: DialogKind
  title: string
  ok: string
  /** '' for no cancel button, for forms that only show something. */
  cancel?: string
  /** CSS length; default 480px. */
  width?: string
  focus?: 'ok' | 'cancel' | 'first'
  danger?: boolean
  /** A click outside cancels the form. Only for forms without text input. */
  closeOnBackdrop?: boolean
  /** Stores the result. False keeps the form open with its input; the user has seen the reason. */
  store?: (result: Result) => Promise<boolean>
}

export interface Choice {
  value: string
  label: string
  text?: string
  /** An icon's name or its bare path data (24 by 24). */
  icon?: string
  /** HTML from the builders, shown above the choices while this one is selected. */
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
 * Exposed by the body of `$dialog.form`. `submit` returns the result, which closes the dialog; or a `FormError`, whose
 * message is shown; or false, if the form shows its errors itself.
 */
export interface FormBody<Result> {
  submit: () => Result | FormError | false | Promise<Result | FormError | false>
  /** Disables the main button while there is nothing to confirm. */
  isEmpty?: boolean
  /** Called when the user closes the dialog. False keeps it open. */
  mayClose?: () => boolean | Promise<boolean>
}
/** `return formError('...')` from `submit` keeps the form open and shows the message. */
export class FormError {
  constructor(readonly message: string) {}
}
export const formError = (message: string) => new FormError(message)

interface BusyOptions {
  /** Escape cancels the task. */
  onCancel?: () => void
  /** Something is only being loaded: leaving the page interrupts no work. */
  isLoading?: boolean
}

export type DialogRequest = { id: number; resolve(answer: unknown): void; operation?: Operation } & (
  | { type: 'alert'; kind: DialogKind; title: string; text?: string; options: AlertOptions }
  | { type: 'confirm'; options: ConfirmOptions }
  | { type: 'prompt'; options: PromptOptions }
  | { type: 'choose'; options: ChooseOptions }
  | ({ type: 'busy'; title: string; text?: string } & BusyOptions)
  | { type: 'form'; component: Component; props: Record<string, unknown>; options: FormOptions }
)

/**
 * The open dialogs, shown by `DialogHost` (shell) as soon as it is mounted. A new message replaces the open one. A form
 * or prompt stays open below it, with its input.
 */
export const dialogRequests = shallowReactive<DialogRequest[]>([])
const hasInput = ({ type }: Pick<DialogRequest, 'type'>) => type === 'form' || type === 'prompt'
let nextId = 1
/** Increases with every dialog. */
export const dialogCount = (): number => nextId

type NewRequest<T = DialogRequest> = T extends unknown ? Omit<T, 'id' | 'resolve' | 'operation'> : never

function ask<Answer>(request: NewRequest): { id: number; answer: Promise<Answer> } {
  const id = nextId++
  const operation = currentOperation()
  if (operation?.state === 'canceled') return { id, answer: Promise.resolve(null as Answer) }
  if (operation?.state === 'left' && (request.type === 'alert' || request.type === 'busy')) {
    if (request.type === 'alert') notifyInstead(request)
    return { id, answer: Promise.resolve(undefined as Answer) }
  }
  const answer = new Promise<Answer>((resolve) => {
    if (request.type !== 'form') {
      for (const open of dialogRequests.filter((one) => !hasInput(one))) settleDialog(open.id, null)
    }
    dialogRequests.push({ ...redactNames(request), id, resolve, operation } as DialogRequest)
  })
  return { id, answer }
}

const textOf = ({ text = '', html = '' }: { text?: string; html?: string }) =>
  [text, html && plainText(html)].filter(Boolean).join('\n')

/** The user has left the operation and works on something else. */
function notifyInstead({ kind, title, text, options }: Extract<NewRequest, { type: 'alert' }>): void {
  const [first, ...rest] = textOf({ text, html: options.html }).split('\n')
  const { question, name } = currentOperation()!
  const details = [...rest, question || name].join('\n')
  const stays = kind === 'error' || kind === 'warning'
  $notify(kind, title, first, { details, stays })
}

/** A title such as "출금 취소" says more than the icon that led to it. */
function nameByQuestion(operation: Operation, { title, ok = '', ...body }: ConfirmOptions): void {
  if (ok && title.includes(ok) && !title.endsWith('?')) operation.name = title.replace(/ 확인$/, '')
  operation.question = textOf(body).split('\n')[0]
}

/** Closes a dialog and resolves its promise. */
export function settleDialog(id: number, answer: unknown) {
  const index = dialogRequests.findIndex((request) => request.id === id)
  if (index < 0) return
  const [request] = dialogRequests.splice(index, 1)
  if (answer !== null && request.type !== 'busy') {
    const operation = continueOperation(request.operation)
    if (operation && request.type === 'confirm') nameByQuestion(operation, request.options)
  }
  request.resolve(answer)
}

function alert(kind: DialogKind, title: string, text?: string, options: AlertOptions = {}): Promise<void> {
  return ask<void>({ type: 'alert', kind, title, text, options }).answer
}

/** The clicked button; null if the dialog was closed otherwise. */
function confirm(options: ConfirmOptions): Promise<'ok' | 'other' | null> {
  return ask<'ok' | 'other' | null>({ type: 'confirm', options }).answer
}

function prompt(options: PromptOptions): Promise<string | null> {
  return ask<string | null>({ type: 'prompt', options }).answer
}

function choose(options: ChooseOptions): Promise<string | null> {
  return ask<string | null>({ type: 'choose', options }).answer
}

/** Shows a component that exposes `submit()` (see `FormBody`) in a dialog. Null if it was cancelled. */
function form<Result>(
  component: Component,
  props: Record<string, unknown>,
  options: FormOptions<Result>,
): Promise<Result | null> {
  return ask<Result | null>({ type: 'form', component: markRaw(component), props, options }).answer
}

export interface BusyDialog {
  update: (title: string, text?: string) => void
  /** Closes only this dialog, never a message that has replaced it. */
  close: () => void
}

/** Busy dialogs whose task is still running, even if a message has replaced them. */
const running = new Set<number>()

/** A spinner without buttons. */
function busy(title: string, text?: string, options: BusyOptions = {}): BusyDialog {
  const { id } = ask<void>({ type: 'busy', title, text, ...options })
  running.add(id)
  const unlock = lockOperation(end)
  function end() {
    running.delete(id)
    settleDialog(id, undefined)
  }
  return {
    update(newTitle, newText) {
      const index = dialogRequests.findIndex((request) => request.id === id)
      if (index < 0) return
      const words = redactNames({ title: newTitle, text: newText })
      dialogRequests[index] = { ...dialogRequests[index], ...words } as DialogRequest
    },
    close() {
      unlock()
      end()
    },
  }
}

/** Asks a question during a task, then shows the task's busy dialog again if it is still running. */
export async function askDuringTask<Answer>(question: () => Promise<Answer>): Promise<Answer> {
  const notice = dialogRequests.find(({ type }) => type === 'busy')
  const answer = await question()
  if (notice && running.has(notice.id) && dialogRequests.every(hasInput)) dialogRequests.push(notice)
  return answer
}

export const $dialog = { alert, confirm, prompt, form, choose, busy }
