import { nextTick, ref, watch } from 'vue'
import { topFrame } from './focus'

interface TypedField<Value> {
  held: () => Value
  /** Null leaves the text as it is. */
  show: (value: Value) => string | null
  read: (text: string) => Value
  /** Why a value can't be stored, or "". */
  faultOf: (value: Value) => string
  update: (value: Value) => void
  /** The user has entered another value. */
  change: (value: Value) => void
}

/**
 * The text of a field for dates or numbers. Text with a fault stays as it is typed, marked red, and the model keeps its value;
 * `leadBack` prevents saving. Ctrl+Z restores the value from before the edit, because reformatting breaks the browser's undo.
 */
export function useTyped<Value>(field: TypedField<Value>) {
  const { held, show, read, faultOf } = field
  const typed = ref(show(held()) ?? '')
  /** The last value that came from the field itself. */
  let own = held()
  /** The value before the edit, until `change` has been emitted. */
  let before: { value: Value } | undefined
  let input: HTMLInputElement | undefined
  let focused = own

  const mark = (fault: string) => input?.setCustomValidity(fault)
  function write(value: Value) {
    typed.value = show(value) ?? typed.value
    mark('')
  }
  /** Shows the model's value, unless the field itself has set it. */
  function sync(value = held()) {
    if (Object.is(value, own)) return
    own = value
    before = undefined
    write(value)
  }
  watch(held, (value) => sync(value))
  function update(value: Value) {
    own = value
    if (!Object.is(value, held())) field.update(value)
  }

  /** Applies a value and reports the change. */
  function put(value: Value) {
    const last = before ? before.value : held()
    before = undefined
    write(value)
    update(value)
    if (!Object.is(value, last)) field.change(value)
  }

  return {
    typed,
    put,
    sync,
    /** `isPartial`: the value applies only once the field is left. */
    onInput(event: Event, isPartial: (text: string) => boolean = () => false) {
      input = event.target as HTMLInputElement
      before ??= { value: held() }
      typed.value = input.value
      const value = read(typed.value)
      const fault = faultOf(value)
      mark(fault)
      if (fault) update(before.value)
      else if (!isPartial(typed.value)) update(value)
    },
    /** Enter, or leaving the field. */
    end() {
      const value = read(typed.value)
      if (before && !faultOf(value)) put(value)
    },
    /** See `discardFaults`. */
    discard() {
      before = undefined
      write(held())
    },
    onFocus: () => void (focused = held()),
    onKeydown(event: KeyboardEvent) {
      const isUndo = (event.ctrlKey || event.metaKey) && !event.shiftKey && event.code === 'KeyZ'
      if (!isUndo || typed.value === show(focused)) return
      event.preventDefault()
      put(focused)
    },
  }
}

/** Restores the fields whose text can't be stored, because the window on top shows another record, or a filter another range. */
export function discardFaults(within: ParentNode = topFrame() ?? document) {
  for (const field of within.querySelectorAll('input:invalid')) field.dispatchEvent(new Event('discard'))
}

/** Folded sections open on `reveal`; false if the field remains hidden, such as on another tab. */
const isReachable = (field: Element) =>
  field.checkVisibility() || !field.dispatchEvent(new Event('reveal', { bubbles: true, cancelable: true }))

/** Buttons that store or search: the main ones, that of a date range, and plain ones marked `data-saves`, themselves or as a group. */
const SAVING = '.UiButton:is(.primary, .danger), .DateRange > button, button:is([data-saves], [data-saves] *)'

/** Enter and the saving buttons of a window lead back to a field whose text can't be stored. */
function leadBack(event: Event) {
  const target = event.composedPath()[0]
  if (!(target instanceof Element)) return
  const saves =
    event instanceof KeyboardEvent
      ? event.key === 'Enter' &&
        !event.isComposing &&
        target.matches('input:not([role=searchbox])') &&
        // There Enter moves on.
        !target.closest('td[data-typed]')
      : target.closest(SAVING)
  if (!saves) return
  const window = target.closest('[data-layer]')
  const fields = (window ?? document).querySelectorAll<HTMLInputElement>('input:invalid')
  const field = [...fields].find(
    (one) => one.validity.customError && one.closest('[data-layer]') === window && isReachable(one),
  )
  if (!field) return
  event.preventDefault()
  event.stopImmediatePropagation()
  field.dataset.refused = ''
  void nextTick(() => field.reportValidity())
}
addEventListener('click', leadBack, true)
addEventListener('keydown', leadBack, true)
