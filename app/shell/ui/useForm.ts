import { computed, nextTick, onMounted, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import {
  $dialog,
  $toast,
  abortPrevious,
  DELETED_ELSEWHERE,
  deepCopy,
  failureReason,
  isEmpty,
  mayClose,
  mergeEdits,
  RefusedPayload,
  registerUnsaved,
  retryTogether,
  saveCompared,
  showFailure,
  stableStringify,
  type Conflict,
  type EditRequest,
  type FormBody,
  type Unsaved,
} from '@/core'
import { focusFirstError, focusForm, rememberPlace } from './focus'
import { normalOptions, type Option } from './options'
import type { ListRequest } from './useList'
import { discardFaults } from './useTyped'

type NameOf<Fields> = keyof Fields & string
/** An error text, or none. */
type Fault = string | false | null | undefined
/** A title, or a title with its text. */
type Words = string | readonly [title: string, text: string]
/** Turns a misspelt field name into a readable type error. */
type Known<Found, Fields> =
  Exclude<keyof Found, keyof Fields> extends never
    ? Found
    : `The form has no field "${Exclude<keyof Found, keyof Fields> & string}"`

/** The name of a field, with its choices where it stores a code: `['은행', BANKS]`. */
type Label = string | readonly [name: string, choices: readonly Option<string | number>[]]

interface FormOptions<Fields extends object, Result, Found, Reads> {
  /** Shown at once: a new record, or a stored one as loaded by a list. */
  fields?: Fields
  /**
   * Reads the stored record, at the start unless there are `fields`, and again before each save: fields that only a colleague
   * has changed keep his values, and the user is asked about those that both have changed. Null: nothing is stored yet.
   * Undefined: the record was deleted.
   */
  read?: Reads & ((request: ListRequest) => Promise<Fields | null | undefined>)
  /** Names of the fields in that question. */
  labels?: Readonly<Partial<Record<keyof Fields & string, Label>>>
  /** Replaces `mergeEdits` for records with lists in lists, such as the visits of several devices. */
  merge?: (
    base: Fields,
    mine: Fields,
    theirs: Fields,
  ) => { merged: Fields; base: Fields; conflicts: readonly Conflict[] }
  /** Fields that can't stay empty. */
  required?: readonly (keyof Fields & string)[]
  /** Error texts of other invalid fields, shown at the fields. */
  check?: (fields: Fields) => Known<Found, Fields>
  /**
   * Stores the record and passes `request` to `ask`. Returns false when it was not stored and the user knows, for instance after a
   * question.
   */
  save: (
    fields: Fields,
    request: unknown extends Reads ? { silent: true } : EditRequest,
  ) => Promise<Result | false>
  /** Message for empty required fields, shown in addition to marking them. */
  missing?: readonly [title: string, text: string]
  /** Question before unsaved input is discarded; default "저장하지 않고 닫을까요?". */
  question?: string
  /** Toast after saving. */
  saved?: Words | ((result: NoInfer<Result>, fields: Fields) => Words)
  /** Message if saving fails; a known reason replaces the text. */
  failed: Words | ((error: unknown) => Words)
  /** Called after saving, for example to close the window or reload a list. */
  done?: (result: NoInfer<Result>, fields: Fields) => void
}

export interface Form<Fields extends object = object, Result = unknown> extends Unsaved {
  /** The record being edited: `v-model="client.fields.name"`. */
  readonly fields: Fields
  /** Errors for `Field`, empty before the first attempt to save: `:error="client.errors.name"`. */
  readonly errors: Readonly<Partial<Record<NameOf<Fields>, string>>>
  /** Loading or error state; null once ready: `<StateBlock v-if="client.state" v-bind="client.state" />`. */
  readonly state: { state: 'loading' } | { state: 'error'; hint: string; onRetry: () => void } | null
  /** Reads again and keeps unsaved input. */
  reload(): Promise<void>
  /** Shows another record, or the initial one, and discards unsaved input. */
  reset(fields?: Fields): void
  /** Returns the result of `save`, true if it has none, or false if nothing was saved. */
  save(): Promise<Result | true | false>
  /** For `before-close` of a window: asks if unsaved input would be lost. */
  mayClose(): Promise<boolean>
  /** For the body of `$dialog.form`: `defineExpose(client.body)`. */
  readonly body: FormBody<Result | true>
}

const REQUIRED = '필수 항목입니다.'
const MISSING = ['입력 오류', '필수 항목을 모두 입력해주세요.'] as const

const titleAndText = (words: Words) => [words].flat() as [title: string, text: string]

/** Reads, validates and saves a record, and asks before unsaved input is lost. */
export function useForm<
  Fields extends object,
  Result,
  Found extends { [Name in keyof Fields]?: Fault },
  Reads = unknown,
>(options: FormOptions<Fields, Result, Found, Reads>): Form<Fields, Result> {
  const { required = [], done } = options
  const check = options.check as ((fields: Fields) => Record<string, Fault>) | undefined

  /** The record as stored, or as initially given. */
  const base = shallowRef(deepCopy(options.fields ?? ({} as Fields)))
  const fields = reactive(deepCopy(base.value)) as Fields
  const isReadFirst = !!options.read && !options.fields
  const state = shallowRef<Form['state']>(isReadFirst ? { state: 'loading' } : null)
  const stored = computed(() => stableStringify(base.value))
  const isChanged = computed(() => !state.value && stableStringify(fields) !== stored.value)

  function put(record: Fields) {
    for (const name of Object.keys(fields)) if (!(name in record)) delete fields[name as keyof Fields]
    Object.assign(fields, deepCopy(record))
  }
  function reset(record = options.fields) {
    isTried.value = false
    discardFaults()
    if (!record) {
      state.value = { state: 'loading' }
      return void reload()
    }
    start()
    base.value = deepCopy(record)
    put(record)
    state.value = null
  }

  async function read(signal = new AbortController().signal): Promise<Fields | null> {
    const record = await options.read!({ signal, silent: true })
    if (record === undefined) throw new RefusedPayload(DELETED_ELSEWHERE)
    return record
  }
  /** Merges what colleagues have stored into `typed`, and into the screen, where typing may have gone on. */
  function merge(theirs: Fields, typed = deepCopy(fields)) {
    const { merged, conflicts, base: next } = (options.merge ?? mergeFields)(base.value, typed, theirs)
    put(mergeEdits(typed, deepCopy(fields), merged).merged)
    base.value = deepCopy(next)
    return { merged, conflicts }
  }
  function mergeFields(before: Fields, mine: Fields, theirs: Fields) {
    const found = mergeEdits(before, mine, theirs)
    return {
      ...found,
      conflicts: found.conflicts.map((name) => conflictOf(name as NameOf<Fields>, theirs, mine)),
    }
  }
  function conflictOf(name: NameOf<Fields>, theirs: Fields, mine: Fields) {
    const [label, choices = []] = [options.labels?.[name] ?? '내용'].flat(1) as [
      string,
      Option<string | number>[]?,
    ]
    const shown = (value: unknown) =>
      normalOptions(choices).find((choice) => choice.value === value)?.label ?? value
    return { label, theirs: shown(theirs[name]), mine: shown(mine[name]) }
  }

  // Reading
  const start = abortPrevious()
  onScopeDispose(() => void start())
  const reportRead = retryTogether(() => state.value && reset())
  async function reload(): Promise<void> {
    if (!options.read) return
    await saving?.catch(() => {})
    const signal = start()
    try {
      const record = await read(signal)
      if (signal.aborted || !record) return
      if (state.value) {
        put(record)
        base.value = deepCopy(record)
        state.value = null
      } else merge(record)
      reportRead(true)
      await nextTick(focusForm)
    } catch (error) {
      if (signal.aborted) return
      console.error('조회 실패:', (error as Error).message)
      // The form stays usable with the data it has.
      if (!state.value) return showFailure(error, '새로 불러오지 못했습니다.')
      const retry = () => reset()
      state.value = { state: 'error', hint: failureReason(error, ''), onRetry: retry }
      reportRead(false)
    }
  }

  // Checking
  const isTried = ref(false)
  const errors = computed(() => {
    const found: Record<string, string> = {}
    if (!isTried.value || state.value) return found
    for (const name of required) if (isEmpty(fields[name])) found[name] = REQUIRED
    for (const [name, fault] of Object.entries(check?.(fields) ?? {})) if (fault) found[name] ??= fault
    return found
  })

  // Saving
  const isSaving = ref(false)
  let saving: Promise<unknown> | undefined

  const findFault = () => Object.values(errors.value)[0]
  async function showFault(fault: string): Promise<false> {
    await nextTick()
    const words = fault === REQUIRED ? (options.missing ?? MISSING) : (['입력 오류', fault] as const)
    // An error without a visible field is shown in a dialog.
    if (!focusFirstError() || words === options.missing) await $dialog.alert('warning', ...words)
    return false
  }

  /** What was typed when "저장" was pressed, with what colleagues have stored since. */
  let sent: Fields
  async function send(request: { silent: true }): Promise<Result | false> {
    const record = base.value
    saving = options.save(deepCopy(sent), request as EditRequest)
    const result = (await saving) as Result | false
    // Input made during saving stays unsaved.
    if (result !== false && base.value === record) base.value = sent
    return result
  }
  const sendCompared = () =>
    saveCompared(
      async () => {
        const theirs = await read()
        if (!theirs) return { isNew: true, conflicts: [] }
        const { merged, conflicts } = merge(theirs, sent)
        sent = merged
        return { conflicts }
      },
      // Two changes that are valid alone can contradict each other.
      (_, request) => (findFault() ? showFault(findFault()) : send(request)),
    )

  async function save(): Promise<Result | true | false> {
    if (isSaving.value || state.value) return false
    isTried.value = true
    if (findFault()) return showFault(findFault())
    const restoreFocus = rememberPlace()
    isSaving.value = true
    sent = deepCopy(fields)
    let result: Result | false = false
    let failure: unknown
    try {
      result = await (options.read ? sendCompared() : send({ silent: true }))
    } catch (error) {
      failure = error
    }
    isSaving.value = false
    await nextTick(restoreFocus)
    if (failure) {
      const { failed } = options
      await showFailure(failure, ...titleAndText(typeof failed === 'function' ? failed(failure) : failed))
    }
    if (result === false) return false
    isTried.value = false
    const { saved } = options
    const words = typeof saved === 'function' ? saved(result, sent) : saved
    if (words) $toast.success(...titleAndText(words))
    done?.(result, sent)
    return result ?? true
  }

  const form: Form<Fields, Result> = reactive({
    fields,
    errors,
    state,
    isChanged,
    isSaving,
    question: options.question,
    reload,
    reset,
    save,
    mayClose: () => mayClose(form),
    body: { submit: save, mayClose: () => mayClose(form) },
  }) as unknown as Form<Fields, Result>
  registerUnsaved(form)
  if (isReadFirst) void reload()
  else onMounted(() => nextTick(focusForm))
  return form
}
