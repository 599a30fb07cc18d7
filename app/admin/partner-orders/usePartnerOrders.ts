/*
 * Keeps a manufacturer's order list, its totals and its payment marks in step with the server. The
 * offices are looked up first; the list starts after that, filtered by the first office. A list
 * reply brings the totals along, including the amount of the chosen month, while a change of the
 * month alone fetches just that amount. Both kinds of request go through `startMonth`, so an older
 * monthly answer can't replace a newer one.
 */
import type { ManufacturerOffice, PartnerOrder, PartnerOrderQuery, PartnerOrderSummary } from '@bridge/server'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { $toast, abortPrevious, ask, failureReason, isCanceled, isReported } from '@/core'
import { updateDefaultRange, today } from '@/core/text/today'
import { useList, type ListQuery } from '@/shell/ui'
import { lastMonthUntil } from './partner-order'

interface Filter {
  office?: number
  start: string
  end: string
  status: number | ''
}

/** A manufacturer's orders with totals and payment marks. */
export function usePartnerOrders() {
  const offices = shallowRef<ManufacturerOffice[]>()
  const [year, month] = today.value.split('-').map(Number)
  /** The month of the monthly total. */
  const chosen = reactive({ year, month })
  const amountMonth = computed(() => `${chosen.year}-${String(chosen.month).padStart(2, '0')}`)

  // Builds the query for both kinds of request, so the monthly amount follows the same filters as
  // the list.
  const queryOf = ({ page, size, search, office, start, end, status }: Omit<ListQuery, 'sort'> & Filter) =>
    ({
      page,
      limit: size,
      manufacturerCompanykey: office,
      search: search || undefined,
      startDate: start || undefined,
      endDate: end || undefined,
      deliveryStatus: status || undefined,
      amountMonth: amountMonth.value,
    }) satisfies PartnerOrderQuery

  const summary = shallowRef<PartnerOrderSummary>({})
  const startMonth = abortPrevious()
  const orders = useList<PartnerOrder, Filter>({
    key: 'num',
    size: 20,
    filter: { office: undefined, status: '', ...lastMonthUntil(today.value) },
    // Undefined means that the offices are still being looked up. An empty list enables reading
    // too, so a failed look-up does not block the orders.
    enabled: () => offices.value !== undefined,
    failed: '주문을 불러오지 못했습니다',
    read: async (wanted, request) => {
      // Ends a pending monthly request, whose late answer could overwrite the amount in this
      // reply.
      startMonth()
      const query = queryOf(wanted)
      const { data } = await ask('GET /partner/orders', query, request)
      summary.value = data.summary ?? {}
      // The month may have changed during the request. The watcher below starts nothing while
      // orders load, so a reply for 2026-03 must trigger another request if 2026-02 is chosen by
      // now.
      if (query.amountMonth !== amountMonth.value) void loadMonth()
      const rows = data.orders ?? []
      const { totalItems: total = rows.length, totalPages: pages } = data.pagination ?? {}
      return { rows, total, pages: pages || 1 }
    },
  })

  async function loadMonth(): Promise<void> {
    const { page, size, search, filter } = orders
    const query = { ...queryOf({ page, size, search, ...filter }), amountsOnly: true as const }
    try {
      const { data } = await ask('GET /partner/orders', query, { signal: startMonth(), silent: true })
      // Replaces the monthly amount and keeps the other totals, which this request does not renew.
      summary.value = { ...summary.value, monthAmount: data.summary?.monthAmount }
    } catch (error) {
      // A request that a newer one has replaced is no failure.
      if (!isCanceled(error)) console.error('월별 금액 조회 실패:', (error as Error).message)
    }
  }
  // If orders are being loaded, they bring the monthly total along.
  watch(amountMonth, () => orders.loading || loadMonth())

  // Moves to the new day on a page that stays open.
  watch(today, (now, before) => {
    // The month moves along only if it was the current one: from 31 March to 1 April, 2026-03
    // becomes 2026-04, but a chosen 2026-01 stays.
    if (amountMonth.value === before.slice(0, 7)) [chosen.year, chosen.month] = now.split('-').map(Number)
    Object.assign(orders.filter, updateDefaultRange(orders.filter, lastMonthUntil, now, before))
    void orders.reload()
  })

  async function loadManufacturers(): Promise<void> {
    let found: ManufacturerOffice[] = []
    try {
      found = (await ask('GET /partner/companies', {}, { silent: true })).data
    } catch (error) {
      console.error('제조사 목록 조회 실패:', (error as Error).message)
    }
    // Set before `offices`, because that enables the list and its first request needs this filter.
    orders.filter.office = found[0]?.companykey
    offices.value = found
  }
  void loadManufacturers()

  /** Orders whose payment mark is being saved. */
  const saving = ref<ReadonlySet<number>>(new Set())
  async function toggleDeposit(
    { num, deposit_done, logistics_order_number }: PartnerOrder,
    isDone: boolean,
  ): Promise<void> {
    // Ignores further clicks on an order until its first request is answered.
    if (saving.value.has(num)) return
    saving.value = new Set([...saving.value, num])
    // Shows the new mark at once; the catch block restores the earlier value, which was taken from
    // the order when the method was called.
    orders.patch(num, { deposit_done: isDone })
    const { office } = orders.filter
    try {
      const { message } = await ask(
        'POST /partner/orders/:num/depositCheck',
        { num, depositDone: isDone, manufacturerCompanykey: office },
        { silent: true },
      )
      const title = message || (isDone ? '입금완료로 표시했습니다.' : '입금완료 표시를 해제했습니다.')
      const which = logistics_order_number ? `물류 주문번호 ${logistics_order_number}` : undefined
      $toast[isDone ? 'success' : 'info'](title, which)
    } catch (error) {
      orders.patch(num, { deposit_done })
      // An error that the user has already been told about gets no second message.
      if (!isReported(error))
        $toast.error('입금완료 표시를 저장하지 못했습니다.', failureReason(error, (error as Error).message))
    }
    // Removes just this order, since others may still be saving.
    saving.value = new Set([...saving.value].filter((one) => one !== num))
  }

  return {
    orders,
    offices,
    chosen,
    /** If the orders can't be read, there are no totals either. */
    summary: computed(() => (orders.error ? {} : summary.value)),
    saving,
    toggleDeposit,
  }
}
