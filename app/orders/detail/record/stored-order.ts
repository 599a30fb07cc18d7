import { computed, inject, provide, reactive, shallowRef, toRaw, type InjectionKey } from 'vue'
import type { OrderFlags, StockWarning, StoredLine, StoredOrder } from '@bridge/server'
import {
  $dialog,
  $getErrorMessage,
  $globalState,
  ask,
  failureReason,
  isReported,
  refusalOf,
  saveCompared,
  showFailure,
  useUnsaved,
  type Conflict,
  type EditRequest,
} from '@/core'
import { storeOrderDocument } from '@/core/order/order-documents'
import type { OrderLine } from '@/core/order/line'
import { lineOfStored } from '@/core/order/line-sources'
import { mergeFields } from '../../shared/merge-fields'
import { orderKind, type OrderKind } from '../../shared/order-kind'
import { formatOxygenRentalConflicts } from '../../shared/rental-conflicts'
import { toSentLines } from '../../shared/sent-lines'
import { showStockWarnings } from '../../shared/stock-warnings'
import { keepEdits } from './kept-edits'
import { mergeLines } from './merge-lines'
import { resolveOrder, type OpenedAs } from './opened-as'
import { fieldsOf, periodFault, sentFields, type OrderFields } from '../../shared/order-fields'

/** What the page tells its opener. */
export interface OrderEvents {
  orderUpdated: () => void
  paymentUpdated: (payment: string) => void
  claimStatusChanged: (status: string) => void
  patientTypeChanged: (patientType: string) => void
  imagesUploaded: () => void
  closeReturnModal: () => void
  closeAsModal: () => void
}

const NO_EVENTS: OrderEvents = {
  orderUpdated() {},
  paymentUpdated() {},
  claimStatusChanged() {},
  patientTypeChanged() {},
  imagesUploaded() {},
  closeReturnModal() {},
  closeAsModal() {},
}

/** How the edits are stored, and what the user then reads. */
export interface OrderStoring {
  /** `now` is the order as it stands on the server, `before` as it was when these edits began. */
  send: (
    id: number,
    edited: Stored,
    now: StoredOrder,
    before: Stored,
    request: EditRequest,
  ) => Promise<{ stockWarnings?: StockWarning[] | null } | void>
  done: readonly [title: string, text: string]
  /** The page that shows it. */
  screen: 'order-detail' | 'rental-detail'
  failed: string
}
type Stored = ReturnType<typeof comparable>

/** Everything that staff can change of an order. */
const wholeOrder: OrderStoring = {
  send: (id, { lines, ...fields }, now, before, request) =>
    ask(
      'PUT /order/:id',
      {
        id,
        ...sentFields(fields, before),
        comment: now.comment ?? '',
        products: lines,
        member_id: $globalState.id,
        auto_send: now.auto_send ? 1 : 0,
      },
      request,
    ),
  screen: 'order-detail',
  done: ['주문 수정 성공', '주문 수정이 성공적으로 제출되었습니다.'],
  failed: '주문 수정 실패',
}

interface Editable {
  fields: OrderFields
  lines: OrderLine[]
}

const flagsIn = ({
  hasOxygenGenerator,
  hasDiabetesProduct,
  hasAssistanceProduct,
  hasRentalProduct,
}: OrderFlags): OrderFlags => ({
  hasOxygenGenerator,
  hasDiabetesProduct,
  hasAssistanceProduct,
  hasRentalProduct,
})
const linesOf = (products: StoredLine[]) => products.map(lineOfStored)
/** An order as it would be sent: so two states of it are compared. */
const comparable = ({ fields, lines }: Editable) => ({ ...fields, lines: toSentLines(lines, 'stored') })

/**
 * The stored order that the page shows, and its edits. Every region reads and writes `fields` and `lines`; what a region
 * keeps for itself (payments, documents, memos ...) it loads by `order.id` when the order is `ready`.
 */
export function createOrder(
  /** Also the number of a return or a repair, unless it is known to be an order's (`isOrder`). */
  given: number,
  events: Partial<OrderEvents>,
  { storing = wholeOrder, isOrder = false }: { storing?: OrderStoring; isOrder?: boolean } = {},
) {
  const notify = { ...NO_EVENTS, ...events }
  const stored = shallowRef<StoredOrder>({ num: given })
  /** As last read from the server, or saved. What differs from it is unsaved. */
  const current = shallowRef(comparable({ fields: fieldsOf({}), lines: [] }))
  /** What the edits began with, for the next merge. A conflict that was not decided stays open here. */
  const base = shallowRef(current.value)
  const savingHooks: ((shown: StoredOrder) => Promise<boolean>)[] = []
  const savedHooks: (() => Promise<unknown>)[] = []
  const others = reactive<(() => boolean)[]>([])

  const order = reactive({
    phase: 'loading' as 'loading' | 'ready' | 'failed',
    /** Why it could not be read. */
    loadError: '',
    /** Its own number, also where the page was opened with that of a return or a repair. */
    id: given,
    opened: { as: 'order' } as OpenedAs,
    /** What it holds, by the server's word alone. */
    flags: {} as OrderFlags,
    kind: computed((): OrderKind => orderKind(order.flags)),
    stored: computed(() => stored.value),
    fields: fieldsOf({}),
    lines: [] as OrderLine[],
    /** As they are stored, without the edits. */
    storedLines: [] as OrderLine[],
    /** The next memo, which is stored by itself. */
    memo: '',
    /** Of `fields` and `lines` alone. */
    isEdited: computed((): boolean => JSON.stringify(comparable(order)) !== JSON.stringify(current.value)),
    isChanged: computed((): boolean => order.isEdited || others.some((isChanged) => isChanged())),
    isSaving: false,
    /** Something else is being done with it: the page stays open, and nothing begins beside it. */
    isBusy: false,
    runExclusive,
    notify,
    /** Files a paper with the order's documents; answers whether it is there. */
    attachDocument: async (pdf: File): Promise<boolean> => {
      try {
        await storeOrderDocument(order.id, pdf, null, { silent: true })
        await $dialog.alert('success', '파일 등록 완료', '파일이 성공적으로 등록되었습니다.')
        return true
      } catch (error) {
        await showFailure(error, '파일 업로드 실패', '파일 업로드 중 오류가 발생했습니다.')
        return false
      }
    },
    load,
    save,
    /**
     * Asked before a save, in the order of registration: false ends it. A region that does its own thing with a change,
     * such as the collection of devices, does it here. `shown` is the stored order as the user last saw it.
     */
    onSaving: (hook: (shown: StoredOrder) => Promise<boolean>) => void savingHooks.push(hook),
    /** Awaited after the order is stored and before the user reads so. */
    onSaved: (hook: () => Promise<unknown>) => void savedHooks.push(hook),
    /** For the `before-close` of its page. */
    mayClose,
    /** What a region holds and has not stored yet counts as changed, too. */
    trackChanges: (isChanged: () => boolean) => void others.push(isChanged),
  })

  const work = useUnsaved({
    isChanged: () => order.phase === 'ready' && order.isChanged,
    isSaving: () => order.isSaving || order.isBusy,
    discard: () => kept.clear(),
  })
  const kept = keepEdits(order, base, storing.screen)
  async function mayClose(): Promise<boolean> {
    const isClosing = await work.mayClose()
    if (isClosing) kept.clear()
    return isClosing
  }

  /** Takes what the server has now; what was changed here and not yet saved stays. Answers what both have changed. */
  function mergeStored(reply: { order: StoredOrder; products: StoredLine[] }): Conflict[] {
    const { lines: storedBefore, ...before } = base.value
    const fields = mergeFields(before, { ...order.fields }, fieldsOf(reply.order))
    const lines = mergeLines(storedBefore, toRaw(order.lines), linesOf(reply.products))
    order.fields = fields.merged
    order.lines = lines.lines
    base.value = { ...fields.base, lines: lines.base }
    stored.value = reply.order
    order.storedLines = linesOf(reply.products)
    current.value = comparable({ fields: fieldsOf(reply.order), lines: order.storedLines })
    return [...fields.conflicts, ...lines.conflicts]
  }
  const fetchOrder = () => ask('GET /orderDetail/:id', { id: order.id }, { silent: true })

  /** A return or a repair is looked up each time, for how far it is; a plain order stays one. */
  const find = async () =>
    isOrder || (order.phase === 'ready' && order.opened.as === 'order')
      ? { id: order.id, opened: order.opened }
      : resolveOrder(given)
  let turn = 0
  /** Reads the order, at the start and after everything that changes it on the server. A late answer changes nothing. */
  async function load(): Promise<void> {
    const mine = ++turn
    if (order.phase === 'failed') order.phase = 'loading'
    const options = { silent: true }
    const read = async (id: number) => {
      const [detail, flags] = await Promise.all([
        ask('GET /orderDetail/:id', { id }, options),
        ask('GET /orderType/:id', { id }, options).catch(() => null),
      ])
      return { detail, flags: flags ?? flagsIn(detail.order) }
    }
    // Nearly always the number is the order's own: it is read while that is found out.
    const known = order.id
    const own = read(known)
    own.catch(() => {})
    try {
      const { id, opened } = await find()
      const { detail, flags } = await (id === known ? own : read(id))
      if (order.phase !== 'ready') await kept.restore(id)
      if (mine !== turn) return
      Object.assign(order, { id, opened, flags })
      mergeStored(detail)
      order.phase = 'ready'
    } catch (error) {
      if (mine !== turn || isReported(error)) return
      console.error('주문 데이터를 가져오는 중 오류가 발생했습니다:', (error as Error).message)
      if (order.phase === 'ready') return
      order.loadError = failureReason(error, '')
      order.phase = 'failed'
    }
  }

  /** Does something with the order on the server, unless something is being done with it. */
  async function runExclusive<T>(work: () => Promise<T>): Promise<T | undefined> {
    if (order.isBusy || order.isSaving) return undefined
    order.isBusy = true
    try {
      return await work()
    } finally {
      order.isBusy = false
    }
  }

  /** Answers whether the order is stored. Nothing typed is lost when it is not. */
  async function save(): Promise<boolean> {
    if (order.phase !== 'ready' || order.isSaving || order.isBusy) return false
    order.isSaving = true
    try {
      const fault = periodFault(order.fields, base.value)
      if (fault) {
        await $dialog.alert('error', storing.failed, fault)
        return false
      }
      // What is asked before a save concerns the order as it is: a colleague may have cancelled it or collected devices.
      const shown = stored.value
      mergeStored(await fetchOrder())
      for (const hook of savingHooks) if (!(await hook(shown))) return false
      if (!(await store())) return false
      for (const hook of savedHooks) await hook()
    } catch (error) {
      await showRefusal(error, storing.failed)
      return false
    } finally {
      order.isSaving = false
    }
    await $dialog.alert('success', ...storing.done, { closeOnBackdrop: false })
    notify.orderUpdated()
    await load()
    return true
  }

  async function store(): Promise<boolean> {
    let sent: Stored | null = null
    const compare = async () => {
      const now = await fetchOrder()
      return { now: now.order, conflicts: mergeStored(now) }
    }
    return saveCompared(compare, async ({ now }, request) => {
      // The first try has arrived after all: what differs now was typed meanwhile.
      if (sent && JSON.stringify(base.value) === JSON.stringify(sent)) return true
      sent = comparable(order)
      const reply = await storing.send(order.id, sent, now, base.value, request)
      // What was typed while this ran is an edit of what is stored now.
      current.value = base.value = sent
      showStockWarnings(reply?.stockWarnings)
      return true
    })
  }

  return order
}

async function showRefusal(error: unknown, title: string) {
  if (isReported(error)) return
  console.error('주문 제출 중 오류가 발생했습니다:', (error as Error).message)
  const text = $getErrorMessage(error, '주문 수정 중 오류가 발생했습니다.')
  const isConflict = (error as { response?: { status: number } }).response?.status === 409
  const html = isConflict ? formatOxygenRentalConflicts(refusalOf(error).message) : null
  if (html) await $dialog.alert('warning', '산소발생기 대여 안내', undefined, { html })
  else if (isConflict) await $dialog.alert('warning', '주문 수정 불가', text)
  else await $dialog.alert('error', title, text)
}

export type StoredOrderState = ReturnType<typeof createOrder>

const key: InjectionKey<StoredOrderState> = Symbol('stored order')
export const provideOrder = (order: StoredOrderState) => provide(key, order)
/** The order of the page that this region belongs to. */
export const useOrder = (): StoredOrderState => inject(key)!
