import { getCurrentInstance, shallowReactive } from 'vue'
import { openFrames, topLayer, type Layer } from '../dialogs/layers'
import { shownPage } from '../page/navigation'
import { session } from '../session/session'

/** What one click or key has started, with all requests that follow from it. */
export interface Operation {
  /** The window and the pressed button, such as "고객 수정 · 저장". */
  name: string
  /** The question that the user has confirmed, which names the record. */
  question: string
  /** Since when it has waited for responses without a pause. */
  waitsSince: number
  /** `session.number` of the user. */
  user: number
  /** The windows that were open. The operation may lock them. */
  windows: readonly Layer[]
  /** The page on which it began or its last question was answered, or to which it has led. */
  page: string
  /** `left`: the user works on, and messages become notifications. `canceled`: nothing of it is sent or shown any more. */
  state: 'awaited' | 'left' | 'canceled'
  /** Requests without a response. */
  reads: number
  writes: number
  /** Those of `writes` that `lockingOperation` has assigned. */
  guessed: number
  hasWritten: boolean
  /** Time of the last response. */
  respondedAt: number
  /** Busy buttons and dialogs. */
  locks: number
  /** The notice about the long wait is shown. */
  isSlow: boolean
  /** The user has seen a message about its outcome. */
  isTold: boolean
  /** Aborts its reads. */
  abort: AbortController
  /** Called when the user stops waiting. */
  onLeave: (() => void)[]
}

/** Operations with requests in progress. */
export const operations = shallowReactive(new Set<Operation>())

let current: Operation | undefined
/** Operations that show a busy button or dialog. */
const locking: Operation[] = []

/**
 * The operation that the running code belongs to. It is known during the user's event and after each of its responses, up to
 * the next timer. A component that loads its own data belongs to none.
 */
export const currentOperation = (): Operation | undefined => (getCurrentInstance() ? undefined : current)

/**
 * For writes that follow a timer, the host or the conversion of a file: the only busy operation that waits for no response of its
 * own. In doubt there is none, because the write may be that of a background run.
 */
export function lockingOperation(): Operation | undefined {
  const [operation, ...others] = new Set(
    locking.filter((one) => one.state !== 'canceled' && one.reads + one.writes === one.guessed),
  )
  return others.length ? undefined : operation
}

/**
 * Starts work that has waited for another operation, or that several share. Otherwise it would be aborted when the user leaves the
 * other one.
 */
export function runIn<T>(operation: Operation | undefined, work: () => T): T {
  const before = current
  current = operation
  try {
    return work()
  } finally {
    current = before
  }
}

/** Called after a response, for the code that waits for it. */
export function resumeOperation(operation: Operation | undefined): void {
  current = operation
  if (operation) setTimeout(() => current === operation && (current = undefined))
}

/**
 * An answer continues the operation that has asked, whose busy buttons wait for what follows. It stays a new one if the dialog has
 * sent requests itself, or if the user has left the other.
 */
export function continueOperation(asking: Operation | undefined): Operation | undefined {
  if (!current || !asking) return current
  if (current.respondedAt || asking.state !== 'awaited') current.name = asking.name || current.name
  else {
    // What follows can be left again until it writes. A busy task that has written ends with a report.
    if (!asking.writes && !asking.locks) asking.hasWritten = false
    asking.page = current.page
    resumeOperation(asking)
  }
  return current
}

/** Marks the current operation as visibly busy, until the returned function is called. */
export function lockOperation(onLeave?: () => void): () => void {
  const operation = currentOperation()
  if (!operation) return () => {}
  if (onLeave) operation.onLeave.push(onLeave)
  operation.locks++
  locking.push(operation)
  let isLocked = true
  return () => {
    if (!isLocked) return
    isLocked = false
    operation.locks--
    locking.splice(locking.lastIndexOf(operation), 1)
    // After a timer or work of the host the operation is unknown. What follows tells its outcome.
    if (!current && operation.state !== 'canceled') resumeOperation(operation)
  }
}

/** An operation that the user has left no longer keeps its windows open. */
export const isUnlocked = (window = topLayer()): boolean =>
  [...operations].some(({ state, windows }) => state === 'left' && windows.includes(window!))

const closedBy = new WeakMap<Layer, Operation | undefined>()
/** Remembers which operation has closed a window, or hidden it with its page. */
export const noteClosed = (window: Layer): void => void closedBy.set(window, current)

/** The user has meanwhile cancelled it, closed the window in which it began, or gone to another page. */
export function isLeftBehind(operation: Operation | undefined): boolean {
  if (operation && (operation.state === 'canceled' || operation.page !== shownPage().name)) return true
  const window = operation?.windows.findLast(({ kind }) => kind === 'frame')
  if (!window || openFrames().includes(window)) return false
  const closing = closedBy.get(window)
  return closing !== undefined && closing !== operation
}

/** Writes that would be interrupted by a logout. */
export const isWriting = (): boolean =>
  [...operations].some(({ writes, user }) => writes > 0 && user === session.number)

const CONTROLS = 'button, a, summary, input, select, textarea, [role=button], [role=menuitem], [role=option]'
const MAX_LABEL = 24

function nameOf(target: EventTarget | null): string {
  if (!(target instanceof Element)) return ''
  const control = target.closest<HTMLInputElement>(CONTROLS)
  const label =
    control?.getAttribute('aria-label') ||
    control?.labels?.[0]?.textContent ||
    control?.textContent ||
    control?.title ||
    ''
  const window = target.closest('[role=dialog]')?.getAttribute('aria-label') ?? ''
  const texts = [window, label].map((text) => text.replace(/\s+/g, ' ').trim())
  // A field can be labelled with a whole sentence, such as "메모를 입력해주세요.".
  return texts.filter((text) => text && text.length <= MAX_LABEL && !text.endsWith('.')).join(' · ')
}

function begin(event: Event): void {
  if (event instanceof KeyboardEvent && event.key.length === 1 && !event.ctrlKey) return
  resumeOperation(
    shallowReactive<Operation>({
      name: nameOf(event instanceof SubmitEvent ? event.submitter : event.target),
      question: '',
      waitsSince: 0,
      user: session.number,
      windows: openFrames(),
      page: shownPage().name,
      state: 'awaited',
      reads: 0,
      writes: 0,
      guessed: 0,
      hasWritten: false,
      respondedAt: 0,
      locks: 0,
      isSlow: false,
      isTold: false,
      abort: new AbortController(),
      onLeave: [],
    }),
  )
}

if (typeof document !== 'undefined')
  for (const type of ['click', 'change', 'submit', 'drop', 'keydown']) addEventListener(type, begin, true)
