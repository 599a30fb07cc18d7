/*
 * Prepares the authorisation for care cost claims: the items on offer, the initial values from the
 * order, and the printed period. The people, company and account are copied, so edits on the form
 * don't reach the order facts.
 */
import { todayInKorea } from '@/core'
import { addDays, sameDay } from '@/core/text/days'
import { koreanDay } from '@/shell/papers'
import type { OrderFacts } from '../order-facts'

/** Items that can be authorised, by row of the form. */
export const ITEM_ROWS = [
  [
    ['peritonealDialysis', '자동복막투석 소모성 재료'],
    ['peritonealFluid', '복막관류액'],
  ],
  [
    ['homeOxygen', '가정용 산소발생기'],
    ['portableOxygen', '휴대용 산소발생기'],
  ],
  [
    ['diabetes', '당뇨병 소모성 재료'],
    ['glucoseSensor', '연속혈당측정용 전극(센서)'],
  ],
  [['selfUrine', '자가도뇨 소모성 재료']],
  [
    ['ventilator', '인공호흡기 및 기본소모품'],
    ['ventilatorAccessories', '선택소모품'],
  ],
  [['coughInducer', '기침유발기']],
  [['cpap', '양압기 및 소모품']],
  [
    ['continuousGlucose', '연속혈당측정기'],
    ['insulinPump', '인슐린자동주입기'],
  ],
  [['childbirth', '출산비']],
] as const
/**
 * Union of the item keys in all rows, such as "homeOxygen", so a new row extends it by itself.
 */
type AuthorizedItem = (typeof ITEM_ROWS)[number][number][0]

/** Authorises the provider to claim the care costs. Dates are "YYYY-MM-DD". */
export function createCareCostAuthorization({
  customer,
  guardian,
  company,
  account,
  start,
  has,
}: OrderFacts) {
  // Without a start, the period begins today. Its end is the day before the same day 60 months
  // later: from 2026-11-20 it runs until 2031-11-19.
  const from = start || todayInKorea()
  return {
    customer: { ...customer },
    guardian: { ...guardian, birth: '' },
    company: { ...company },
    payee: company.ceo,
    account: { ...account },
    items: { ...has } as Partial<Record<AuthorizedItem, boolean>>,
    from,
    /** Five years are the maximum. */
    until: addDays(sameDay(from, 60), -1),
    isLongest: true,
    date: start || todayInKorea(),
    signature: '',
  }
}
export type CareCostAuthorization = ReturnType<typeof createCareCostAuthorization>

/**
 * The note on the maximum depends on isLongest alone, not on the dates, so whoever changes the
 * period must keep that flag in step.
 */
export const periodText = ({
  from,
  until,
  isLongest,
}: Pick<CareCostAuthorization, 'from' | 'until' | 'isLongest'>) =>
  `${koreanDay(from)}부터 ${koreanDay(until)}까지${isLongest ? ' (최장 5년)' : ''}`
