import { computed, inject, provide, reactive, shallowRef, toRaw, type InjectionKey } from 'vue'
import type { OrderFlags, StockWarning, StoredLine, StoredOrder } from '@bridge/server'
import {
  $dialog,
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
import { updateSetItems } from '../../shared/set-items'
import { showStockWarnings } from '../../shared/stock-warnings'
import { keepEdits } from './kept-edits'
import { mergeLines } from './merge-lines'
import { resolveOrder, type OpenedAs } from './opened-as'
import { fieldsOf, periodFault, sentFields, type OrderFields } from '../../shared/order-fields'
import { toSentLines, type SentLine } from '../../shared/sent-lines'

/** An order as it would be sent, for comparing two versions. */
type Stored = OrderFields & { lines: SentLine[] }

/** Events for the component that opened the page. */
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

/** How edits are saved, with the messages for the user. */
export interface OrderStoring {
  /** `now`: the order on the server. `before`: the version that the edits are based on. */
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

/** Saves all editable fields of an order. */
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
const comparable = ({ fields, lines }: Editable): Stored => ({
  ...fields,
  lines: toSentLines(lines, 'stored'),
})

/**
 * The stored order that the page shows, with its edits. All regions read and write `fields` and `lines`. Each region loads
 * its other data (payments, documents, memos) by `order.id` once the order is `ready`.
 */
export function createOrderEditor(
  /** Number of an order, a return or a repair. With `isOrder`, it is always an order's. */
  given: number,
  events: Partial<OrderEvents>,
  { storing = wholeOrder, isOrder = false }: { storing?: OrderStoring; isOrder?: boolean } = {},
) {
  const notify = { ...NO_EVENTS, ...events }
  const stored = shallowRef<StoredOrder>({ num: given })
  /** As last loaded or saved. Any difference from it is unsaved. */
  const current = shallowRef(comparable({ fields: fieldsOf({}), lines: [] }))
  /** The version that the edits are based on, for the next merge. Undecided conflicts keep their old values here. */
  const base = shallowRef(current.value)
  const savingHooks: ((shown: StoredOrder) => Promise<boolean>)[] = []
  const savedHooks: ((saved: Stored) => Promise<unknown>)[] = []
  const others = reactive<(() => boolean)[]>([])

  const order = reactive({
    phase: 'loading' as 'loading' | 'ready' | 'failed',
    loadError: '',
    /** The order's own number, even if the page was opened with that of a return or repair. */
    id: given,
    opened: { as: 'order' } as OpenedAs,
    /** Types of products in the order, as reported by the server. */
    flags: {} as OrderFlags,
    kind: computed((): OrderKind => orderKind(order.flags)),
    stored: computed(() => stored.value),
    fields: fieldsOf({}),
    lines: [] as OrderLine[],
    /** Without the edits. */
    storedLines: [] as OrderLine[],
    /** Text of the next memo, which is stored separately. */
    memo: '',
    /** Whether `fields` or `lines` have unsaved edits. */
    isEdited: computed((): boolean => JSON.stringify(comparable(order)) !== JSON.stringify(current.value)),
    isChanged: computed((): boolean => order.isEdited || others.some((isChanged) => isChanged())),
    isSaving: false,
    /** Another operation is running: the page can't be closed, and no other operation can start. */
    isBusy: false,
    runExclusive,
    notify,
    /** Stores a document with the order. Returns whether it is stored. */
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
     * Called before a save, in the order of registration; false cancels the save. A region can also handle an edit itself
     * here, such as a collection of devices. `shown`: the stored order as the user last saw it.
     */
    onSaving: (hook: (shown: StoredOrder) => Promise<boolean>) => void savingHooks.push(hook),
    /** Awaited after the save, before its success message. `saved` is without input typed meanwhile. */
    onSaved: (hook: (saved: Stored) => Promise<unknown>) => void savedHooks.push(hook),
    /** For the `before-close` of its page. */
    mayClose,
    /** Adds a region's own unsaved data to `isChanged`. */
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

  /** Merges the server's version with the unsaved edits. Returns the conflicts. */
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

  /** Returns and repairs are loaded each time, because their status can change. */
  const find = async () =>
    isOrder || (order.phase === 'ready' && order.opened.as === 'order')
      ? { id: order.id, opened: order.opened }
      : resolveOrder(given)
  let lastLoad = 0
  /** Loads the order, also after each change on the server. Outdated responses are ignored. */
  async function load(): Promise<void> {
    const thisLoad = ++lastLoad
    if (order.phase === 'failed') order.phase = 'loading'
    const options = { silent: true }
    const read = async (id: number) => {
      const [detail, flags] = await Promise.all([
        ask('GET /orderDetail/:id', { id }, options),
        ask('GET /orderType/:id', { id }, options).catch(() => null),
      ])
      return { detail, flags: flags ?? flagsIn(detail.order) }
    }
    // The number is almost always the order's own, so the order is loaded while this is checked.
    const known = order.id
    const own = read(known)
    own.catch(() => {})
    try {
      const { id, opened } = await find()
      const { detail, flags } = await (id === known ? own : read(id))
      if (order.phase !== 'ready') await kept.restore(id)
      if (thisLoad !== lastLoad) return
      Object.assign(order, { id, opened, flags })
      mergeStored(detail)
      order.phase = 'ready'
    } catch (error) {
      if (thisLoad !== lastLoad || isReported(error)) return
      console.error('주문 데이터를 가져오는 중 오류가 발생했습니다:', (error as Error).message)
      if (order.phase === 'ready') return
      order.loadError = failureReason(error, '')
      order.phase = 'failed'
    }
  }

  /** Runs an operation on the order, unless another one or a save is running. */
  async function runExclusive<T>(work: () => Promise<T>): Promise<T | undefined> {
    if (order.isBusy || order.isSaving) return undefined
    order.isBusy = true
    try {
      return await work()
    } finally {
      order.isBusy = false
    }
  }

  /** Returns whether the order is saved. If not, all edits stay. */
  async function save(): Promise<boolean> {
    if (order.phase !== 'ready' || order.isSaving || order.isBusy) return false
    order.isSaving = true
    try {
      const fault = periodFault(order.fields, base.value)
      if (fault) {
        await $dialog.alert('error', storing.failed, fault)
        return false
      }
      // The hooks need the latest version: a colleague may have cancelled the order or collected devices.
      const shown = stored.value
      mergeStored(await fetchOrder())
      for (const hook of savingHooks) if (!(await hook(shown))) return false
      await updateSetItems(order.lines, order.storedLines)
      if (!(await store())) return false
      for (const hook of savedHooks) await hook(base.value)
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
      // The first request did arrive: any difference was typed since.
      if (sent && JSON.stringify(base.value) === JSON.stringify(sent)) return true
      sent = comparable(order)
      const reply = await storing.send(order.id, sent, now, base.value, request)
      // Input typed during the request is an edit of the version that is now stored.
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
  const text = failureReason(error, '주문 수정 중 오류가 발생했습니다.')
  const isConflict = (error as { response?: { status: number } }).response?.status === 409
  const html = isConflict ? formatOxygenRentalConflicts(refusalOf(error).message) : null
  if (html) await $dialog.alert('warning', '산소발생기 대여 안내', undefined, { html })
  else if (isConflict) await $dialog.alert('warning', '주문 수정 불가', text)
  else await $dialog.alert('error', title, text)
}

export type OrderEditor = ReturnType<typeof createOrderEditor>

const key: InjectionKey<OrderEditor> = Symbol('stored order')
export const provideOrder = (order: OrderEditor) => provide(key, order)
/** The order of the surrounding page. */
export const useOrder = (): OrderEditor => inject(key)!
