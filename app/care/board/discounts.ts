/*
 * Adds, deletes, dates and prints the entries of the board's electricity discount list. A changed
 * application day is first compared with the stored row and, once saved, patched into the list in
 * place. Printing joins two sources: the target row gives the patient and the rental days, while
 * the order's claim, read separately, adds the phone, the numbers of both units and the
 * prescription days. Both forms get the same order object, extended by what each one needs.
 */
import { mdiFileRemoveOutline, mdiSaleOutline } from '@mdi/js'
import type { ElectricDiscountTarget, OxygenClaim } from '@bridge/server'
import { ask, DELETED_ELSEWHERE, openScreen, RefusedPayload, saveCompared } from '@/core'
import { dayOf } from '@/core/text/days'
import { textOf } from '../texts'
import { attempt, confirmAndDelete } from './actions'
import { chooseDocument } from './people'
import type { CareBoard } from './useCareBoard'

/** Actions of the card "전기세 감면" (electricity discounts). */

const silent = { silent: true }

export async function addDiscounts({ discounts }: CareBoard): Promise<void> {
  if ((await openScreen('inspection-targets', { list: 'discount' })) !== null) await discounts.reload()
}

export async function deleteDiscount(
  { discounts }: CareBoard,
  target: ElectricDiscountTarget,
): Promise<void> {
  await confirmAndDelete({
    title: '전기세 감면 삭제',
    text: `${target.patient_name || '-'}님을(를) 삭제하시겠습니까?`,
    list: discounts,
    remove: () => ask('DELETE /deleteElectricDiscount', { num: target.num }, silent),
    failed: '전기세 감면 삭제 중 오류가 발생했습니다.',
  })
}

export async function setApplyDate(
  { discounts }: CareBoard,
  { num, kepco_apply_date }: ElectricDiscountTarget,
  day: string,
): Promise<void> {
  // Reads the rows again, because the one on screen may be outdated by the time the user picks a
  // day. A row that has vanished from the answer is refused instead of updated.
  async function compare() {
    const { data } = await ask('GET /getElectricDiscounts', { search: '' }, silent)
    const stored = data.find((one) => one.num === num)
    if (!stored) throw new RefusedPayload(DELETED_ELSEWHERE)
    const theirs = dayOf(stored.kepco_apply_date)
    // The stored day is no conflict if it is still the one on screen or already equals the new
    // one. With 2027-01-05 on screen and 2027-01-10 entered, a stored 2027-01-08 is a conflict,
    // but 2027-01-05 and 2027-01-10 are not.
    const hasConflict = ![dayOf(kepco_apply_date), day].includes(theirs)
    return { conflicts: hasConflict ? [{ label: '한전신청날짜', theirs, mine: day }] : [] }
  }
  await attempt(
    () =>
      saveCompared(compare, async (_, request) => {
        // An empty day clears the date, which is sent as null.
        const kepcoApplyDate = day || null
        await ask('PUT /updateElectricDiscountKepcoDate', { num, kepcoApplyDate }, request)
        // Runs after the request has succeeded, so a failed save leaves the old day in the list.
        discounts.patch(num, { kepco_apply_date: kepcoApplyDate })
      }),
    '수정 실패',
    '한전신청날짜 수정 중 오류가 발생했습니다.',
  )
}

/** The order's claim. Without it the documents lack some fields but can still be made. */
async function readClaim(orderId: number): Promise<Partial<OxygenClaim>> {
  // Number() makes 0 of a null order id and NaN of an undefined one; both end here without a
  // request.
  if (!orderId) return {}
  try {
    return (await ask('GET /oxygenClaimData/:orderId', { orderId }, silent)).data[0] ?? {}
  } catch (error) {
    console.error('청구 데이터 조회 실패:', (error as Error).message)
    return {}
  }
}

/**
 * One rental line for one unit: the unit's number becomes the barcode, and the price is 0.
 */
const lineOf = (kind: string, number: unknown, name: unknown) => ({
  item: {
    category: '산소발생기',
    subcategory: '산소발생기',
    kind,
    name: textOf(name),
    model: '',
    insuranceCode: '',
  },
  trade: '대여',
  price: 0,
  quantity: 1,
  units: [{ barcode: textOf(number), size: '', note: '' }],
})

/** The order that the forms expect, with both units if the claim names two. */
function discountOrder(target: ElectricDiscountTarget, claim: Partial<OxygenClaim>) {
  // Both numbers must be filled for two lines. If either is missing, the single line comes from
  // the target row and not from the claim, and a rental type other than "휴대용" counts as "가정용".
  const { home_oxygen_number: home, mobile_oxygen_number: mobile } = claim
  const rental_start = dayOf(target.rental_start)
  const rental_end = dayOf(target.rental_end)
  return {
    orderId: Number(target.order_id) || 0,
    kind: 'oxygen',
    customer: {
      name: textOf(target.patient_name),
      number: textOf(target.patient_ssn),
      phone1: textOf(claim.phone),
      email: '',
      address: textOf(target.address),
      addressdetail: '',
      guardname: '',
      guardtarget: '',
      orderdate: '',
      rental_start,
      rental_end,
      oxygen_start: '',
      oxygen_end: '',
    },
    lines:
      home && mobile
        ? [
            lineOf('가정용', home, claim.home_product_name),
            lineOf('휴대용', mobile, claim.mobile_product_name),
          ]
        : [
            lineOf(
              target.rental_type === '휴대용' ? '휴대용' : '가정용',
              target.oxy_number,
              target.product_name,
            ),
          ],
  }
}

export async function openDiscount(target: ElectricDiscountTarget): Promise<void> {
  // Loads while the user chooses.
  const reading = readClaim(Number(target.order_id))
  const choice = await chooseDocument(textOf(target.patient_name), [
    { value: 'discount', label: '할인 신청서', text: '전기요금 할인', icon: mdiSaleOutline },
    { value: 'cancel', label: '해지 신청서', text: '전기요금 해지', icon: mdiFileRemoveOutline },
  ])
  // The claim may still be loading here. Dropping it is harmless, because readClaim catches its
  // own errors and cannot leave an unhandled rejection.
  if (!choice) return
  const claim = await reading
  const order = discountOrder(target, claim)
  if (choice === 'cancel') {
    const returned = { day: dayOf(target.return_date), reason: textOf(target.return_reason) }
    return void (await openScreen('electricity-cancel', { ...order, returned }))
  }
  const prescription = { start: dayOf(claim.start_date), end: dayOf(claim.end_date) }
  await openScreen('electricity-discount', { ...order, prescription, prescriptions: [] })
}
