/*
 * Finds oxygen orders that hold both a home and a portable concentrator, lets the user pick some,
 * and asks the server to split each one. The search narrows in steps: the list rows give likely
 * orders, then claims and products are loaded for those only, and orders without a claim that can
 * move along are set aside. The chosen requests pass a confirmation before they are sent, and the
 * list is fetched again after the run. Errors thrown on the way end in one catch that shows them.
 */
import { $dialog, ask, reportRun, runEach, showFailure, withBusyDialog } from '@/core'
import { isCollected } from '@/core/order/line'
import { lineOfStored } from '@/core/order/line-sources'
import { concentratorsOf, deviceKindOf } from '@/core/order/oxygen-items'
import { textOf } from '@/core/order/order-record'
import type { OrderListRow } from '../order-row'
import type { OrderList } from '../useOrderList'
import { customerName, listedConcentrators, readOxygenOrders } from './concentrators'
import { followsPortable, hasBothTypes, type SplittableOrder, type SplitRequest } from './split-request'
import SplitSelection from './SplitSelection.vue'

type Inspected = SplittableOrder & { hasPortableClaim: boolean }

/** Loads claims and products of the order, which the list lacks. */
async function inspect(order: OrderListRow): Promise<Inspected | null> {
  const [claims, detail] = await Promise.all([
    ask('GET /oxygenClaimData/:orderId', { orderId: order.num }),
    ask('GET /orderDetail/:id', { id: order.num }),
  ])
  const claim = claims.data.at(0)
  const lines = detail.products.map((line) => ({ ...lineOfStored(line), stored: line }))
  // Collected devices do not count, so an order whose home device was already collected has one
  // type left and is not offered.
  const units = concentratorsOf(lines)
    .filter((line) => !isCollected(line))
    .map(({ item, stored: line }) => ({
      type: deviceKindOf(item),
      model: textOf(line.name3),
      b_product_id: line.b_product_id || null,
      product_id: line.product_id || null,
      hub_product_id: line.hub_product_id || null,
    }))
  const hasPortableClaim = claims.data.some(followsPortable)
  // Null covers an order without claims as well as one with a single type; findSplittable filters
  // these out.
  return claim && hasBothTypes(units) ? { order, claim, units, hasPortableClaim } : null
}

const INSPECTED_AT_ONCE = 5

async function findSplittable(orders: OrderListRow[]): Promise<Inspected[]> {
  // This check uses list data alone and saves two requests for each order that it rules out.
  const likely = orders.filter((order) => hasBothTypes(listedConcentrators(order)))
  const found: Inspected[] = []
  // Batches run one after another: 12 likely orders are inspected as 5, 5 and 2, with at most ten
  // requests open at a time. One failing request rejects the whole search.
  for (let start = 0; start < likely.length; start += INSPECTED_AT_ONCE) {
    const batch = await Promise.all(likely.slice(start, start + INSPECTED_AT_ONCE).map(inspect))
    found.push(...batch.filter((order) => order !== null))
  }
  return found
}

const send = ({ oxygenDataId, productIds }: SplitRequest) =>
  ask('POST /separateClaim', { oxygenDataId, productIds }, { silent: true })

/** Moves portable concentrators into new orders, if the order also contains a home concentrator. */
export async function splitOrder(list: OrderList): Promise<void> {
  try {
    const [oxygen, inspected] = await withBusyDialog(
      '분리 가능한 주문서 조회 중...',
      '산소발생기 품목이 2개 이상인 주문서를 찾고 있습니다.',
      async () => {
        const orders = await readOxygenOrders(list)
        return [orders, await findSplittable(orders)]
      },
    )
    const candidates = inspected.filter(({ hasPortableClaim }) => hasPortableClaim)
    // An order without claims would propose the first cycle again.
    const omitted = inspected.flatMap((one) => (one.hasPortableClaim ? [] : customerName(one.order)))
    const omission = omitted.length
      ? `휴대용과 함께 옮길 청구가 없어 ${omitted.length}건을 제외했습니다: ${omitted.join(', ')}\n다음 회차 청구를 만든 뒤 분리해주세요.`
      : ''
    if (!candidates.length) {
      const reason = oxygen.length
        ? '가정용과 휴대용이 함께 있는 산소 주문서가 없습니다.'
        : '현재 조회 기간 내 산소 주문서가 없습니다.'
      // The omission text comes first because it names orders that do have both types, which the
      // general reason would deny.
      return $dialog.alert('info', '분리 가능한 주문서 없음', omission || reason)
    }
    const requests = await $dialog.form<SplitRequest[]>(
      SplitSelection,
      { candidates, omission },
      {
        title: '주문서 분리',
        ok: '선택한 주문서 분리',
        cancel: '취소',
        width: '600px',
        closeOnBackdrop: true,
      },
    )
    // Cancelling the form yields no requests and ends here, before anything was changed on the
    // server.
    if (!requests) return
    const total = requests.length
    const answer = await $dialog.confirm({
      kind: 'question',
      title: '분리를 진행하시겠습니까?',
      text: `${total}건의 주문서에서 휴대용 품목을 새 주문서로 분리합니다.`,
      ok: '분리',
      cancel: '취소',
    })
    if (answer !== 'ok') return
    const outcome = await withBusyDialog('분리 중...', `총 ${total}건의 주문서를 분리하고 있습니다.`, () =>
      runEach(requests, {
        name: ({ orderName }) => orderName,
        send,
        // The server's message is passed on only if it reports a nonzero count of narrowed or kept
        // claims; a plain success adds no note.
        note: ({ data }) =>
          data?.narrowedClaimCount || data?.keptPendingCombinedCount ? data.message : undefined,
        fault: '분리 실패',
      }),
    )
    await reportRun(outcome, {
      title: '분리 완료',
      summary: `${total}건 중 ${outcome.done}건이 새 주문서로 분리되었습니다.`,
      unit: '건',
      failed: { title: '분리 실패', summary: '주문서 분리 중 오류가 발생했습니다.' },
    })
    await list.fetchOrders()
  } catch (error) {
    await showFailure(error, '주문서 분리 처리 중 오류가 발생했습니다.')
  }
}
