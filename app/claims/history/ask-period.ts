import type { ClaimTab } from '@bridge/index'
import { $dialog, todayInKorea } from '@/core'
import { addDays } from '@/core/text/days'
import type { Period } from './lookups'
import PeriodForm from './PeriodForm.vue'

const buttons = { ok: '조회', cancel: '취소' }
/** No constant: the page can stay open into a new year. */
export const thisYear = () => Number(todayInKorea().slice(0, 4))
const years = (count: number) =>
  Array.from({ length: count }, (_, ago) => thisYear() - ago).map((year) => ({
    value: String(year),
    label: `${year}년`,
  }))

/** A calendar year, up to today. */
const periodOfYear = (year: string): Period => ({
  startDate: `${year}-01-01`,
  endDate: [`${year}-12-31`, todayInKorea()].sort()[0],
})

const askDays = (title: string) => {
  const today = todayInKorea()
  const period = { startDate: addDays(today, -30), endDate: today }
  return $dialog.form<Period>(PeriodForm, { period }, { title, ...buttons })
}

async function askYear(): Promise<Period | null> {
  const year = await $dialog.prompt({
    title: '년도 선택 조회',
    text: '년도 선택',
    type: 'select',
    options: [{ value: '', label: '선택하세요' }, ...years(10)],
    check: (value) => (value ? null : '년도를 선택해주세요.'),
    ...buttons,
  })
  return year ? periodOfYear(year) : null
}

/** Asks for the period of a look-up; null if cancelled. */
export const askPeriod = (tab: ClaimTab): Promise<Period | null> =>
  tab === 'prosthetic' ? askDays('보장구 청구내역 조회') : askYearOrDays()

async function askYearOrDays(): Promise<Period | null> {
  const way = await $dialog.choose({
    title: '조회 방식 선택',
    options: [
      { value: 'year', label: '년도 선택으로 조회' },
      { value: 'days', label: '날짜 직접 선택으로 조회' },
    ],
    preset: 'year',
    ok: '다음',
    cancel: '취소',
  })
  if (!way) return null
  return way === 'year' ? askYear() : askDays('날짜 직접 선택 조회')
}

/** Asks for the year whose paid amounts are fetched. */
export async function askAmountYear(preset: number): Promise<number | null> {
  const year = await $dialog.prompt({
    title: '청구 금액 조회',
    text: '공단에서 지급처리금액을 가져올 년도를 고르세요.',
    type: 'select',
    options: years(11),
    value: String(preset),
    ...buttons,
  })
  return year ? Number(year) : null
}
