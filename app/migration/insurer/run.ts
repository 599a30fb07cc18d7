import type { CrawlResult, CrawlTask } from '@bridge/index'
import type { DeviceHandoverEntry, MigrationSaveStats } from '@bridge/server'
import { ref, watch } from 'vue'
import {
  $dialog,
  $globalState,
  ask,
  companyKey,
  desktop,
  failureReason,
  getEnvironmentConfig,
  session,
  storedToken,
  todayInKorea,
} from '@/core'
import {
  showErrorNotification,
  showInfoNotification,
  showNotification,
  showWarningNotification,
} from '../notices'
import { deviceHandoverEntries, deviceReviewRows, deviceReviewText, deviceStatsText } from './devices'
import DeviceReview from './DeviceReview.vue'
import { clientRegistrar } from './missing-clients'
import {
  daysOfMonth,
  isClosedBrowser,
  monthNames,
  monthsOf,
  type MigrationPeriodChoice,
  type Month,
} from './period'
import type { Source } from './sources'

const UNKNOWN = '알 수 없는 오류가 발생했습니다.'
const CLOSED = '브라우저가 닫혀 작업이 중단되었습니다.'
const PAUSE_MS = 1000

/** One run at a time: two would work in one window of the insurer's site. */
export const running = ref('')

interface Days {
  startDate: string
  endDate: string
}
interface Found {
  paid: number
  unpaid: number
  total: number
}
/** What became of one task. */
type End =
  | {
      state: 'done'
      found: Found
      saved: number
      errors: number
      stats?: MigrationSaveStats
      isEmpty: boolean
    }
  | { state: 'failed' | 'unsaved' | 'gone'; reason: string; text: string }

export const oxygenDeviceOptions = () => ({ actorName: $globalState.user_name?.trim() || null })

const two = (month: number) => String(month).padStart(2, '0')
const stampNow = () => new Date(Date.now() + 9 * 3_600_000).toISOString().replace(/\D/g, '').slice(0, 12)

/** Who asks, for which company and with which certificate: taken once, whatever changes while it runs. */
function beginRun(source: Source) {
  const { company_certificate_id: certificate_id, company_certificate_pw: certificate_pw } = $globalState
  const { number } = session
  const register = clientRegistrar()
  const facts = {
    type: source.type,
    certificate_id,
    certificate_pw,
    apiUrl: getEnvironmentConfig().corvanta,
    companykey: companyKey() ?? undefined,
    token: storedToken() ?? '',
    ...(source.type === 'download-oxygen-template' && oxygenDeviceOptions()),
  }
  let claimId = ''
  const isOver = () => session.number !== number || !session.signedIn
  const stopWatching = watch(isOver, () => void desktop()?.stopCrawling(claimId))

  async function crawl(task: CrawlTask): Promise<CrawlResult & { isLost?: boolean }> {
    try {
      return await desktop()!.startCrawling(task)
    } catch (error) {
      return { success: false, error: (error as Error).message, isLost: true }
    }
  }

  async function store(rows: Record<string, unknown>[], month: (Month & { year: number }) | undefined) {
    const monthInfo =
      month && ({ year: String(month.year), month: month.month, isMonthInYear: true } as const)
    const { data } = await ask(
      'POST /saveOxygenMigrationData',
      { ...oxygenDeviceOptions(), data: rows, monthInfo },
      { silent: true, timeout: 300_000 },
    )
    return data
  }

  return {
    isOver,
    end: stopWatching,
    async fetch(
      name: string,
      { startDate, endDate }: Days,
      more: object = {},
      { month, registers }: { month?: Month & { year: number }; registers?: boolean } = {},
    ): Promise<End> {
      claimId = `${source.prefix}-${name}`
      const days = { startDate: startDate.replaceAll('-', ''), endDate: endDate.replaceAll('-', '') }
      const result = await crawl({ ...facts, claimId, ...days, ...more })
      const reason = result.error || UNKNOWN
      if (isOver()) return { state: 'gone', reason, text: '' }
      if (!result.success) {
        if (result.isBrowserClosed || isClosedBrowser(result.error)) {
          return { state: 'gone', reason, text: CLOSED }
        }
        const text = result.isLost ? '데이터 이관 중 오류가 발생했습니다.' : '데이터 이관에 실패했습니다.'
        const isHopeless = result.cancelled || result.code === 'CRAWLER_MODULE_MISSING'
        return { state: isHopeless ? 'gone' : 'failed', reason, text }
      }
      const { paid = 0, unpaid = 0, total = 0 } = (result.statistics ?? {}) as Partial<Found>
      const found = { paid, unpaid, total }
      const batch = result.batchSaveStats as MigrationSaveStats | undefined
      const rows = Array.isArray(result.data) ? result.data : []
      const isEmpty = result.totalRows === 0
      if (batch?.totalSaved || !rows.length || !source.storesRows) {
        const [saved, errors] = [batch?.totalSaved ?? 0, batch?.totalErrors ?? 0]
        if (errors && !saved) {
          const text = '데이터 추출은 완료되었으나 저장에 실패했습니다. 다시 시도해주세요.'
          const summary = [
            `${source.total}: ${total}개`,
            source.split(paid, unpaid),
            `저장 실패: ${errors}건`,
          ]
          return { state: 'unsaved', reason: summary.join('\n'), text }
        }
        return { state: 'done', found, saved, errors, stats: batch, isEmpty }
      }
      try {
        if (registers) await register(rows)
        const stats = await store(rows, month)
        return { state: 'done', found, saved: stats.saved ?? 0, errors: stats.errors ?? 0, stats, isEmpty }
      } catch (error) {
        const text = '데이터 저장 중 오류가 발생했습니다.'
        return { state: 'unsaved', reason: failureReason(error, UNKNOWN), text }
      }
    },
  }
}
type Run = ReturnType<typeof beginRun>

const savedLines = ({ saved, errors }: { saved: number; errors: number }) => [
  `저장 완료: ${saved}건`,
  ...(errors ? [`저장 실패: ${errors}건`] : []),
]

/** Units that somebody has to look after, told without waiting for it. */
export function showDeviceReview(entries: readonly DeviceHandoverEntry[]): void {
  const rows = deviceReviewRows(entries)
  if (!rows.length) return
  const title = `확인이 필요한 기기 ${rows.length}대`
  const text = '대여자가 바뀌었지만 이전 주문서가 회수되지 않았습니다.'
  showWarningNotification(title, text, { details: deviceReviewText(rows) })
  void $dialog.form(
    DeviceReview,
    { rows },
    { kind: 'warning', title, ok: '확인', cancel: '', width: '760px' },
  )
}

/** Nothing that follows could go any better. */
const tellGone = ({ text, reason }: { text: string; reason: string }) =>
  showWarningNotification('크롤링 중단', text === CLOSED ? CLOSED : reason, { timer: 3000 })

async function runOnce(source: Source, run: Run, fetching: Promise<End>): Promise<void> {
  const end = await fetching
  if (run.isOver()) return
  if (end.state !== 'done') {
    if (end.state === 'gone') return tellGone(end)
    const title = end.state === 'unsaved' ? `${source.name} 저장 실패` : `${source.name} 실패`
    return showErrorNotification(title, end.text, { details: end.reason })
  }
  const { found, saved, errors, stats } = end
  const details = [
    `${source.total}: ${found.total}개`,
    source.split(found.paid, found.unpaid),
    ...(saved || errors ? savedLines(end) : []),
    deviceStatsText(stats),
  ]
  showDeviceReview(deviceHandoverEntries(stats))
  const text = saved
    ? '데이터 이관 및 저장이 완료되었습니다.'
    : (!found.paid && source.nothing) || '데이터 이관이 완료되었습니다.'
  showNotification(errors ? 'warning' : 'success', `${source.name} 완료`, text, {
    timer: 5000,
    details: details.filter(Boolean).join('\n'),
  })
}

/** Month after month; a month that fails does not stop the others, a closed browser does. */
async function runYear(source: Source, run: Run, year: number, startMonth: number): Promise<void> {
  const { name } = source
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
    const end = await run.fetch(
      `${stampNow()}-${year}-${two(month)}`,
      days,
      {
        isMonthInYear: true,
        currentMonth: month,
        totalMonths: months.length,
        startMonth,
        selectedYear: String(year),
      },
      { month: { ...days, year }, registers: true },
    )
    if (run.isOver()) return
    if (end.state === 'gone') {
      tellGone(end)
      break
    }
    waiting.shift()
    if (end.state !== 'done') {
      reasons.set(month, end.reason)
      const title = `${year}년 ${month}월 ${end.state === 'unsaved' ? '저장' : '처리'} 실패`
      showErrorNotification(title, `${month}월 ${end.text}`, { details: end.reason })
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
    const text = `${month}월 데이터 ${source.storesRows ? '저장' : '이관'}이 완료되었습니다.`
    showNotification(end.errors ? 'warning' : 'success', `${year}년 ${month}월 완료`, text, {
      timer: 2000,
      details: details.join('\n'),
    })
    if (waiting.length) await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
  }
  tellYear(source, year, sums, {
    reasons,
    waiting,
    isNothing: reasons.size + waiting.length === months.length,
  })
  showDeviceReview(handovers)
}

function tellYear(
  { name, yearDone }: Source,
  year: number,
  sums: Found & { saved: number; errors: number },
  { reasons, waiting, isNothing }: { reasons: Map<number, string>; waiting: number[]; isNothing: boolean },
): void {
  const failed = [...reasons.keys()]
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
  if (!missing.length) {
    const kind = sums.errors ? 'warning' : 'success'
    return showNotification(kind, `${name} 완료`, `${year}년 ${yearDone}`, { timer: 5000, details })
  }
  const text = `${year}년 ${missing.join(' ')} 해당 월만 다시 실행해주세요.`
  if (isNothing) showErrorNotification(`${name} 실패`, text, { details })
  else showWarningNotification(`${name} 일부 완료`, text, { timer: 5000, details })
}

/** Whether the insurer's site can be asked now; the user is told why not. */
export async function mayAskInsurer({ name }: Pick<Source, 'name'>): Promise<boolean> {
  if (!desktop()) {
    await $dialog.alert('warning', '알림', '크롤링은 데스크톱 앱에서만 사용 가능합니다.')
  } else if (running.value) {
    await $dialog.alert('warning', name, `${running.value}이 진행 중입니다. 끝난 뒤 다시 시작해주세요.`)
  } else return true
  return false
}

export async function hasCertificate(): Promise<boolean> {
  const { company_certificate_id: certificate, company_certificate_pw: password } = $globalState
  if (certificate && password) return true
  const text = '공인인증서 정보가 설정되지 않았습니다. 설정에서 인증서 정보를 입력해주세요.'
  await $dialog.alert('warning', '인증서 정보 없음', text)
  return false
}

/** Holds the insurer's site for one run; what nobody else has caught is told here. */
export async function alone(name: string, work: () => Promise<unknown>): Promise<void> {
  running.value = name
  try {
    await work()
  } catch (error) {
    const details = failureReason(error, (error as Error).message || UNKNOWN)
    showErrorNotification(`${name} 실패`, '크롤링 중 오류가 발생했습니다.', { details })
  } finally {
    running.value = ''
  }
}

/** One task: how the run is called, what it begins with and which claims it takes. */
interface Plan extends Days {
  name: string
  text: string
  fields?: object
  /** Patients who are no clients yet become some. */
  registers?: boolean
}

function planOf(choice: Exclude<MigrationPeriodChoice, { mode: 'year' }>): Plan {
  if (choice.mode === 'days') return { ...choice, name: stampNow(), text: '데이터 이관을 시작합니다.' }
  const { year, month, startRowNumber } = choice
  return {
    ...daysOfMonth(year, month),
    name: `${Date.now()}-${year}-${two(month)}-row${startRowNumber}`,
    text: `${year}년 ${month}월 데이터 이관을 시작합니다. (${startRowNumber}번째 행부터 처리)`,
    fields: { customRowMode: true, startRowNumber },
    registers: true,
  }
}

/** Brings over what the insurer has, while the staff go on working. */
export const migrate = (source: Source, wanted: MigrationPeriodChoice | Plan) =>
  alone(source.name, async () => {
    const run = beginRun(source)
    try {
      if ('mode' in wanted && wanted.mode === 'year') {
        return await runYear(source, run, wanted.year, wanted.startMonth)
      }
      const { name, text, fields, registers, ...days } = 'mode' in wanted ? planOf(wanted) : wanted
      showInfoNotification(`${source.name} 시작`, text)
      await runOnce(source, run, run.fetch(name, days, fields, { registers }))
    } finally {
      run.end()
    }
  })
