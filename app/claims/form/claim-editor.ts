import { computed, reactive } from 'vue'
import {
  confirmDiscard,
  failureReason,
  isOutcomeUnknown,
  isReported,
  mergeEdits,
  overwrite,
  retryTogether,
  saveCompared,
  type Conflict,
  type EditRequest,
} from '@/core'
import { normalizedContent } from './claim-content'
import { CLAIM_LABELS } from './field-labels'

export interface StoredClaim<Claim> {
  id: number
  claim: Claim
}

/** The state of a claim form: the claims of an order and the one being edited. */
export interface ClaimEditor<Claim extends object, Entry extends StoredClaim<Claim>> {
  phase: 'loading' | 'ready' | 'failed'
  error: string
  /** The last refresh failed, so changes by others may be missing. */
  isOld: boolean
  history: Entry[]
  /** Null for a new claim. */
  selectedId: number | null
  readonly selected: Entry | undefined
  /** The same object as long as the form shows the same claim. */
  claim: Claim
  isSaving: boolean
  isTouched: () => boolean
  /** Asks before unsaved input is replaced by another claim. */
  confirmLeave: () => Promise<boolean>
  load: () => Promise<void>
  /** Reloads the claims. Unsaved changes stay; without any, the form shows claim `id`, by default the same as before. */
  refresh: (id?: number) => Promise<void>
  show: (id: number) => void
  /** Shows a claim, or an empty one if that claim is shown already. */
  select: (id: number) => Promise<void>
  showNew: (claim: Claim) => void
  /** Marks the content of the form as saved; with `false`, as unsaved. */
  markSaved: (isStored?: boolean) => void
  /** `send` returns the claim's id. False if the form is busy, or the user cancels. */
  store: (send: SendClaim<Claim>) => Promise<boolean>
}
type SendClaim<Claim> = (claim: Claim, id: number | null, request: EditRequest) => Promise<number>

/** Within this time, a computer deletes its duplicate of a claim. */
const SETTLED_MS = 2000

/** Data from the server never overwrites unsaved input. */
export function claimEditor<Claim extends object, Entry extends StoredClaim<Claim>, Answer>(how: {
  /** Requests the claims and everything else that the form needs. */
  read: () => Promise<Answer>
  /** Returns the claims in the latest response. */
  take: (answer: Answer) => Entry[]
  newest: (history: Entry[]) => number
  /** A refresh shows a claim that was added meanwhile. */
  showsNew?: boolean
  /** The claim shown first. Default: the newest. */
  firstId: number | null
  blank: () => Claim
  /** Shows a new claim, prefilled from the order. */
  begin: () => void
  /** The form shows another claim, or the stored data of the same one. */
  entered?: (isOther: boolean) => void
  /** Fills in missing values before a claim is saved. */
  complete?: (claim: Claim) => void
}): ClaimEditor<Claim, Entry> {
  let saved = ''
  /** The stored claim on which the changes in the form are based. */
  let base: Claim | null = null
  const content = () => JSON.stringify(editor.claim)

  const editor = reactive({
    phase: 'loading',
    error: '',
    isOld: false,
    history: [] as Entry[],
    selectedId: null,
    selected: computed(() => editor.history.find(({ id }) => id === editor.selectedId)),
    claim: how.blank(),
    isSaving: false,
    isTouched: () => editor.phase === 'ready' && content() !== saved,
    confirmLeave: async () => !editor.isTouched() || (await confirmDiscard('수정 중인 청구를 닫을까요?')),
    load,
    refresh,
    show,
    select,
    showNew,
    markSaved,
    store,
  }) as unknown as ClaimEditor<Claim, Entry>

  function markSaved(isStored = true) {
    saved = isStored ? content() : ''
  }

  let readings = 0
  async function read(): Promise<void> {
    const mine = ++readings
    const answer = await how.read()
    // A newer request has replaced this one.
    if (mine !== readings) return
    editor.history = how.take(answer)
    editor.isOld = false
  }

  const reportRead = retryTogether(load)
  async function load(): Promise<void> {
    editor.phase = 'loading'
    try {
      await read()
      const { history } = editor
      if (history.length) show(history.find(({ id }) => id === how.firstId)?.id ?? how.newest(history))
      else how.begin()
      editor.phase = 'ready'
      reportRead(true)
    } catch (error) {
      if (!isReported(error)) console.error('청구 이력 로드 오류:', (error as Error).message)
      editor.error = failureReason(error, '')
      editor.phase = 'failed'
      reportRead(false)
    }
  }

  /** Reloads the claims and merges changes by others into the form. Returns the fields that both sides have changed. */
  async function mergeStored(): Promise<{ isTyped: boolean; conflicts: Conflict[] }> {
    const { claim, selected: before } = editor
    await read()
    const isTyped = editor.isTouched()
    const now = editor.history.find(({ id }) => id === before?.id)
    let conflicts: Conflict[] = []
    if (before && now) {
      const isShown = claim === editor.claim
      const found = mergeEdits((isShown && base) || before.claim, claim, now.claim)
      conflicts = found.conflicts.map((name) => ({
        label: CLAIM_LABELS[name as keyof typeof CLAIM_LABELS],
        theirs: now.claim[name],
        mine: claim[name],
      }))
      Object.assign(claim, found.merged)
      if (isShown) base = found.base
    }
    // A colleague has deleted the claim: the input can be saved as a new one.
    if (before && !now && claim === editor.claim) editor.selectedId = null
    return { isTyped, conflicts }
  }

  async function refresh(id?: number): Promise<void> {
    const known = editor.history.length
    try {
      if ((await mergeStored()).isTyped) return
    } catch (error) {
      editor.isOld = true
      return console.error('청구 이력 로드 오류:', (error as Error).message)
    }
    const { history } = editor
    const stays = how.showsNew && history.length > known ? undefined : editor.selectedId
    const wanted = history.find((entry) => entry.id === (id ?? stays))
    if (history.length) show(wanted?.id ?? how.newest(history))
    else how.begin()
  }

  function show(id: number): void {
    const entry = editor.history.find((one) => one.id === id)
    if (!entry) return
    const isOther = id !== editor.selectedId
    if (isOther) editor.claim = { ...entry.claim }
    else Object.assign(editor.claim, entry.claim)
    base = entry.claim
    editor.selectedId = id
    how.entered?.(isOther)
    markSaved()
  }

  function showNew(claim: Claim): void {
    editor.selectedId = base = null
    editor.claim = claim
    how.entered?.(true)
    markSaved()
  }

  async function select(id: number): Promise<void> {
    if (!(await editor.confirmLeave())) return
    if (id === editor.selectedId) showNew(how.blank())
    else show(id)
  }

  /** New claims whose outcome is unknown: the claim in the form → its content when it was sent. */
  const unconfirmed = new WeakMap<Claim, Claim>()

  /** After an unknown outcome the same content is sent again, which finds the stored claim. Later input is sent as a change. */
  async function create(send: SendClaim<Claim>, claim: Claim) {
    const sent = { ...claim }
    const before = unconfirmed.get(claim)
    // `send` checks for duplicates in these claims. After an unknown outcome, our own claim would count as one.
    if (!before) await read()
    try {
      unconfirmed.set(claim, before ?? sent)
      const id = await send(before ?? sent, null, overwrite)
      unconfirmed.delete(claim)
      return {
        sent,
        id:
          before && normalizedContent(before) !== normalizedContent(sent)
            ? await send(sent, id, overwrite)
            : id,
      }
    } catch (error) {
      if (!isOutcomeUnknown(error)) unconfirmed.delete(claim)
      throw error
    }
  }

  /** If a response got lost, reloading the claim shows whether the change was stored. */
  function change(send: SendClaim<Claim>, claim: Claim, id: number) {
    let before: Claim | null = null
    const compare = async () => {
      const { conflicts } = await mergeStored()
      const now = editor.history.find((entry) => entry.id === id)
      const hasArrived = !!before && !!now && normalizedContent(now.claim) === normalizedContent(before)
      return { hasArrived, conflicts: hasArrived ? [] : conflicts }
    }
    return saveCompared(compare, async ({ hasArrived }, request) => {
      if (before && hasArrived) return { sent: before, id }
      const sent = (before = { ...claim })
      await send(sent, id, request)
      return { sent, id }
    })
  }

  async function store(send: SendClaim<Claim>): Promise<boolean> {
    if (editor.isSaving || editor.phase !== 'ready') return false
    const { claim, selectedId } = editor
    editor.isSaving = true
    try {
      how.complete?.(claim)
      const stored = await (selectedId === null ? create(send, claim) : change(send, claim, selectedId))
      if (!stored) return false
      const { sent, id } = stored
      // Input made while saving counts as a change of the stored claim.
      const isShown = editor.claim === claim
      if (isShown) {
        saved = JSON.stringify(sent)
        base = sent
        editor.selectedId = id
      }
      await refresh(isShown ? id : undefined)
      // A colleague has created a claim at the same moment. If it is the same one, it is about to be deleted.
      if (selectedId === null && editor.history.some((entry) => entry.id > id))
        setTimeout(() => void refresh(), SETTLED_MS)
      return true
    } finally {
      editor.isSaving = false
    }
  }

  return editor
}
