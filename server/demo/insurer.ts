import type { Row } from '../engine'
import { inThePast } from '../engine'
import { digitsOf } from '../clients/tables'
import { ask, type Company } from './company'
import { dayAfter } from './days'

const states: Record<string, string> = { 청구완료: '지급처리', 청구등록: '지급의뢰' }

/** Numbers as the insurer's site shows them. */
const masked = (number: unknown) => `${digitsOf(number).slice(0, 6)}-${digitsOf(number).slice(6, 7)}******`

const person = (claim: Row) => ({ patient_name: claim.name, patient_number: masked(claim.number) })

/** What the insurer's site says of the company's claims, as a look-up of last evening has stored it. */
export function addInsurerRows(company: Company): void {
  const { scope, chance, diary } = company
  const { records } = scope
  const sent = (table: string) => records.list(table, { status: Object.keys(states) })
  const claimRow = (
    claim: Row,
    benefit_type: string,
    start: string,
    end: string,
    amount: unknown,
    wait: number,
  ) => {
    const isRejected = claim.status === '청구등록' && chance.isTrue(0.2)
    const claim_date = dayAfter(end, wait)
    return {
      ...{ ...person(claim), claim_date, benefit_type, start_date: start, end_date: end },
      claim_status: isRejected ? '반려' : states[claim.status],
      amount: claim.status === '청구완료' ? String(amount) : '',
      reject_reason: isRejected ? '처방전 발행일 확인 필요' : '',
      payment_date: claim.status === '청구완료' ? dayAfter(claim_date, 5) : '',
    }
  }
  const oxygen = sent('oxygen_claims').map((claim) => {
    const side = claim.home_start_date ? 'home' : 'mobile'
    const kind = `산소치료(${side === 'home' ? '가정용' : '휴대용'})`
    return claimRow(
      claim,
      kind,
      claim[`${side}_start_date`],
      claim[`${side}_end_date`],
      claim.tax_invoice_amount,
      10,
    )
  })
  const diabetes = sent('diabetes_claims').map((claim) => {
    const kind = claim.continuous_glucose ? '연속혈당측정용 전극' : '당뇨병 소모성재료'
    return claimRow(claim, kind, claim.use_start_date, claim.purchase_date, claim.tax_invoice_amount, 12)
  })
  const assistance = sent('assistance_claims').map((claim) => ({
    ...{
      ...person(claim),
      claim_date: dayAfter(claim.purchase_date, 12),
      claim_status: states[claim.status],
    },
    ...{ assistance_device_name: claim.assistance_device_category, amount: claim.claim_amount },
    ...{ reject_reason: '', branch_area: '한빛지사' },
  }))
  const delegations = records
    .list('orders', { kind: 'oxygen', deleted_at: null, is_canceled: 0 })
    .map((order) => ({
      ...{
        ...person(order),
        claim_status: '승인',
        branch_name: '한빛지사',
        claim_date: dayAfter(order.orderdate, 3),
      },
      ...{
        benefit_type: '산소치료',
        start_date: order.oxygen_start,
        end_date: order.oxygen_end,
        phone: order.phone1,
      },
      ...{
        reject_reason: '',
        financial_institution: '농협은행',
        account_number: '00000000001',
        account_holder: '한빛메디케어',
      },
    }))
  const lists: [string, string, Row[]][] = [
    ['oxygen', 'claimData', oxygen],
    ['diabetes', 'claimData', diabetes],
    ['prosthetic', 'claimData3', assistance],
    ['claim-list', 'claimData2', delegations],
  ]
  inThePast(`${dayAfter(diary.today, -1)} 18:30:00`, () => {
    for (const [targetTab, list, rows] of lists) {
      ask(company, 'POST /saveCrawledClaims', { targetTab, claimData: { [list]: rows } })
    }
    for (const year of [Number(diary.today.slice(0, 4)) - 1, Number(diary.today.slice(0, 4))]) {
      const monthlyAmounts = Array.from({ length: 12 }, (_, index) => {
        const month = `${year}-${String(index + 1).padStart(2, '0')}`
        const paid = [...oxygen, ...diabetes].filter((row) => row.payment_date.startsWith(month))
        return {
          month: index + 1,
          amount: paid.reduce((sum, row) => sum + Number(row.amount), 0),
          count: paid.length,
        }
      })
      ask(company, 'POST /saveMonthlyNhisAmount', { year, monthlyAmounts })
    }
  })
}

/** Folders in which staff have put claims aside. */
export function addFolders(company: Company): void {
  const { scope, chance } = company
  const folder = (folderName: string, parentId?: number): number =>
    ask(company, 'POST /claimFolder', { folderName, parentId }).data.id
  const open = folder('확인 필요')
  const folders = [open, folder('서류 보완', open), folder('요양원 합산 청구'), folder('휴대용 갱신 예정')]
  const waiting = scope.records.list('oxygen_claims', { status: { not: '청구완료' } })
  for (const claim of waiting.filter(() => chance.isTrue(0.3))) {
    ask(company, 'POST /claimGroup', {
      oxygenDataId: claim.num,
      groupType: 'folder',
      folderId: chance.pick(folders),
    })
  }
}
