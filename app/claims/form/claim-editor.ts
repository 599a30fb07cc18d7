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

/** What every claim form holds: the claims of an order, and the one that is being entered or changed. */
export interface ClaimEditor<Claim extends object, Entry extends StoredClaim<Claim>> {
  phase: 'loading' | 'ready' | 'failed'
  /** Why it failed. */
  error: string
  /** Others may have stored something since: the last reading failed. */
  isOld: boolean
  history: Entry[]
  /** Null while a new claim is entered. */
  selectedId: number | null
  readonly selected: Entry | undefined
  /** Stays the same object for as long as the same claim is in the form. */
  claim: Claim
  isSaving: boolean
  isTouched: () => boolean
  load: () => Promise<void>
  /** Reads again. What is being typed stays; else the claim stays that is shown, or `id` comes that was just stored. */
  refresh: (id?: number) => Promise<void>
  show: (id: number) => void
  /** A click on a card: another claim, or, on the one that is shown, an empty one. */
  select: (id: number) => Promise<void>
  /** Puts another, new claim into the form. */
  showNew: (claim: Claim) => void
  /** What stands in the form now counts as stored, or as typed. */
  markSaved: (isStored?: boolean) => void
  /** Stores the claim; `send` answers its number. Throws why it failed; false when it is not the time, or the user says no. */
  store: (send: SendClaim<Claim>) => Promise<boolean>
}
type SendClaim<Claim> = (claim: Claim, id: number | null, request: EditRequest) => Promise<number>

/** The server's word is never put over what was typed and not yet saved. */
export function claimEditor<Claim extends object, Entry extends StoredClaim<Claim>, Answer>(how: {
  /** Asks for the claims and for whatever the form needs beside them. */
  read: () => Promise<Answer>
  /** Takes an answer, unless it came too late, and gives the claims in it. */
  take: (answer: Answer) => Entry[]
  newest: (history: Entry[]) => number
  /** A claim that has come up meanwhile is shown at once. */
  showsNew?: boolean
  /** The claim that is shown first; else the newest. */
  firstId: number | null
  blank: () => Claim
  /** A new claim, with what the order knows. */
  begin: () => void
  /** The form was filled anew, with another claim or with the same one as it is stored. */
  entered?: (isOther: boolean) => void
  /** What is filled in unasked before a claim is stored. */
  complete?: (claim: Claim) => void
}): ClaimEditor<Claim, Entry> {
  let saved = ''
  /** The stored claim that the edits in the form began with. */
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
    // A late answer changes nothing, and whoever waits for it goes on.
    if (mine !== readings) return
    editor.history = how.take(answer)
    editor.isOld = false
  }

  const tellRead = retryTogether(load)
  async function load(): Promise<void> {
    editor.phase = 'loading'
    try {
      await read()
      const { history } = editor
      if (history.length) show(history.find(({ id }) => id === how.firstId)?.id ?? how.newest(history))
      else how.begin()
      editor.phase = 'ready'
      tellRead(true)
    } catch (error) {
      if (!isReported(error)) console.error('청구 이력 로드 오류:', (error as Error).message)
      editor.error = failureReason(error, '')
      editor.phase = 'failed'
      tellRead(false)
    }
  }

  /** Reads again. What was left alone here follows what others have stored meanwhile; answers what both have changed. */
  async function catchUp(): Promise<{ isTyped: boolean; conflicts: Conflict[] }> {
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
    // A colleague has deleted it: what is typed here can still become a claim.
    if (before && !now && claim === editor.claim) editor.selectedId = null
    return { isTyped, conflicts }
  }

  async function refresh(id?: number): Promise<void> {
    const known = editor.history.length
    try {
      if ((await catchUp()).isTyped) return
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
    if (editor.isTouched() && !(await confirmDiscard('수정 중인 청구를 닫을까요?'))) return
    if (id === editor.selectedId) showNew(how.blank())
    else show(id)
  }

  /** New claims of which nobody has said that they are stored, as they were sent, by what stands in the form. */
  const unsure = new WeakMap<Claim, Claim>()

  /** What was sent before is sent first: so it is found, and then changed into what was typed since. */
  async function create(send: SendClaim<Claim>, claim: Claim) {
    const sent = { ...claim }
    const before = unsure.get(claim)
    // What colleagues have made since the form was opened counts.
    if (!before) await read()
    try {
      unsure.set(claim, before ?? sent)
      const id = await send(before ?? sent, null, overwrite)
      unsure.delete(claim)
      return {
        sent,
        id:
          before && normalizedContent(before) !== normalizedContent(sent)
            ? await send(sent, id, overwrite)
            : id,
      }
    } catch (error) {
      if (!isOutcomeUnknown(error)) unsure.delete(claim)
      throw error
    }
  }

  /** A change that has arrived without an answer is there when the claim is read again. */
  function change(send: SendClaim<Claim>, claim: Claim, id: number) {
    let before: Claim | null = null
    const compare = async () => {
      const { conflicts } = await catchUp()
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
      // What was typed while it was stored is an edit of the stored claim.
      const isShown = editor.claim === claim
      if (isShown) {
        saved = JSON.stringify(sent)
        base = sent
        editor.selectedId = id
      }
      await refresh(isShown ? id : undefined)
      return true
    } finally {
      editor.isSaving = false
    }
  }

  return editor
}
