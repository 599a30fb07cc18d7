import { computed, nextTick, onMounted, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import {
  $dialog,
  $toast,
  abortPrevious,
  deepCopy,
  failureReason,
  isEmpty,
  mayClose,
  mergeEdits,
  registerUnsaved,
  resolveConflicts,
  retryTogether,
  showFailure,
  stableStringify,
  type FormBody,
  type Unsaved,
} from '@/core'
import { enterForm, focusFault, rememberPlace } from './focus'
import type { ListRequest } from './useList'

type NameOf<Fields> = keyof Fields & string
/** What is wrong with a field, or nothing. */
type Fault = string | false | null | undefined
/** A title, or a title with its text. */
type Words = string | readonly [title: string, text: string]
/** A misspelt name is told in words, in place of two long types that differ in it. */
type Known<Found, Fields> =
  Exclude<keyof Found, keyof Fields> extends never
    ? Found
    : `The form has no field "${Exclude<keyof Found, keyof Fields> & string}"`

interface FormOptions<Fields extends object, Result, Found> {
  /** A new record, as it is before anybody has typed. */
  fields?: Fields
  /** Reads a stored record. Until it is here, nothing can be typed. */
  read?: (request: ListRequest) => Promise<Fields>
  /** Fields that can't stay empty. */
  required?: readonly (keyof Fields & string)[]
  /** What else is wrong, in the words that are shown at the field. */
  check?: (fields: Fields) => Known<Found, Fields>
  /**
   * What its fields are called: given for a record that colleagues change, too. Before it is stored it is read once more. What
   * they have changed stays, and where both have changed the same field the user is asked. A field without a name, such as a
   * password, is stored as typed.
   */
  labels?: Readonly<Partial<Record<keyof Fields & string, string>>>
  /** Stores the record. Answers false when it was not stored and the user knows, for instance after a question. */
  save: (fields: Fields, request: { silent: true }) => Promise<Result | false>
  /** A message beside the marks, where a form has words of its own for what is missing. */
  missing?: readonly [title: string, text: string]
  /** Asked before what was typed is let go, in place of "저장하지 않고 닫을까요?". */
  question?: string
  /** Said in passing once it is stored. */
  saved?: Words | ((result: NoInfer<Result>, fields: Fields) => Words)
  /** Said when it could not be stored; where the reason is known, it takes the place of the text. */
  failed: Words | ((error: unknown) => Words)
  /** What follows on it: the window closes, a list reads anew. */
  done?: (result: NoInfer<Result>, fields: Fields) => void
}

export interface Form<Fields extends object = object, Result = unknown> extends Unsaved {
  /** The record as it stands on the screen: `v-model="client.fields.name"`. */
  readonly fields: Fields
  /** For `Field`: `:error="client.errors.name"`. There are none before the first attempt to save. */
  readonly errors: Readonly<Partial<Record<NameOf<Fields>, string>>>
  /** Why there is nothing to type into yet; null as soon as there is: `<StateBlock v-if="client.state" v-bind="client.state" />`. */
  readonly state: { state: 'loading' } | { state: 'error'; hint: string; onRetry: () => void } | null
  /** Reads again. What was typed stays. */
  reload(): Promise<void>
  /** Another record, or the one that it began with: what was typed is let go. */
  reset(fields?: Fields): void
  /** Answers what was stored, or false. */
  save(): Promise<Result | true | false>
  /** For `before-close` of a window: asks when something would be lost. */
  mayClose(): Promise<boolean>
  /** For the body of `$dialog.form`: `defineExpose(client.body)`. */
  readonly body: FormBody<Result | true>
}

const REQUIRED = '필수 항목입니다.'
const MISSING = ['입력 오류', '필수 항목을 모두 입력해주세요.'] as const

const said = (words: Words) => [words].flat() as [title: string, text: string]

/** One way for all forms: read, checked, saved once, and closed without loss. */
export function useForm<Fields extends object, Result, Found extends { [Name in keyof Fields]?: Fault }>(
  options: FormOptions<Fields, Result, Found>,
): Form<Fields, Result> {
  const { read, required = [], labels, done } = options
  const check = options.check as ((fields: Fields) => Record<string, Fault>) | undefined

  /** The record as it is stored, or as it began. */
  const base = shallowRef(deepCopy(options.fields ?? ({} as Fields)))
  const fields = reactive(deepCopy(base.value)) as Fields
  const state = shallowRef<Form['state']>(read ? { state: 'loading' } : null)
  const stored = computed(() => stableStringify(base.value))
  const isChanged = computed(() => !state.value && stableStringify(fields) !== stored.value)

  function put(record: Fields) {
    for (const name of Object.keys(fields)) if (!(name in record)) delete fields[name as keyof Fields]
    Object.assign(fields, deepCopy(record))
  }
  function reset(record = read ? undefined : options.fields) {
    isTried.value = false
    if (!record) {
      state.value = { state: 'loading' }
      return void reload()
    }
    start()
    base.value = deepCopy(record)
    put(record)
    state.value = null
  }

  /** Shows what others have stored, but for what was typed here; answers what both have changed. */
  function join(record: Fields) {
    const { merged, conflicts, base: next } = mergeEdits(base.value, deepCopy(fields), record)
    put(merged)
    base.value = deepCopy(next)
    return conflicts
  }
  /** Whether the record may be stored as it stands here, whatever colleagues have made of it since it was read. */
  const mayStore = (labels: NonNullable<typeof options.labels>) =>
    resolveConflicts(async () => {
      const theirs = await read!({ signal: new AbortController().signal, silent: true })
      const conflicts = (join(theirs) as NameOf<Fields>[])
        .filter((name) => labels[name])
        .map((name) => ({ label: labels[name]!, theirs: theirs[name], mine: fields[name] }))
      return { conflicts }
    })

  // Reading
  const start = abortPrevious()
  onScopeDispose(() => void start())
  const tellRead = retryTogether(() => state.value && reset())
  async function reload(): Promise<void> {
    if (!read) return
    await saving?.catch(() => {})
    const signal = start()
    try {
      const record = await read({ signal, silent: true })
      if (signal.aborted) return
      if (state.value) {
        put(record)
        base.value = deepCopy(record)
        state.value = null
      } else join(record)
      tellRead(true)
      await nextTick(enterForm)
    } catch (error) {
      if (signal.aborted) return
      console.error('조회 실패:', (error as Error).message)
      // What stands there can still be worked with.
      if (!state.value) return showFailure(error, '새로 불러오지 못했습니다.')
      const retry = () => reset()
      state.value = { state: 'error', hint: failureReason(error, ''), onRetry: retry }
      tellRead(false)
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

  async function save(): Promise<Result | true | false> {
    if (isSaving.value || state.value) return false
    isTried.value = true
    const [fault] = Object.values(errors.value)
    if (fault) {
      await nextTick()
      const words = fault === REQUIRED ? (options.missing ?? MISSING) : (['입력 오류', fault] as const)
      // A fault that has no place on the screen is said.
      if (!focusFault() || words === options.missing) await $dialog.alert('warning', ...words)
      return false
    }
    const goOn = rememberPlace()
    isSaving.value = true
    let sent = deepCopy(fields)
    let result: Result | false = false
    let failure: unknown
    try {
      if (!read || !labels || (await mayStore(labels))) {
        const record = base.value
        sent = deepCopy(fields)
        saving = options.save(deepCopy(sent), { silent: true })
        result = (await saving) as Result | false
        // What was typed meanwhile is a change of what is stored now.
        if (result !== false && base.value === record) base.value = sent
      }
    } catch (error) {
      failure = error
    }
    isSaving.value = false
    await nextTick(goOn)
    if (failure) {
      const { failed } = options
      await showFailure(failure, ...said(typeof failed === 'function' ? failed(failure) : failed))
    }
    if (result === false) return false
    isTried.value = false
    const { saved } = options
    const words = typeof saved === 'function' ? saved(result, sent) : saved
    if (words) $toast.success(...said(words))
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
  if (read) void reload()
  else onMounted(() => nextTick(enterForm))
  return form
}
