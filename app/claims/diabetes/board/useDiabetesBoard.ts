/*
 * Holds the state of the board as a chain of computed values: order rows are searched, filtered by
 * recipient, grouped, and then listed for the chosen tab. Counts, failures and hints follow the
 * recipient filter. Calendar events, progress and periods branch off before it, so they react to
 * the search but not to that filter.
 */
import { computed, onActivated, reactive } from 'vue'
import { openScreen } from '@/core'
import { dayOf } from '@/core/text/days'
import { followMonth, today } from '@/core/text/today'
import { useList } from '@/shell/ui'
import { daysAround, progressOf, searchRows } from '../../board/board-row'
import { useSteadyRows } from '../../board/steady-rows'
import { claimFailures, claimLog } from '../../run/claim-log'
import {
  DIABETES_RECIPIENT_FILTERS,
  filterRows,
  groupRows,
  hintsOf,
  listRows,
  periodsOf,
  type BoardTab,
  type EventKind,
  type RecipientFilter,
} from './board-rules'
import { useDiabetesOrders } from './diabetes-orders'
import type { DiabetesRow } from './rows'

/** Filters and selection of the board, and the matching orders. */
export function useDiabetesBoard() {
  const orders = useDiabetesOrders()
  const list = useList<DiabetesRow, { recipient: RecipientFilter; tab: BoardTab }>({
    key: 'id',
    size: 10,
    filter: { recipient: 'all', tab: '' },
    // Has to stay a function, because `listed` is declared further down and depends on
    // `list.filter` itself. Reading it before that declaration has run would throw.
    rows: (): readonly DiabetesRow[] => listed.value,
  })
  const choice = reactive({
    search: '',
    /** For the calendar and the figures. */
    month: today.value.slice(0, 7),
    selectedId: null as number | null,
  })
  followMonth(choice)
  // In a kept-alive component this runs on the first mount and each time the board is shown again.
  // The claim log waits for `begun()`.
  onActivated(() => void orders.begun().then(() => claimLog.load('diabetes')))

  const searched = computed(() => searchRows(orders.rows, choice.search))
  const filtered = computed(() => filterRows(searched.value, list.filter.recipient))
  const groups = computed(() => groupRows(filtered.value))
  const listed = useSteadyRows(
    orders,
    () => listRows(groups.value, list.filter.tab),
    () => [list.filter, choice.search],
  )
  // Counted from the searched rows, not the filtered ones, so the figures of the other options
  // stay visible while one is chosen.
  const recipients = computed(() =>
    DIABETES_RECIPIENT_FILTERS.map((filter) => ({
      ...filter,
      count: filterRows(searched.value, filter.key).length,
    })),
  )
  /** The newest failure of each order. */
  const failureOf = computed(
    () => new Map(claimFailures.diabetes.toReversed().map((entry) => [Number(entry.order_id), entry])),
  )
  const failures = computed(() => {
    const shown = new Set(filtered.value.map(({ id }) => id))
    return claimFailures.diabetes.filter(({ order_id }) => shown.has(Number(order_id)))
  })
  const counts = computed(() => {
    const { wait, saved, pending, done } = groups.value
    // Counts orders, while `failures` lists entries: an order that failed three times adds 1 here
    // and three entries there.
    const failed = filtered.value.filter(({ id }) => failureOf.value.has(id)).length
    return { wait: wait.length, saved: saved.length, pending: pending.length, done: done.length, failed }
  })

  const events = computed(() => {
    const found: { key: string; date: string; label: string; kind: EventKind; row: DiabetesRow }[] = []
    const isShown = daysAround(choice.month)
    // `which` keeps the keys of one order's completed claims apart, such as "done 7 1" and "done 7
    // 2". An order has one start and one end, so 0 will do for those.
    const add = (kind: EventKind, row: DiabetesRow, date: string, which = 0) => {
      if (isShown(date))
        found.push({ key: `${kind} ${row.id} ${which}`, date, label: row.name || '이름 없음', kind, row })
    }
    for (const row of searched.value) add('start', row, row.start)
    for (const row of searched.value) add('end', row, row.end)
    for (const row of searched.value)
      for (const claim of row.claims ?? []) add('done', row, dayOf(claim.claim_completed_date), claim.num)
    return found
  })

  async function openOrder(orderId: number) {
    choice.selectedId = orderId
    await openScreen('order-detail', {
      orderId,
      // Applies a new patient type to the rows while the order's screen is still open; the reload
      // below only follows once `openScreen` has resolved.
      onPatientTypeChanged: (change) => orders.setPatientType(Number(change.orderId), change.patientType),
    })
    void orders.load([orderId])
  }

  return reactive({
    orders,
    list,
    choice,
    recipients,
    failureOf,
    failures,
    counts,
    events,
    openOrder,
    count: computed(() => filtered.value.length),
    selected: computed(() => orders.rows.find(({ id }) => id === choice.selectedId)),
    hints: computed(() => hintsOf(filtered.value.length, counts.value)),
    progress: computed(() => progressOf(searched.value)),
    periods: computed(() => periodsOf(searched.value, today.value, choice.month)),
  })
}
export type DiabetesBoard = ReturnType<typeof useDiabetesBoard>
