/*
 * Compares a claim with its order and hands each mismatch to the caller's `report` callback as a
 * Korean message. `checkOrder` is the entry point: it first reports what can be told without order
 * lines, stops if there are none, and then runs the checks that fit the kind of claim. Which goods
 * belong to a claim is decided by `claimedLines` and `unclaimedLines`, so the checks here only
 * interpret their results. `findUseAfterReturn` stands apart: it returns its messages and needs
 * just the claim's periods and the return days.
 */
import { amountOf } from '@bridge/imports/numbers'
import type { DiabetesClaim, OxygenClaim, Suspension } from '@bridge/server'
import { isCollected, type OrderLine } from '@/core/order/line'
import { describeReturned } from '@/core/order/returned-goods'
import { $format } from '@/core/text/format'
import { barcodeOf, claimedLines, unclaimedLines, type ClaimScope } from '../claimed-lines'
import { isSensorClaim, suppliesOf } from '../diabetes/record'
import type { AnyClaim, ClaimKind } from '../kinds'
import { KIND_OF, SIDES, sidesOf, type Side } from '../oxygen/sides'
import type { ClaimValidationContext, Report } from './consistency'
import { dayPart, isAfter, isBlankValue, isIsoDay, latestDay, periodsOverlap } from './values'

/**
 * Falls back from the name to the kind to a general word, so that a count never stands alone.
 * Three pen needles read "펜니들 3개".
 */
const describeLines = (lines: readonly OrderLine[]) =>
  lines.map(({ item, quantity }) => `${item.name || item.kind || '품목'} ${Math.abs(quantity)}개`).join(', ')

/** Finds periods that end after the return of their device. */
export function findUseAfterReturn(
  claim: Pick<OxygenClaim, 'receipt_type' | `${Side}_start_date` | `${Side}_end_date`>,
  returnedOn: ClaimValidationContext['returnedOn'] = {},
): string[] {
  const sides = sidesOf(claim.receipt_type ?? '')
  // `isAfter` is false unless both days are valid, so a device without a return day never counts
  // as unused.
  const isUnused = (side: Side) => isAfter(claim[`${side}_start_date`], returnedOn[side])
  // `every` is true for an empty list. Without the length test, a claim that states no kind would
  // be reported for deletion.
  if (sides.length && sides.every(isUnused)) {
    const last = latestDay(sides.map((side) => returnedOn[side]))
    return [`기기 회수일(${last}) 뒤의 기간만 청구하므로 삭제해야 하는 청구입니다`]
  }
  // At least one side was in use before its return, so each side is judged alone. With a return on
  // 2026-03-10, an end on 2026-03-15 is reported and an end on 2026-03-10 is not.
  return sides.flatMap((side) => {
    const [to, back] = [claim[`${side}_end_date`], returnedOn[side]]
    const days = `${KIND_OF[side]} 사용 종료일(${dayPart(to)})이 기기 회수일(${dayPart(back)})`
    return isAfter(to, back) ? [`${days} 이후입니다`] : []
  })
}

/** `entries`: newest first. */
function checkSuspensions(claim: OxygenClaim, entries: readonly Suspension[], report: Report): void {
  // Only the newest entry tells whether the patient is still suspended because of death; an older
  // one has been superseded.
  const [last] = entries
  if (last?.action === '중지' && last.category === '사망')
    report(`사망으로 중지된 환자입니다 (사망일 ${dayPart(last.category_start_date) || '미입력'})`)
  entries.forEach((entry, at) => {
    if (entry.action !== '중지' || entry.category !== '입원') return
    const start = dayPart(entry.category_start_date ?? entry.action_date)
    // A stay without an end date ends with the next newer entry, which stands one place earlier in
    // the list. The newest entry has none before it, so its end stays empty.
    const end = dayPart(entry.category_end_date ?? entries[at - 1]?.action_date)
    for (const side of sidesOf(claim.receipt_type ?? '')) {
      const use = [claim[`${side}_start_date`], claim[`${side}_end_date`]] as const
      // `periodsOverlap` needs four valid days, so an open stay gets a far end. A stay from
      // 2026-02-10 without an end then overlaps a use from 2026-02-01 to 2026-02-28.
      if (periodsOverlap([start, isIsoDay(end) ? end : '9999-12-31'], [...use]))
        report(
          `입원 기간(${$format.period(start, end)})이 ${KIND_OF[side]} 사용기간에 들어 있습니다`,
          '기간오류',
        )
    }
  })
}

/** Rented concentrators that no claim of the order covers, and claimed ones that the order lacks. */
function checkDevices(
  claim: OxygenClaim,
  claims: readonly ClaimScope[],
  lines: readonly OrderLine[],
  report: Report,
): void {
  // The empty scope states no kind, so this yields the concentrators of the order itself, without
  // placeholders for lacking ones.
  const devices = claimedLines('oxygen', {}, lines)
  const kinds = SIDES.filter((side) => devices.some((one) => one.side === side))
  const ordered = kinds.map((side) => KIND_OF[side]).join('/')
  // A null line marks a kind that the claim covers but the order lacks. If the order has a
  // concentrator of some known kind, the claim's receipt type is named as the mismatch, otherwise
  // the missing device.
  for (const { line, side } of claimedLines('oxygen', claim, lines))
    if (!line && ordered) report(`접수구분(${claim.receipt_type})이 주문의 산소 유형(${ordered})과 다릅니다`)
    else if (!line && side) report(`주문서에 대여한 ${KIND_OF[side]} 산소발생기가 없습니다`)
  const unclaimed = unclaimedLines('oxygen', claims, lines)
  for (const { line, side } of devices) {
    // `unclaimed` also holds goods sold along, such as filters, and `devices` also holds returned
    // concentrators. Only a line in both is a rented device that still needs a claim.
    if (!line || !unclaimed.includes(line)) continue
    const number = barcodeOf(line) || line.item.name
    report(`${side ? `${KIND_OF[side]} ` : ''}산소발생기(${number})를 청구하는 이력이 없습니다`, null, {
      isUnclaimed: true,
    })
  }
}

/** Goods of a diabetes order without a claim. */
function checkSupplies(claims: readonly ClaimScope[], lines: readonly OrderLine[], report: Report): void {
  // These two scopes stand for the two sorts of diabetes claim, sensors and all other supplies.
  const kinds = [{ continuous_glucose: true }, { continuous_glucose: false }]
  for (const kind of kinds) {
    const own = claimedLines('diabetes', kind, lines).flatMap(({ line }) => line ?? [])
    // One claim of the same sort, current or earlier, is enough to keep this quiet.
    if (own.length && !claims.some((claim) => isSensorClaim(claim) === isSensorClaim(kind)))
      report(`${suppliesOf(kind)} 청구가 없습니다: ${describeLines(own)}`, null, { isUnclaimed: true })
  }
  // With both sorts passed as claims, the rest is what neither can contain, for example a blood
  // pressure monitor.
  const others = unclaimedLines('diabetes', kinds, lines)
  if (others.length) report(`청구하지 않는 품목: ${describeLines(others)}`)
}

/** Firms invoice oxygen claims by tariff, and may round receipts. */
function checkInvoice(claim: AnyClaim, own: ReturnType<typeof claimedLines>, report: Report): void {
  const { tax_invoice: number, tax_invoice_amount, tax_invoice_amount2 } = claim as DiabetesClaim
  const invoiced = (amountOf(tax_invoice_amount) ?? 0) + (amountOf(tax_invoice_amount2) ?? 0)
  const total = own.reduce((sum, { quantity, price }) => sum + quantity * price, 0)
  // A missing number or a zero on either side leaves nothing to compare. Three needles at 17,000
  // and one pack of strips at 15,000 make 66,000, so invoices of 51,000 and 15,000 pass.
  if (isBlankValue(number) || !invoiced || !total || invoiced === total) return
  const [said, now] = [invoiced, total].map((amount) => amount.toLocaleString('ko-KR'))
  report(`세금계산서 금액(${said})이 청구하는 품목의 금액(${now})과 다릅니다`, '금액오류')
}

/** Compares a claim with its order. */
export function checkOrder(
  kind: ClaimKind,
  claim: AnyClaim,
  context: ClaimValidationContext,
  report: Report,
): void {
  const { order, lines, claimHistory = [], suspensions = [], returnedGoods = [], unread = [] } = context
  if (unread.length) report(`${unread.join('·')} 정보를 읽지 못해 확인하지 못했습니다`)
  if (order?.is_canceled) report('취소된 주문서입니다', null, { blocksRun: true })
  if (kind === 'oxygen') checkSuspensions(claim as OxygenClaim, suspensions, report)
  // The findings above need no lines. Going on without them would report all goods as missing.
  if (!lines) return
  // The history counts too, so that goods covered by another claim of the order are not reported.
  // A claim that occurs twice does no harm.
  const claims = [claim, ...claimHistory]
  const own = claimedLines(kind, claim, lines)
  if (kind === 'oxygen') checkDevices(claim as OxygenClaim, claims, lines, report)
  else if (!own.length) report('주문서에 이 청구의 품목이 없습니다')
  if (kind === 'diabetes') checkSupplies(claims, lines, report)

  // Compares by identity, which works because `claimedLines` hands back the line objects it was
  // given.
  const isOwn = (line: OrderLine) => own.some((one) => one.line === line)
  const others = lines
    .filter((line) => !isCollected(line) && !isOwn(line))
    .map(({ item }) => Number(item.num))
  // Leaves out returned goods whose product number belongs to a held line outside this claim,
  // since they do not concern it.
  const returned = returnedGoods.filter((one) => !others.includes(Number(one.b_product_id || one.product_id)))
  if (returned.length) report(`환불하거나 교환한 품목: ${returned.map(describeReturned).join(', ')}`)
  if (kind !== 'oxygen') checkInvoice(claim, own, report)
}
