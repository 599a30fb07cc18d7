import { isCut } from './numbers'
import { areOnePerson, peopleAmong, withoutSpaces, type PersonRecord } from './person'

/**
 * Finds the claims for tax invoices and cash receipts from elsewhere. The page uses it for the preview and the server for
 * the import, so that both agree.
 */

/** The fields of an oxygen claim that concern invoices and receipts. */
export interface PaperClaim {
  num: number
  name?: string | null
  /** Resident number. */
  number?: string | null
  phone?: string | null
  /** "청구완료" for a closed claim. */
  status?: string | null
  patient_type?: string | null
  home_start_date?: string | null
  home_end_date?: string | null
  mobile_start_date?: string | null
  mobile_end_date?: string | null
  tax_invoice?: string | null
  tax_invoice2?: string | null
  cash_receipt?: string | null
  cash_receipt2?: string | null
}

export type Category = '가정용' | '휴대용' | '동시접수'

interface InvoicePart {
  supplyAmount: number
  taxInvoiceNumber: string | null
  taxInvoiceDate: string | null
}
export interface InvoiceRow extends InvoicePart {
  registrationNumber: string
  recipientName: string
  subType: string | null
  /** `subType` comes from the amount: "차상위" then also means 기초 and 의료급여. */
  isTypeOfAmount?: boolean
  category: string | null
  /** Combines `homeData` and `mobileData`, the invoices for the home and the portable device. */
  isMerged?: boolean
  homeData?: InvoicePart
  mobileData?: InvoicePart
}

export interface ReceiptRow {
  approvalNumber: string
  /** Resident number or telephone, as written. */
  issuanceMethod?: string
  transactionDate: string | null
  totalAmount: number
  /** The birthday of a resident number. */
  birth6: string | null
  phone: string | null
  /** A claim holds two receipts. */
  slotNumber: 1 | 2
}

type Kind = 'tax_invoice' | 'cash_receipt'
type Slot = Kind | `${Kind}2`
/** A number and the claim field for it. */
interface Paper {
  slot: Slot
  number: string
  day: string | null
  amount: number
}

export interface Placement {
  fate: 'new' | 'known' | 'mismatch' | 'none'
  /** Why nothing is stored. */
  reason?: string
  claim?: PaperClaim
  papers?: Paper[]
}

const bare = (text: unknown) => String(text ?? '').replace(/[-\s]/g, '')

export const isPending = ({ status }: PaperClaim): boolean => Boolean(status) && status !== '청구완료'

const ORDINARY = ['일반', '산소']
/** Eligibilities with the same rents: an invoice's amount can't tell them apart. */
export const REDUCED = ['차상위', '기초', '의료급여']
const isCompatiblePatientType = (one: string, other: string): boolean =>
  one === other || (ORDINARY.includes(one) && ORDINARY.includes(other))

const SIDES = ['home', 'mobile'] as const
const startOf = (claim: PaperClaim) =>
  [claim.home_start_date, claim.mobile_start_date].filter(Boolean).sort()[0] ?? ''
const holds = (claim: PaperClaim, day: string | null) =>
  SIDES.some((side) => {
    const [start, end] = [claim[`${side}_start_date`]?.slice(0, 10), claim[`${side}_end_date`]?.slice(0, 10)]
    return start && end && day && start <= day && day <= end
  })

/** The claims, updated with the numbers of earlier rows. */
function ledger(all: readonly PaperClaim[]) {
  const byAge = (one: PaperClaim, other: PaperClaim) =>
    startOf(one).localeCompare(startOf(other)) || one.num - other.num
  const claims = all.map((claim) => ({ ...claim }))
  const people = peopleAmong(claims)
  return {
    claims,
    /** The possible claims of a person, oldest first. */
    claimsOf: (person: PersonRecord) => people.like(person).sort(byAge),
    /** Stores numbers in the claim whose period has their date, else in the oldest with an empty field. Replaces none. */
    place(fitting: readonly PaperClaim[], papers: readonly Paper[]): Placement {
      const isIn = (claim: PaperClaim, { slot, number }: Paper) => {
        const kind = slot.replace('2', '') as Kind
        return [claim[kind], claim[`${kind}2`]].some((stored) => stored && bare(stored) === bare(number))
      }
      const ofTheDay = fitting.filter((claim) => papers.some(({ day }) => holds(claim, day)))
      const candidates = ofTheDay.length ? ofTheDay : fitting
      const takes = (claim: PaperClaim) =>
        papers.every((paper) => isIn(claim, paper) || !bare(claim[paper.slot]))
      const claim = candidates.find(takes)
      if (!claim) {
        return { fate: 'known', reason: '청구에 다른 승인번호가 있습니다.', claim: candidates[0] }
      }
      const fresh = papers.filter((paper) => !isIn(claim, paper))
      for (const { slot, number } of fresh) claim[slot] = number
      return { fate: 'new', claim, papers: fresh }
    },
  }
}

const SEVERAL = '여러 수진자에게 맞아 누구의 것인지 알 수 없습니다. 청구 정보에서 직접 입력해주세요.'
const NONE: Placement = { fate: 'none', reason: '청구대기 이력이 없습니다.' }
const NO_NUMBER: Placement = { fate: 'none', reason: '승인번호가 없습니다.' }
const CLOSED: Placement = { fate: 'none', reason: '그 기간의 청구는 이미 완료되었습니다.' }
const KNOWN = '이미 저장된 승인번호입니다.'
const cancellation = (paper: string): Placement => ({
  fate: 'none',
  reason: `취소(마이너스) ${paper}입니다.`,
})
const WHICH_MONTH: Placement = {
  fate: 'none',
  reason:
    '같은 날 발행된 세금계산서가 여러 건이라 어느 달의 것인지 알 수 없습니다. 청구 정보에서 직접 입력해주세요.',
}
/** Excel keeps 15 digits of a number. */
const CUT: Placement = {
  fate: 'none',
  reason: '승인번호가 숫자로 저장되어 뒷자리가 사라졌습니다. 셀 서식을 텍스트로 바꾼 뒤 다시 입력해주세요.',
}

/**
 * The open claims for an invoice or receipt among the patient's claims, or why there are none. A closed claim of that day
 * may be the right one, so it counts when patients are compared.
 */
function openClaims(theirs: readonly PaperClaim[], papers: readonly Paper[]): PaperClaim[] | Placement {
  const open = theirs.filter(isPending)
  if (!open.length) return NONE
  const ofTheDay = theirs.filter((claim) => papers.some(({ day }) => holds(claim, day)))
  if (!areOnePerson([...open, ...ofTheDay])) return { fate: 'none', reason: SEVERAL }
  return ofTheDay.length && !ofTheDay.some(isPending) ? CLOSED : open
}

/** Exports without approval numbers get generated ones from the row number, so another export of that day has others. */
const inventedFor = (number: string) => /^TI-\d{8}-/.exec(number)?.[0]

const fitsType = ({ subType, isTypeOfAmount }: InvoiceRow, claim: PaperClaim) => {
  const type = claim.patient_type || '일반'
  if (!subType || isCompatiblePatientType(type, subType)) return true
  return Boolean(isTypeOfAmount) && REDUCED.includes(type) && REDUCED.includes(subType)
}

/** Claims with the row's kind of device. */
function ofCategory(claims: readonly PaperClaim[], category: string | null): readonly PaperClaim[] {
  const home = claims.filter((claim) => claim.home_end_date)
  const mobile = claims.filter((claim) => claim.mobile_end_date)
  if (category === '가정용') return home
  if (category === '휴대용') return mobile
  if (category !== '동시접수') return claims
  const both = home.filter((claim) => claim.mobile_end_date)
  return [both, home, mobile].find((found) => found.length) ?? []
}

const invoice = (slot: Slot, part: InvoicePart): Paper => ({
  slot,
  number: part.taxInvoiceNumber ?? '',
  day: part.taxInvoiceDate,
  amount: part.supplyAmount,
})

/** The outcome of each tax invoice. */
export function placeInvoices(rows: readonly InvoiceRow[], all: readonly PaperClaim[]): Placement[] {
  const { claims, claimsOf, place } = ledger(all)
  const before = peopleAmong(all)
  const stored = new Map(
    claims.flatMap((claim) =>
      [claim.tax_invoice, claim.tax_invoice2].filter(Boolean).map((number) => [bare(number), claim] as const),
    ),
  )
  /** Claims with an invoice from this file: "claim day". */
  const filled = new Set<string>()
  const note = (claim: PaperClaim, papers: readonly Paper[]) => {
    for (const { day } of papers) filled.add(`${claim.num} ${day}`)
  }

  /** Two months can be invoiced on one day: the second invoice goes to the only other month without a number. */
  function placeInOtherMonth(
    fitting: readonly PaperClaim[],
    papers: readonly Paper[],
  ): Placement | undefined {
    const isFilled = (claim: PaperClaim) => papers.some(({ day }) => filled.has(`${claim.num} ${day}`))
    if (!fitting.some(isFilled)) return
    const others = fitting.filter(
      (claim) => !isFilled(claim) && !claim.tax_invoice && !claim.tax_invoice2 && isPending(claim),
    )
    return others.length > 1 ? WHICH_MONTH : others.length ? place(others, papers) : undefined
  }

  return rows.map((row) => {
    if (row.supplyAmount < 0) return cancellation('세금계산서')
    const parts =
      row.isMerged && row.homeData && row.mobileData
        ? [invoice('tax_invoice', row.homeData), invoice('tax_invoice2', row.mobileData)]
        : [invoice(row.category === '휴대용' ? 'tax_invoice2' : 'tax_invoice', row)]
    if (parts.some(({ number }) => !bare(number))) return NO_NUMBER
    if (parts.some(({ number }) => isCut(number))) return CUT
    const person = { name: row.recipientName, number: row.registrationNumber }
    const inventedBefore = ({ slot, number }: Paper) => {
      const mark = inventedFor(number)
      return mark ? before.like(person).find((claim) => claim[slot]?.startsWith(mark)) : undefined
    }
    const known = parts.map((part) => stored.get(bare(part.number)) ?? inventedBefore(part))
    if (known.every((claim) => claim !== undefined)) {
      note(known[0], parts)
      return { fate: 'known', reason: KNOWN, claim: known[0] }
    }

    const isNamed = ({ name }: PaperClaim) => withoutSpaces(name) === withoutSpaces(person.name)
    const open = openClaims(claimsOf(person).filter(isNamed), parts)
    if (!Array.isArray(open)) return open
    const fitting = ofCategory(open, row.category)
    const typed = fitting.filter((claim) => fitsType(row, claim))
    if (!typed.length) {
      return fitting.length
        ? { fate: 'mismatch', reason: '자격유형이 청구 이력과 다릅니다.', claim: fitting[0] }
        : NONE
    }
    const isOneSide = parts.length > 1 || row.category === '가정용' || row.category === '휴대용'
    let placement = place(typed, parts)
    if (placement.fate === 'known' && !isOneSide) {
      placement = place(typed, [{ ...parts[0], slot: 'tax_invoice2' }])
    }
    if (placement.fate === 'known') placement = placeInOtherMonth(typed, parts) ?? placement
    if (placement.fate === 'new') {
      for (const { number } of parts) stored.set(bare(number), placement.claim!)
      note(placement.claim!, parts)
    }
    return placement
  })
}

/** The outcome of each cash receipt. A receipt that fits several patients goes to none. */
export function placeReceipts(rows: readonly ReceiptRow[], all: readonly PaperClaim[]): Placement[] {
  const { claimsOf, place } = ledger(all)
  return rows.map((row) => {
    const { approvalNumber, transactionDate, totalAmount, birth6, phone, slotNumber } = row
    if (totalAmount < 0) return cancellation('현금영수증')
    if (!bare(approvalNumber)) return NO_NUMBER
    if (isCut(approvalNumber)) return CUT
    const hasBirthday = birth6?.length === 6
    const known = phone
      ? claimsOf({ phone })
      : hasBirthday
        ? claimsOf({ number: row.issuanceMethod ?? birth6 })
        : []
    const isStored = ({ cash_receipt, cash_receipt2 }: PaperClaim) =>
      [cash_receipt, cash_receipt2].some((number) => number && bare(number) === bare(approvalNumber))
    const before = known.find(isStored)
    if (before) return { fate: 'known', reason: KNOWN, claim: before }
    const slot = slotNumber === 2 ? 'cash_receipt2' : 'cash_receipt'
    const papers: Paper[] = [{ slot, number: approvalNumber, day: transactionDate, amount: totalAmount }]
    const open = openClaims(known, papers)
    return Array.isArray(open) ? place(open, papers) : open
  })
}
