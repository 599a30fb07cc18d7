/*
 * Runs one import of insurer claims in the background and shows how it ended. A choice of a whole
 * year is passed on to runYear. Any other choice becomes a single plan, which is fetched once and
 * reported here; a caller can also hand over a finished plan. All of it happens inside runOnSite,
 * which reserves the site and reports thrown errors.
 */
import { minuteInKorea } from '@/core'
import { showErrorNotification, showInfoNotification, showNotification } from '../notices'
import { deviceHandoverEntries, deviceStatsText } from './devices'
import { fetcher, type End, type Task } from './fetch'
import { savedLines, showAborted, showDeviceReview } from './outcome'
import { daysOfMonth, twoDigits, type MigrationPeriodChoice } from './period'
import { runOnSite } from './site'
import type { Source } from './sources'
import { runYear } from './year'

/** A single task with the text of its start notice. */
interface Plan extends Task {
  text: string
}

/**
 * Year 2026, month 11 and row 5 give a name that ends in "-2026-11-row5", so the start row can be
 * read from the name.
 */
function planOf(choice: Exclude<MigrationPeriodChoice, { mode: 'year' }>): Plan {
  if (choice.mode === 'days') return { ...choice, name: minuteInKorea(), text: '데이터 이관을 시작합니다.' }
  const { year, month, startRowNumber } = choice
  return {
    ...daysOfMonth(year, month),
    name: `${Date.now()}-${year}-${twoDigits(month)}-row${startRowNumber}`,
    text: `${year}년 ${month}월 데이터 이관을 시작합니다. (${startRowNumber}번째 행부터 처리)`,
    fields: { customRowMode: true, startRowNumber },
    registers: true,
  }
}

function showResult({ name, total, split, nothing }: Source, end: End): void {
  if (end.state === 'gone') return showAborted(end.text)
  if (end.state !== 'done') {
    const title = end.state === 'unsaved' ? `${name} 저장 실패` : `${name} 실패`
    return showErrorNotification(title, end.text, { details: end.reason })
  }
  const { found, saved, errors, stats } = end
  const details = [
    `${total}: ${found.total}개`,
    split(found.paid, found.unpaid),
    ...(saved || errors ? savedLines(end) : []),
    deviceStatsText(stats),
  ]
  showDeviceReview(deviceHandoverEntries(stats))
  // Saved rows decide the text first. The source's own text for an empty result follows only if no
  // paid claim was found and the source has such a text.
  const text = saved
    ? '데이터 이관 및 저장이 완료되었습니다.'
    : (!found.paid && nothing) || '데이터 이관이 완료되었습니다.'
  showNotification(errors ? 'warning' : 'success', `${name} 완료`, text, {
    timer: 5000,
    details: details.filter(Boolean).join('\n'),
  })
}

/** Imports claims from the insurer in the background. */
export const migrate = (source: Source, wanted: MigrationPeriodChoice | Plan) =>
  runOnSite(source.name, async (visit) => {
    const fetch = fetcher(source, visit)
    // The key "mode" tells a period choice from a finished plan.
    if ('mode' in wanted && wanted.mode === 'year') return runYear(source, visit, fetch, wanted)
    const plan = 'mode' in wanted ? planOf(wanted) : wanted
    showInfoNotification(`${source.name} 시작`, plan.text)
    const end = await fetch(plan)
    if (!visit.isOver()) showResult(source, end)
  })
