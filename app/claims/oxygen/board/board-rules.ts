/*
 * Decides which oxygen claims the board lists, in what order, and what its tabs count.
 * filterPatients narrows the claims by recipient group, return, month, stage and search;
 * listPatients then folds them into one line for each patient where the stage calls for it, and
 * sorts them. countBoard goes over the unfiltered claims by itself but shares the tests for group
 * and stage. Facts from outside are passed in, and no state is kept. stageAfterPress turns a click
 * on a tab into the next filter.
 */
import { digitsOf } from '@/core/text/digits'
import type { OxygenPatientRow } from './patient-row'
import {
  closestTo,
  isInMonth,
  isPatientInSelectedMonth,
  latestUsage,
  latestWith,
  patientKey,
  pickOne,
  type MonthChoice,
} from './picking'
import { PORTAL_STAGES } from '../stages'

/** Filters, counts and order of the board's claims. */

export const RECIPIENT_FLOWS = [
  { key: 'all', label: '전체', title: '모든 수급자' },
  { key: 'normal', label: '일반', title: '기초·차상위가 아닌 수급자' },
  {
    key: 'chasangwi',
    label: '차상위',
    title: '차상위 — 본인부담이 없어 현금영수증을 발행하지 않는다',
  },
  { key: 'basic', label: '기초', title: '기초수급자·의료급여 — 서류준비 → 서류전송 → 청구완료' },
] as const
export type RecipientFlow = (typeof RECIPIENT_FLOWS)[number]['key']
/**
 * A claim belongs to exactly one group; 'all' is a choice on the board and never a group.
 */
type RecipientGroup = Exclude<RecipientFlow, 'all'>

/**
 * A new filter also needs a test in belongsTo and a text in board-guide.ts; the types enforce
 * both.
 */
export type StageFilter =
  | 'all'
  | 'pending'
  | 'docPrepare'
  | 'docSent'
  | 'completed'
  | 'terminated'
  | 'suspended'
  | 'taxInvoiceNo'
  | 'taxInvoiceHas'
  | 'cashReceiptNo'
  | 'cashReceiptHas'
  | 'failed'

export const SORT_OPTIONS = [
  { value: 'default', label: '기본순' },
  { value: 'name-asc', label: '가나다순' },
  { value: 'name-desc', label: '가나다역순' },
  { value: 'latest', label: '최신등록순' },
  { value: 'claim-date', label: '청구일자기준' },
] as const

export interface BoardChoice extends MonthChoice {
  flow: RecipientFlow
  stage: StageFilter
  search: string
  order: (typeof SORT_OPTIONS)[number]['value']
}

/** Facts from outside the claims. */
interface BoardFacts {
  /** Orders of registered recipients of basic livelihood. */
  basicOrderIds: ReadonlySet<number>
  /** Claims whose last run failed. */
  failedIds: ReadonlySet<number>
  today: string
}

/**
 * Either source is enough: the type on the claim, or the order's entry among the registered
 * recipients.
 */
const isBasicPatient = (row: OxygenPatientRow, basicOrderIds: ReadonlySet<number>): boolean =>
  ['기초', '의료급여'].includes(row.patientType) || basicOrderIds.has(row.orderId)

/**
 * Basic is tested first, so a 차상위 claim whose order is registered as basic counts as basic.
 */
export const recipientGroupOf = (
  row: OxygenPatientRow,
  basicOrderIds: ReadonlySet<number>,
): RecipientGroup =>
  isBasicPatient(row, basicOrderIds) ? 'basic' : row.patientType === '차상위' ? 'chasangwi' : 'normal'

/** Stages that are only for some recipients. */
const STAGE_FLOWS: Partial<Record<StageFilter, readonly RecipientGroup[]>> = {
  pending: ['normal', 'chasangwi'],
  docPrepare: ['basic'],
  docSent: ['basic'],
  cashReceiptNo: ['normal'],
  cashReceiptHas: ['normal'],
}
/**
 * Hidden only while all recipients are shown. With a single flow, STAGE_FLOWS decides:
 * taxInvoiceNo is shown for basic recipients, cashReceiptNo isn't.
 */
const ALL_FLOW_HIDDEN_STAGES: readonly StageFilter[] = [
  'taxInvoiceNo',
  'taxInvoiceHas',
  'cashReceiptNo',
  'cashReceiptHas',
]
/**
 * A stage without an entry in the table concerns every group.
 */
const concerns = (stage: StageFilter, group: RecipientGroup) => STAGE_FLOWS[stage]?.includes(group) ?? true

export const isStageFilterShown = (stage: StageFilter, flow: RecipientFlow): boolean =>
  flow === 'all' ? !ALL_FLOW_HIDDEN_STAGES.includes(stage) : concerns(stage, flow)

const isInPortalStage = ({ status }: OxygenPatientRow) => PORTAL_STAGES.includes(status)
const isPrepared = ({ status }: OxygenPatientRow) => status === '서류준비'
/** A basic recipient in one of the portal's stages counts as sent. */
const isSent = (row: OxygenPatientRow) => row.status === '서류전송' || isInPortalStage(row)
const isComplete = ({ status }: OxygenPatientRow) => status === '청구완료'
/**
 * A renewal of either device counts, unless the claim is suspended or already complete.
 */
const isRenewalDue = (row: OxygenPatientRow) =>
  (row.renewalHome || row.renewalMobile) && !row.isSuspended && !isComplete(row)

/**
 * These tests don't look at the recipient group. A normal claim in a portal stage would pass
 * docSent as well as pending, so callers have to check the group separately.
 */
const belongsTo: Record<StageFilter, (row: OxygenPatientRow, facts: BoardFacts) => boolean> = {
  all: () => true,
  // Renewals join the portal stages here, so a claim in another stage is listed as pending while
  // its renewal is due.
  pending: (row) => isInPortalStage(row) || isRenewalDue(row),
  docPrepare: isPrepared,
  docSent: isSent,
  completed: isComplete,
  terminated: (row) => row.isReturned,
  suspended: (row) => row.isSuspended,
  taxInvoiceNo: (row) => !row.taxInvoice,
  taxInvoiceHas: (row) => Boolean(row.taxInvoice),
  cashReceiptNo: (row) => !row.cashReceipt,
  cashReceiptHas: (row) => Boolean(row.cashReceipt),
  failed: (row, { failedIds }) => failedIds.has(row.id),
}

/** Names, addresses, and birth dates from four digits on. */
export function matchesPatientSearch(row: OxygenPatientRow, query: string): boolean {
  const words = query.trim().toLowerCase()
  if (!words) return true
  const name = row.displayName.toLowerCase()
  // The name is also tried without brackets, so both '김하늘(A)' and '김하늘a' find the same patient.
  if ([name, name.replace(/[()]/g, ''), row.address.toLowerCase()].some((text) => text.includes(words)))
    return true
  // Separators are dropped on both sides: '1950.03' becomes 195003 and matches a birth date of
  // 1950.03.07. Fewer than four digits would match too many dates.
  const digits = digitsOf(words)
  return digits.length >= 4 && row.birthDate.replaceAll('.', '').includes(digits)
}

/** All claims that match the filters. Dialogs about many patients use them too. */
export function filterPatients(
  rows: readonly OxygenPatientRow[],
  choice: BoardChoice,
  facts: BoardFacts,
): OxygenPatientRow[] {
  const { flow, stage, search } = choice
  return rows.filter((row) => {
    const group = recipientGroupOf(row, facts.basicOrderIds)
    // With all flows shown, the stage must suit the claim's group, which keeps basic recipients
    // out of pending. With one flow chosen, only the group is compared.
    if (flow === 'all' ? !concerns(stage, group) : group !== flow) return false
    // Terminated claims ignore the month.
    if (row.isReturned !== (stage === 'terminated')) return false
    // A returned claim gets this far only under 'terminated'; no other filter lists one, not even
    // 'all' or 'failed'.
    if (!row.isReturned && !isPatientInSelectedMonth(row, choice)) return false
    return belongsTo[stage](row, facts) && matchesPatientSearch(row, search)
  })
}

/** Some filters list only one claim for each patient and order. */
function foldPatients(
  rows: readonly OxygenPatientRow[],
  stage: StageFilter,
  { basicOrderIds, today }: BoardFacts,
): readonly OxygenPatientRow[] {
  switch (stage) {
    case 'all': {
      // Basic recipients show their latest claim, the others the one closest to today, so the two
      // are folded separately.
      const isBasic = (row: OxygenPatientRow) => isBasicPatient(row, basicOrderIds)
      const basic = pickOne(rows.filter(isBasic), (group) => {
        // The line is a copy, so the filled-in counts don't reach the claim itself. The group
        // holds only claims that passed the filters: two of them without a count of their own show
        // '2차'.
        const row = latestUsage(group)
        const counted = `${group.length}차`
        return { ...row, homeCount: row.homeCount || counted, mobileCount: row.mobileCount || counted }
      })
      const others = rows.filter((row) => !isBasic(row))
      // Basic recipients come last; the default order keeps it that way.
      return [...pickOne(others, closestTo(today)), ...basic]
    }
    case 'terminated':
    case 'suspended':
      return pickOne(rows, latestUsage)
    case 'taxInvoiceHas':
      return pickOne(rows, latestWith('taxInvoice'))
    case 'cashReceiptHas':
      return pickOne(rows, latestWith('cashReceipt'))
    case 'taxInvoiceNo':
    case 'cashReceiptNo':
      return pickOne(rows, closestTo(today))
    // The remaining stages, such as pending, completed and failed, list each claim, so a patient
    // can appear more than once.
    default:
      return rows
  }
}

/** The day on which the use of a claim's devices begins. */
export function getUsageStartDate(row: OxygenPatientRow): string {
  // The receipt type picks the device: 휴대용 takes the mobile date, any other type the home date.
  // Without a type, or if that date is empty, the general date follows, then home, then mobile.
  // The result can be empty.
  const own = row.receiptType === '휴대용' ? row.mobileStartDate : row.receiptType && row.homeStartDate
  return own || row.startDate || row.homeStartDate || row.mobileStartDate
}

const words = new Intl.Collator('ko-KR')

/**
 * Sorts copies, since the filtered list belongs to the caller. The default order returns the list
 * as foldPatients left it.
 */
function orderPatients(rows: readonly OxygenPatientRow[], choice: BoardChoice): readonly OxygenPatientRow[] {
  const { order, year, month } = choice
  if (order === 'default') return rows
  if (order === 'latest') return [...rows].sort((one, other) => other.id - one.id)
  if (order === 'claim-date') {
    /** Claims that begin on the first of the chosen month come first, those without a date last. */
    const placeOf = (row: OxygenPatientRow) => {
      // Places are compared as text: a space sorts before digits and '~' after them. With March
      // 2026 chosen, 2026-03-01 becomes ' 2026-03-01' and precedes even 2026-02-10. Without a
      // chosen year or month no date gets the space.
      const day = getUsageStartDate(row)
      if (!day) return '~'
      const isFirst = (year || month) && day.endsWith('-01') && isInMonth(day, choice)
      return isFirst ? ` ${day}` : day
    }
    // Worked out once for each row, as the comparison below runs many times.
    const places = new Map(rows.map((row) => [row, placeOf(row)]))
    return [...rows].sort((one, other) => {
      const [first, second] = [places.get(one)!, places.get(other)!]
      // Equal places give 0, which leaves those rows in their earlier order.
      return first < second ? -1 : Number(first > second)
    })
  }
  // Only the two orders by name are left at this point.
  const sign = order === 'name-asc' ? 1 : -1
  return [...rows].sort((one, other) => sign * words.compare(one.name, other.name))
}

/** The rows of the table, from the filtered claims. */
export const listPatients = (filtered: readonly OxygenPatientRow[], choice: BoardChoice, facts: BoardFacts) =>
  orderPatients(foldPatients(filtered, choice.stage, facts), choice)

/** Counts for the tabs. They ignore the search. */
export function countBoard(
  rows: readonly OxygenPatientRow[],
  choice: Pick<BoardChoice, 'flow' | 'year' | 'month'>,
  { basicOrderIds }: Pick<BoardFacts, 'basicOrderIds'>,
) {
  // These count claims, whereas the flows and the terminated and suspended numbers count distinct
  // patients or orders.
  const counts = {
    records: 0,
    pending: 0,
    docPrepare: 0,
    docSent: 0,
    completed: 0,
    taxInvoiceNo: 0,
    taxInvoiceHas: 0,
    cashReceiptNo: 0,
    cashReceiptHas: 0,
  }
  // Sets, because a patient with several claims in the month should count once.
  const patients = { normal: new Set(), chasangwi: new Set(), basic: new Set() }
  const [terminated, suspended] = [new Set<number>(), new Set<number>()]
  for (const row of rows) {
    const group = recipientGroupOf(row, basicOrderIds)
    const isInFlow = choice.flow === 'all' || choice.flow === group
    // Handled before the month is checked, so terminated orders of every month are counted. They
    // enter none of the other counts.
    if (row.isReturned) {
      if (isInFlow) terminated.add(row.orderId)
      continue
    }
    if (!isPatientInSelectedMonth(row, choice)) continue
    // Added before the flow is checked, so the numbers on the flow tabs stay the same whichever
    // flow is chosen.
    patients[group].add(patientKey(row))
    if (!isInFlow) continue
    const count = (key: keyof typeof counts, isCounted: boolean) => (counts[key] += Number(isCounted))
    count('records', true)
    // Counts portal stages only; renewals, which the pending filter also lists, are not part of
    // this number.
    count('pending', isInPortalStage(row) && concerns('pending', group))
    count('docPrepare', isPrepared(row) && concerns('docPrepare', group))
    count('docSent', isSent(row) && concerns('docSent', group))
    count('completed', isComplete(row))
    // Each claim falls on exactly one side, so the two invoice counts add up to the records. The
    // receipts work the same way.
    count(row.taxInvoice ? 'taxInvoiceHas' : 'taxInvoiceNo', true)
    count(row.cashReceipt ? 'cashReceiptHas' : 'cashReceiptNo', true)
    if (row.isSuspended) suspended.add(row.orderId)
  }
  const { normal, chasangwi, basic } = patients
  // The total is a union and not a sum: a patient with claims in two groups counts once in 'all'.
  const flows: Record<RecipientFlow, number> = {
    all: new Set([...normal, ...chasangwi, ...basic]).size,
    normal: normal.size,
    chasangwi: chasangwi.size,
    basic: basic.size,
  }
  return { ...counts, flows, terminated: terminated.size, suspended: suspended.size }
}

/** Tabs with two filters: each click selects the next one, then all. */
const CYCLES = {
  terminatedSuspended: ['terminated', 'suspended'],
  taxInvoice: ['taxInvoiceNo', 'taxInvoiceHas'],
  cashReceipt: ['cashReceiptNo', 'cashReceiptHas'],
} as const
export type StageTabKey = StageFilter | keyof typeof CYCLES

/**
 * Finds the tab to highlight: taxInvoiceHas belongs to the tab taxInvoice, while a stage outside
 * the cycles is its own tab.
 */
export const tabOf = (stage: StageFilter): StageTabKey =>
  (Object.keys(CYCLES) as (keyof typeof CYCLES)[]).find((key) =>
    (CYCLES[key] as readonly StageFilter[]).includes(stage),
  ) ?? stage

export function stageAfterPress(tab: StageTabKey, stage: StageFilter): StageFilter {
  // A plain tab selects its own stage, and pressing it again changes nothing.
  if (!(tab in CYCLES)) return tab as StageFilter
  const [first, second] = CYCLES[tab as keyof typeof CYCLES]
  // For the invoice tab, pending leads to taxInvoiceNo, then to taxInvoiceHas, then to 'all'. Any
  // stage outside the pair starts at the first.
  return stage === first ? second : stage === second ? 'all' : first
}
