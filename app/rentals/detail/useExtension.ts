import { reactive } from 'vue'
import {
  $dialog,
  $format,
  ask,
  dialogLabelValueBox,
  dialogParagraph,
  escapeHtml,
  failureReason,
  isReported,
  mergeEdits,
  tellFailure,
} from '@/core'
import { addDays, dayOf } from '@/core/days'
import { readKept, useKeptText } from '@/orders'
import { fieldsOf, type StoredOrderState } from '@/orders/detail'
import { moveEnd } from '../stored-end'
import ExtensionPayment, { type PaidExtension } from './ExtensionPayment.vue'
import { rentalChange } from './rental-change'
import type { NewEntry, RentalHistory } from './useRentalHistory'

const MONTH_DAYS = 30
const MOST_DAYS = 3650
/** Money that comes later. */
const LATER = ['가상계좌', 'CMS']

/**
 * A rental goes on, and the payment for that is noted. These are two steps: when only the first is done, the entry waits
 * here, also until the next start of the program, and nothing is extended before it is stored.
 */
export function useExtension(order: StoredOrderState, history: RentalHistory) {
  const state = reactive({
    /** The payment of an extension that is not noted yet. */
    missing: null as NewEntry | null,
    extend,
    recordMissing,
  })
  const key = `rentalExtension_${order.id}`
  const kept = useKeptText(key, '연장 결제', () => JSON.stringify(state.missing))
  void readKept(key, '연장 결제', (text) => JSON.parse(text) as NewEntry).then((entry) => {
    state.missing ??= entry
  })

  const warn = (title: string, text: string) => $dialog.alert('warning', title, text)

  /** Answers whether the extension and its payment are stored. */
  function extend(typed: number | null): Promise<boolean | undefined> {
    return order.alone(async () => {
      const earlier = state.missing
      if (earlier) {
        const text = `지난 연장의 결제(${describe(earlier)})를 이력에 저장했습니다. 더 연장하려면 다시 눌러주세요.`
        if (await storeMissing()) await $dialog.alert('info', '이번에는 연장하지 않았습니다', text)
        return false
      }
      const days = typed ?? MONTH_DAYS
      if (days < 1) return void (await warn('입력 오류', '1 이상의 숫자를 입력해주세요.'))
      if (days > MOST_DAYS) return void (await warn('입력 오류', `${MOST_DAYS}일까지 연장할 수 있습니다.`))
      const from = order.fields.rental_end
      if (!from) {
        const text = '대여 종료일이 설정되어 있지 않습니다. 먼저 대여 종료일을 설정해주세요.'
        return void (await warn('대여 종료일 없음', text))
      }
      const end = addDays(from, days)
      const period = days === MONTH_DAYS ? '1개월(30일)' : `${days}일`
      const paid = await $dialog.form<PaidExtension>(
        ExtensionPayment,
        { period, end },
        { title: '대여 연장 결제', ok: '결제하기', cancel: '취소', width: '500px', focus: 'first' },
      )
      return paid ? store(paid, period, end) : false
    })
  }

  async function store({ type, amount }: PaidExtension, period: string, end: string): Promise<boolean> {
    try {
      await moveEnd(order.id, dayOf(order.stored.rental_end), (now) => {
        // What colleagues have changed since the page was read stays.
        const { merged } = mergeEdits(fieldsOf(order.stored), order.fields, fieldsOf(now))
        const change = {
          ...rentalChange({ ...merged, rental_end: end }),
          // Merely chosen on screen, it would be a collection without devices.
          delivery_status: Number(now.delivery_status ?? 0),
        }
        return ask('POST /updateRental/:orderId', { orderId: order.id, ...change }, { silent: true })
      })
    } catch (error) {
      await tellFailure(error, '결제 오류', '결제 처리 중 오류가 발생했습니다.')
      await order.load()
      return false
    }
    state.missing = {
      paymentType: type,
      paymentAmount: amount,
      paymentStatus: LATER.includes(type) ? '대기' : '납부',
      memo: `대여 종료일이 ${period} 연장되어 ${end}로 변경되었습니다.`,
      date: new Date().toISOString(),
      earlier: history.entries.map(({ num }) => num),
    }
    void kept.save()
    order.fields.rental_end = end
    await order.load()
    if (!(await storeMissing())) return false
    const facts: [string, string][] = [
      ['결제 수단:', type],
      ['결제 금액:', `${$format.price(amount)}원`],
      ['연장 기간:', period],
      ['연장 후 종료일:', end],
    ]
    const html = dialogLabelValueBox(facts)
    await $dialog.alert('success', '결제 및 연장 완료', undefined, { html })
    return true
  }

  /** Until it is stored, or the user leaves it for later. */
  async function storeMissing(): Promise<boolean> {
    for (;;) {
      const entry = state.missing
      if (!entry) return true
      try {
        await history.record(entry)
        state.missing = null
        kept.clear()
        return true
      } catch (error) {
        if (isReported(error)) return false
        const answer = await $dialog.confirm({
          kind: 'error',
          title: '결제 오류',
          html:
            dialogParagraph('대여 종료일은 변경되었지만 결제 이력이 저장되지 않았습니다.') +
            dialogLabelValueBox([['결제', describe(entry)]]) +
            dialogParagraph(escapeHtml(failureReason(error, ''))),
          ok: '결제 이력 다시 저장',
          cancel: '나중에',
        })
        if (answer !== 'ok') return false
      }
    }
  }
  function recordMissing(): Promise<boolean | undefined> {
    return order.alone(storeMissing)
  }

  return state
}

export const describe = ({ paymentType, paymentAmount }: NewEntry): string =>
  `${paymentType} ${$format.price(paymentAmount)}원`
