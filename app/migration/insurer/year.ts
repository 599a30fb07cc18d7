/*
 * Imports a year as a row of month tasks and closes with one notice for all of them. The end of
 * each fetch decides whether the loop stops, notes a failure or adds to the sums. Two collections
 * carry the gaps to the closing notice: reasons holds the months that failed, waiting those that
 * came to no end. Device entries are gathered over the months and shown for review once, after
 * that notice.
 */
import type { DeviceHandoverEntry } from '@bridge/server'
import { minuteInKorea, pause, todayInKorea } from '@/core'
import {
  showErrorNotification,
  showInfoNotification,
  showNotification,
  showWarningNotification,
} from '../notices'
import { deviceHandoverEntries, deviceStatsText } from './devices'
import type { End, Found, Task } from './fetch'
import { savedLines, showAborted, showDeviceReview } from './outcome'
import { monthNames, monthsOf, twoDigits } from './period'
import type { Visit } from './site'
import type { Source } from './sources'

const PAUSE_MS = 1000

/** Imports a year month by month. A failed month does not stop the others, a closed browser does. */
export async function runYear(
  source: Source,
  { isOver }: Visit,
  fetch: (task: Task) => Promise<End>,
  { year, startMonth }: { year: number; startMonth: number },
): Promise<void> {
  const { name, data = '데이터' } = source
  const months = monthsOf(year, startMonth, todayInKorea())
  const last = months.at(-1)?.month ?? startMonth
  showInfoNotification(
    `${name} 시작`,
    startMonth === 1 && last === 12
      ? `${year}년 데이터 이관을 시작합니다. (월별 순차 처리)`
      : `${year}년 ${startMonth}월부터 ${last}월까지 데이터 이관을 시작합니다.`,
  )
  const sums = { paid: 0, unpaid: 0, total: 0, saved: 0, errors: 0 }
  const handovers: DeviceHandoverEntry[] = []
  const reasons = new Map<number, string>()
  const waiting = months.map(({ month }) => month)
  for (const days of months) {
    const { month } = days
    showInfoNotification(`${year}년 ${month}월 처리 중`, `${month}/${last}월 데이터를 이관하고 있습니다.`)
    const end = await fetch({
      ...days,
      name: `${minuteInKorea()}-${year}-${twoDigits(month)}`,
      fields: {
        isMonthInYear: true,
        currentMonth: month,
        totalMonths: months.length,
        startMonth,
        selectedYear: String(year),
      },
      registers: true,
      monthInfo: { year: String(year), month, isMonthInYear: true },
    })
    // After a sign-out even the closing notice and the review are left out.
    if (isOver()) return
    if (end.state === 'gone') {
      showAborted(end.text)
      break
    }
    // A month leaves the list only after its fetch came to an end. If the browser closes during
    // March, March is still in the list and is reported as not run, together with the months after
    // it.
    waiting.shift()
    if (end.state !== 'done') {
      // Failed months skip the sums below, so the totals of the year cover only months that were
      // done.
      reasons.set(month, end.reason)
      const title = `${year}년 ${month}월 ${end.state === 'unsaved' ? '저장' : '처리'} 실패`
      const text = end.errors ? `${data} 저장에 실패했습니다. (실패 ${end.errors}건)` : end.text
      showErrorNotification(title, `${month}월 ${text}`, { details: end.reason })
      continue
    }
    for (const key of ['paid', 'unpaid', 'total'] as const) sums[key] += end.found[key]
    sums.saved += end.saved
    sums.errors += end.errors
    handovers.push(...deviceHandoverEntries(end.stats))
    if (end.isEmpty) {
      const text = `${month}월은 조회된 청구가 없어 다음 월로 넘어갑니다.`
      showInfoNotification(`${year}년 ${month}월 데이터 없음`, text)
      continue
    }
    const details = end.saved ? [...savedLines(end), deviceStatsText(end.stats)].filter(Boolean) : []
    const text = `${month}월 ${data} ${source.storesRows && end.saved ? '저장' : '이관'}이 완료되었습니다.`
    showNotification(end.errors ? 'warning' : 'success', `${year}년 ${month}월 완료`, text, {
      timer: 2000,
      details: details.join('\n'),
    })
    // Failed and empty months have already moved on, so the pause follows only a month with
    // claims, and not the last one. The user can sign out during the pause, hence the second
    // check.
    if (waiting.length) await pause(PAUSE_MS)
    if (isOver()) return
  }
  // Failed and waiting months add up to the whole list only if no month was done. Of 12 months, 2
  // failed and 10 waiting count as nothing; 2 failed and 9 waiting leave one done, which makes the
  // result partial.
  showYearResult(source, year, sums, {
    reasons,
    waiting,
    isNothing: reasons.size + waiting.length === months.length,
  })
  showDeviceReview(handovers)
}

function showYearResult(
  { name, yearDone }: Source,
  year: number,
  sums: Found & { saved: number; errors: number },
  { reasons, waiting, isNothing }: { reasons: Map<number, string>; waiting: number[]; isNothing: boolean },
): void {
  const failed = [...reasons.keys()]
  // A length of 0 is removed by the filter, so only the sentences that apply remain.
  const missing = [
    failed.length && `${monthNames(failed)}은 이관하지 못했습니다.`,
    waiting.length && `${monthNames(waiting)}은 실행하지 않았습니다.`,
  ].filter(Boolean)
  const details = [
    `총 처리 개수: ${sums.total}개`,
    `지급처리: ${sums.paid}개, 지급불가: ${sums.unpaid}개`,
    `총 저장 완료: ${sums.saved}건`,
    ...(sums.errors ? [`저장 실패: ${sums.errors}건`] : []),
    ...[...reasons].map(([month, reason]) => `${month}월: ${reason}`),
  ].join('\n')
  // No month is missing here, but single claims may still have failed to save. They turn the
  // success into a warning.
  if (!missing.length) {
    const kind = sums.errors ? 'warning' : 'success'
    return showNotification(kind, `${name} 완료`, `${year}년 ${yearDone}`, { timer: 5000, details })
  }
  const text = `${year}년 ${missing.join(' ')} 해당 월만 다시 실행해주세요.`
  if (isNothing) showErrorNotification(`${name} 실패`, text, { details })
  else showWarningNotification(`${name} 일부 완료`, text, { timer: 5000, details })
}
