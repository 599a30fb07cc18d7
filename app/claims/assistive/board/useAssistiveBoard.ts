/*
 * Joins the shared orders, the deposit search and the user's filters into the one reactive object
 * that the board page reads. Rows pass through a chain of computed values: known rows, the text
 * search, the recipient flow, groups that depend on the deposit state, and finally the selected
 * tab. Events, ages and progress branch off after the text search, so flow and tab do not narrow
 * them.
 */
import { computed, onActivated, reactive } from 'vue'
import { openScreen } from '@/core'
import { dayOf } from '@/core/text/days'
import { followMonth, today } from '@/core/text/today'
import { useList } from '@/shell/ui'
import { daysAround, progressOf, searchRows } from '../../board/board-row'
import { useSteadyRows } from '../../board/steady-rows'
import { assistiveOrders } from './assistive-orders'
import {
  agesOf,
  ASSISTIVE_FLOWS,
  groupRows,
  hintsOf,
  listRows,
  ofFlow,
  type Flow,
  type StageKey,
} from './board-rules'
import type { AssistiveRow } from './rows'
import { useDeposits } from './useDeposits'

export const EVENTS = {
  start: { label: '처방일', tag: '처방', tone: 'violet' },
  end: { label: '청구완료', tag: '완료', tone: 'green' },
} as const

/** Filters and selection of the board, and the matching orders. */
export function useAssistiveBoard() {
  const orders = assistiveOrders
  orders.follow()
  const deposits = useDeposits()
  onActivated(findDeposits)
  /** Needs all claims, because deposits are matched to older claims first. */
  async function findDeposits() {
    // Kept for a comparison after the wait. If whole() then returns a different promise, the
    // awaited load is no longer the current one, and the deposit search is skipped.
    const loading = orders.whole()
    await loading
    // If the user has left the page, claims are missing. The next visit loads them and searches.
    if (loading === orders.whole() && !orders.left) await deposits.find()
  }

  const list = useList<AssistiveRow, { recipient: Flow; tab: StageKey | '' }>({
    key: 'id',
    size: 10,
    filter: { recipient: 'normal', tab: '' },
    // A getter function, because listed is declared further down and itself depends on
    // list.filter.
    rows: (): readonly AssistiveRow[] => listed.value,
  })
  // The month is the first seven characters of the day: "2024-03-05" gives "2024-03".
  const choice = reactive({ search: '', month: today.value.slice(0, 7), selectedId: null as number | null })
  followMonth(choice)

  /** The flow of a patient comes with the claim. Listed earlier, some rows would disappear again. */
  const known = computed(() => (orders.left ? orders.rows.filter(({ stage }) => stage) : orders.rows))
  const searched = computed(() => searchRows(known.value, choice.search))
  const inFlow = computed(() => ofFlow(searched.value, list.filter.recipient))
  const groups = computed(() => groupRows(inFlow.value, (row) => deposits.resultOf(row).state))
  const listed = useSteadyRows(
    orders,
    () => listRows(groups.value, list.filter.tab),
    () => [list.filter, choice.search],
  )
  const events = computed(() => {
    const isShown = daysAround(choice.month)
    const dated = (kind: keyof typeof EVENTS, column: 'prescription_date' | 'claim_completed_date') =>
      searched.value.flatMap((row) => {
        const date = dayOf(row.claim?.[column])
        const label = row.name || '이름 없음'
        // One order can give two events, so the key joins kind and id: order 7 gives "start 7" and
        // "end 7".
        return isShown(date) ? [{ key: `${kind} ${row.id}`, date, label, kind, row }] : []
      })
    return [...dated('start', 'prescription_date'), ...dated('end', 'claim_completed_date')]
  })

  // Once openScreen resolves, the order is loaded again and the deposits are searched again, so
  // that changes made on that screen reach the board. If it rejects, neither happens.
  async function openOrder(orderId: number) {
    choice.selectedId = orderId
    await openScreen('order-detail', { orderId })
    void orders.load([orderId])
    await findDeposits()
  }

  return reactive({
    orders,
    deposits,
    list,
    choice,
    groups,
    events,
    openOrder,
    count: computed(() => inFlow.value.length),
    recipients: computed(() =>
      ASSISTIVE_FLOWS.map((flow) => ({ ...flow, count: ofFlow(searched.value, flow.key).length })),
    ),
    selected: computed(() => orders.rows.find(({ id }) => id === choice.selectedId)),
    hints: computed(() => hintsOf(groups.value)),
    progress: computed(() => progressOf(searched.value)),
    ages: computed(() => agesOf(searched.value, today.value)),
  })
}
export type AssistiveBoard = ReturnType<typeof useAssistiveBoard>
