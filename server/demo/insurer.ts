/*
 * Plays the insurer's side of the demo: it derives results from the company's own finished claims
 * and sends them in through the same requests as data read from the insurer's site. Each claim
 * gets a result from its position and its age, and delegations are derived from oxygen orders.
 * Monthly totals follow, computed from the paid rows for the last two years and from a formula for
 * the three before. Claim folders are filled separately, with claims that are still unfinished.
 * Orders and claims must exist before either function runs.
 */
import { inThePast, type Row } from '../engine'
import { person, received } from '../claims/received'
import { ask, type Company } from './company'
import { dayAfter, workday } from './days'

/** Results of claims that were not paid. */
const refusals = [
  ['지급불가', '동일 기간에 다른 업소의 청구가 이미 지급되었습니다.'],
  ['반려', '처방전 발행일과 사용기간이 일치하지 않습니다.'],
  ['지급불가', '사용기간 중 요양기관 입원 기간이 포함되어 있습니다.'],
  ['반려', '세금계산서 승인번호를 확인할 수 없습니다.'],
  ['지급불가', '급여대상자 등록 이전의 사용기간입니다.'],
  ['급여제한', '보험료 체납으로 급여가 제한된 대상자입니다.'],
]

/** Older claims are paid, the latest are in progress. One in twelve is refused, those of namesakes more often. */
function outcomeOf({ timeline }: Company, { name }: Row, sent: string, amount: number, index: number): Row {
  // The index counts claims and not rows, so all rows of one claim are refused together. Positions
  // 5, 17 and 29 are refused for anyone.
  const isRefused = index % 12 === 5 || (name === '김영수' && index % 5 === 2)
  if (isRefused) {
    // Dividing by 5 first spreads the reasons over neighbouring refusals: position 5 takes entry 1
    // of the list, and position 17 takes entry 3.
    const [claim_status, reject_reason] = refusals[Math.floor(index / 5) % refusals.length]
    return { claim_status, reject_reason, amount: '0', payment_date: '' }
  }
  const paid = workday(dayAfter(sent, 5))
  // Days are compared as text, which works because year, month and day stand in this order with
  // leading zeros. A payment day that is still ahead leaves amount and payment day empty.
  if (paid > timeline.today) {
    const claim_status = workday(dayAfter(sent, 2)) > timeline.today ? '지급의뢰' : '승인'
    return { claim_status, reject_reason: '', amount: '', payment_date: '' }
  }
  return { claim_status: '지급처리', reject_reason: '', amount: String(amount), payment_date: paid }
}

/** Completed claims with the insurer's result. */
const outcomes = (company: Company, list: keyof typeof received): Row[] =>
  company.scope.records
    .list(received[list].table, { status: '청구완료' })
    .flatMap((claim, index) =>
      received[list]
        .rowsOf(claim)
        .map(({ row, due }) => ({ ...row, ...outcomeOf(company, claim, row.claim_date, due, index) })),
    )

/** Delegations: the patients for whom the company may claim. The newest are undecided. */
function delegationRows({ scope, timeline }: Company): Row[] {
  const orders = scope.records.list('orders', { kind: 'oxygen', deleted_at: null, is_canceled: 0 })
  return orders.map((order, index) => {
    const claim_date = workday(dayAfter(order.orderdate, 6))
    const isWaiting = dayAfter(claim_date, 3) > timeline.today
    // Only decided delegations can be refused: positions 3, 20, 37 and so on.
    const isRefused = !isWaiting && index % 17 === 3
    return {
      ...person(order),
      claim_date,
      branch_name: '수원한빛지사',
      benefit_type: '산소치료',
      start_date: order.oxygen_start,
      end_date: order.oxygen_end,
      phone: order.phone1,
      claim_status: isWaiting ? '접수대기' : isRefused ? '반려' : '승인',
      reject_reason: isRefused ? '위임장의 서명이 신분증과 다릅니다.' : '',
      financial_institution: '농협은행',
      account_number: '00000000001',
      account_holder: '한빛메디케어',
    }
  })
}

/** Adds the data of the insurer's site, as if it had been read yesterday evening. */
export function addInsurerRows(company: Company): void {
  const { today } = company.timeline
  // The site was read yesterday, so it can't know claims dated today or later.
  const known = ({ claim_date }: Row) => claim_date < today
  const sent = (list: keyof typeof received) => outcomes(company, list).filter(known)
  const [oxygen, diabetes] = [sent('oxygen'), sent('diabetes')]
  // Each entry is the tab, the key under which the request expects the rows, and the rows.
  const lists: [string, string, Row[]][] = [
    ['oxygen', 'claimData', oxygen],
    ['diabetes', 'claimData', diabetes],
    ['prosthetic', 'claimData3', sent('assistance')],
    ['claim-list', 'claimData2', delegationRows(company).filter(known)],
  ]
  // The requests run with the clock set to yesterday evening, so what they store is dated to the
  // reading and not to the start of the demo.
  inThePast(`${dayAfter(today, -1)} 18:30:00`, () => {
    for (const [targetTab, list, rows] of lists) {
      ask(company, 'POST /saveCrawledClaims', { targetTab, claimData: { [list]: rows } })
    }
    const thisYear = Number(today.slice(0, 4))
    // For the years before the first order there are only amounts.
    for (const year of [thisYear - 4, thisYear - 3, thisYear - 2]) {
      const monthlyAmounts = Array.from({ length: 12 }, (_, index) => {
        // The count varies by year and month without chance: if the year leaves 2 when divided by
        // 5, January has 22 + 12 + 0 = 34 claims and February 22 + 12 + 7 = 41.
        const count = 22 + (year % 5) * 6 + ((index * 7) % 9)
        return { month: index + 1, amount: count * 114_300, count }
      })
      ask(company, 'POST /saveMonthlyNhisAmount', { year, monthlyAmounts })
    }
    for (const year of [thisYear - 1, thisYear]) {
      const monthlyAmounts = Array.from({ length: 12 }, (_, index) => {
        const month = `${year}-${String(index + 1).padStart(2, '0')}`
        // Refused and pending rows have an empty payment day and so match no month. Months still
        // to come are sent with zeros.
        const paid = [...oxygen, ...diabetes].filter((row) => row.payment_date.startsWith(month))
        const amount = paid.reduce((sum, row) => sum + Number(row.amount), 0)
        return { month: index + 1, amount, count: paid.length }
      })
      ask(company, 'POST /saveMonthlyNhisAmount', { year, monthlyAmounts })
    }
  })
}

/** Adds claim folders, some of them nested, one empty. */
export function addFolders(company: Company): void {
  const { scope, random } = company
  const folder = (folderName: string, parentId?: number): number =>
    ask(company, 'POST /claimFolder', { folderName, parentId }).data.id
  const open = folder('확인 필요')
  const documents = folder('서류 보완', open)
  const folders = [
    open,
    documents,
    folder('신분증 재요청', documents),
    folder('요양원 합산 청구'),
    folder('휴대용 갱신 예정'),
  ]
  // This folder is left out of the list above, so no claim is put into it and it stays empty.
  folder('내년 이월')
  const waiting = scope.records.list('oxygen_claims', { status: { not: '청구완료' } })
  // About four in ten unfinished oxygen claims are filed, and the others stay outside the folders.
  for (const claim of waiting.filter(() => random.isTrue(0.4))) {
    const folderId = random.pick(folders)
    ask(company, 'POST /claimGroup', { oxygenDataId: claim.num, groupType: 'folder', folderId })
  }
}
