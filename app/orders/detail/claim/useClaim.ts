/*
 * Holds the claims of an order as reactive state and derives from them which claim is current, its
 * stage and steps, its problems and the guide for staff. `load` fills the state at the start and
 * after page events, and the computed values follow. `read` does the same for callers that need
 * fresh claims and must know about a failure. `advance` moves a claim to its next stage by hand,
 * after checking that nobody else has changed it. Much of this depends on `sentOf`, which tells
 * whether a claim is being sent or may have been sent already, and so affects order and guide.
 */
import { computed, reactive } from 'vue'
import type { ClaimReject } from '@bridge/server'
import {
  checkClaimConsistency,
  claimLog,
  claimGuide,
  claimRun,
  claimSteps,
  countOf,
  fetchClaims,
  findMissingClaimFields,
  flowOf,
  nextStage,
  readClaims,
  readOrderEvents,
  retryRecording,
  returnedOn,
  sentStateOf,
  statusChange,
  storedStage,
  storeStage,
  type AnyClaim,
  type ClaimFinding,
  type ClaimGuide,
  type ClaimKind,
  type ClaimStep,
  type OrderEvents,
  type Reject,
  type SentState,
} from '@/claims'
import { $toast, ask, emitPageEvent, latest, onPageEvents, showFailure, todayInKorea } from '@/core'
import { nameWithoutExtension } from '@/core/order/order-documents'
import { useCollection } from '../delivery/useCollection'
import type { OrderEditor } from '../record/order-editor'
import { chooseClaim } from './choose-claim'
import { claimsByUrgency, isOpen, MAYBE_SENT } from './claims-by-urgency'
import type { Documents } from './useDocuments'

/**
 * Gives access to columns that not every kind of claim has. Without a claim it is an empty object,
 * so its fields read as undefined.
 */
const rowOf = (claim: AnyClaim | undefined) => (claim ?? {}) as Record<string, string | null | undefined>
/**
 * The larger of the two counts: with 6 for `home_count` and 2 for `mobile_count`, the cycle is 6.
 */
export const cycleOf = (claim: AnyClaim): number =>
  Math.max(countOf(rowOf(claim).home_count), countOf(rowOf(claim).mobile_count))

/** The claims of the order: stage, next step and problems. */
export function useClaim(order: OrderEditor, documents: Documents) {
  // Read once, so this state stays with one kind even if the order's kind changes later.
  const kind = order.kind as ClaimKind
  const collection = useCollection(order)
  // The computed values refer to `state` itself. That works because they are evaluated when first
  // read, after the object exists.
  const state = reactive({
    kind,
    phase: 'loading' as 'loading' | 'ready' | 'failed',
    claims: [] as AnyClaim[],
    eligibility: '',
    /** Returned goods and suspensions; undefined until they are read. */
    events: undefined as OrderEvents | undefined,
    rejects: [] as ClaimReject[],
    isRunning: computed((): boolean => claimRun.running?.orderId === order.id),
    latest: computed((): AnyClaim | undefined => state.claims[0]),
    byUrgency: computed((): readonly AnyClaim[] => claimsByUrgency(state.claims, sentOf)),
    /** The claim that steps and guide describe. */
    current: computed((): AnyClaim | undefined => state.byUrgency[0]),
    stage: computed((): string | null => (state.current ? storedStage(state.current.status) : null)),
    steps: computed((): ClaimStep[] =>
      claimSteps(flowOf(kind, rowOf(state.current).patient_type, state.stage), {
        stage: state.stage,
        count: state.current ? cycleOf(state.current) || null : null,
      }),
    ),
    /** Open claims that staff can move to their next stage. */
    movable: computed((): AnyClaim[] => state.byUrgency.filter((claim) => isOpen(claim) && nextOf(claim))),
    openRejects: computed((): Reject[] =>
      state.rejects
        .filter(({ resolved }) => !resolved)
        .map(({ reject_category, reject_reason }) => ({ category: reject_category, reason: reject_reason })),
    ),
    missing: computed((): string[] => findMissingClaimFields(kind, state.current)),
    findings: computed((): ClaimFinding[] => check(state.current, state.claims)),
    guide: computed((): ClaimGuide =>
      claimGuide({
        steps: state.steps,
        state: { stage: state.stage, count: state.current ? cycleOf(state.current) || null : null },
        isRunning: state.isRunning,
        sent: state.current && sentOf(state.current),
        rejects: state.openRejects,
        documents: documents.files.map(({ id, fileName, documentType }) => ({
          documentType,
          name: nameWithoutExtension(fileName),
          selected: documents.ticked.has(id),
        })),
        missingFields: state.missing,
        findings: state.findings,
      }),
    ),
    sentOf,
    nextOf,
    check,
    load,
    read,
    loadRejects,
    advance,
  })

  // A claim that is running here is 'sending', whatever the log says; the kind is compared along
  // with the number. Otherwise the log is asked about one step: '청구등록' for assistance and for
  // claims at that stage, '위임내역등록' for other kinds at any other stage.
  function sentOf({ num, status }: AnyClaim): SentState | undefined {
    const { running } = claimRun
    if (running?.kind === kind && running.claimDataId === num) return 'sending'
    const isDelegation = kind !== 'assistance' && storedStage(status) !== '청구등록'
    const step = isDelegation ? '위임내역등록' : '청구등록'
    return sentStateOf({ kind, step, id: num, orderId: order.id })?.state
  }

  // The flow depends on the patient type of this claim, so it is worked out per claim and not once
  // for the order. Claims without a next stage are left out of `movable`.
  function nextOf(claim: AnyClaim): string | null {
    const stage = storedStage(claim.status)
    return nextStage(flowOf(kind, rowOf(claim).patient_type, stage), stage)
  }

  /** Finds contradictions in a claim, or with the order or its other claims. */
  function check(claim: AnyClaim | undefined, claimHistory: readonly AnyClaim[]): ClaimFinding[] {
    // Until the events are read, spreading undefined adds nothing, so the check runs without them.
    // As all of this is reactive, `findings` is worked out again when the order or the events
    // change.
    const { lines, storedLines, stored } = order
    return checkClaimConsistency(kind, claim, {
      ...state.events,
      order: stored,
      lines,
      eligibility: state.eligibility,
      returnedOn: returnedOn(storedLines, collection),
      claimHistory,
      today: todayInKorea(),
    })
  }

  /** Rejects if the claims cannot be read. A colleague may have changed them, or the client's eligibility. */
  async function read(): Promise<readonly AnyClaim[]> {
    // Both requests run at once and both must succeed before the claims are replaced.
    // `Object.assign` returns `state`, so the caller gets the same reactive list that the screen
    // shows.
    const [found] = await Promise.all([fetchClaims(kind, order.id), loadEvents()])
    return Object.assign(state, found).claims
  }
  async function loadEvents() {
    state.events = (await readOrderEvents(kind, [order.id])).get(order.id)
  }

  // Shared by all calls of `load`, so that overlapping ones can be told apart. Created inside
  // `load`, it would know of one call only.
  const newest = latest()
  // Doesn't reject when the claims can't be read; callers that must know use `read`. Rejects, log
  // and events load alongside and don't delay the claims.
  async function load(): Promise<void> {
    void loadRejects()
    void claimLog.load(kind)
    // Rejects only if the user has ended the wait.
    loadEvents().catch(() => {})
    try {
      // Claims that the insurer has accepted may not be recorded on our server yet.
      await retryRecording()
      // Comes after `retryRecording`, so that stages it has just stored are part of the answer.
      Object.assign(state, await newest(fetchClaims(kind, order.id)))
      state.phase = 'ready'
    } catch (error) {
      console.error('청구 상태 로드 실패:', (error as Error).message)
      // Just the first load can fail visibly. Later on, the claims already shown stay and the
      // phase remains 'ready'.
      if (state.phase === 'loading') state.phase = 'failed'
    }
  }

  async function loadRejects(): Promise<void> {
    try {
      const { data } = await ask('GET /claimReject/:orderId', { orderId: order.id }, { silent: true })
      state.rejects = data
    } catch (error) {
      // The rejects read earlier stay in place.
      console.warn('반려 기록 조회 실패:', (error as Error).message)
    }
  }
  void load()
  // Marks events from this order. `advance` reloads by itself, so its own event must not cause a
  // second load.
  const source = `order ${order.id}`
  onPageEvents({
    'refresh-oxygen-patients': (change) => change.source !== source && load(),
    'claim-deleted': load,
  })

  /** Sets the next stage of a claim without opening the insurer's portal. */
  async function advance(): Promise<void> {
    if (state.isRunning) return
    // Another computer may have sent one of the claims.
    if (state.movable.length > 1) await claimLog.load(kind)
    // The notes show where each claim would go, such as '위임내역등록 → 청구등록', and whether it may have
    // been sent.
    const claim = await chooseClaim(kind, state.movable, {
      question: '청구 단계를 옮길 이력을 선택해주세요.',
      note: (one) => `${storedStage(one.status)} → ${nextOf(one)}${sentOf(one) ? ` · ${MAYBE_SENT}` : ''}`,
    })
    // Worked out before the claim is read again. It still holds afterwards, because the step goes
    // on only if the status is unchanged.
    const next = claim && nextOf(claim)
    if (!next) return
    try {
      // Compares the stored status with the one staff saw. A deleted claim isn't found, so its
      // status is undefined and it counts as changed too. Without this, a claim that a colleague
      // has moved could be set back.
      const now = (await readClaims(kind, order.id)).find(({ num }) => num === claim.num)
      if (now?.status !== claim.status) {
        await load()
        return void $toast.warning('청구 단계를 옮기지 않았습니다', '다른 곳에서 이미 바뀐 청구입니다.')
      }
      // The boards of diabetes and assistive claims show the completion date.
      const stage = kind === 'oxygen' ? { status: next } : statusChange(next)
      await storeStage(kind, { num: claim.num, ...stage })
    } catch (error) {
      return showFailure(error, '오류', '청구 단계를 변경하지 못했습니다.')
    }
    // Other views of oxygen patients learn of the new stage through this event.
    if (kind === 'oxygen') emitPageEvent('refresh-oxygen-patients', { source })
    await load()
    $toast.success('청구 단계 변경', `${next} 단계로 옮겼습니다.`)
  }

  return state
}
/**
 * Derived from the returned state, so a member added there is part of the type at once.
 */
export type Claim = ReturnType<typeof useClaim>
