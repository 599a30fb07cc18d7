import type { CrawlResult } from '@bridge/index'
import type { MigrationSaveStats } from '@bridge/server'
import {
  $globalState,
  ask,
  companyKey,
  emitPageEvent,
  failureReason,
  getEnvironmentConfig,
  storedToken,
} from '@/core'
import { LONG_REQUEST } from '../long-request'
import { clientRegistrar } from './missing-clients'
import { isClosedBrowser, type Days } from './period'
import { NO_LIST, UNKNOWN, type Visit } from './site'
import { OXYGEN, type Source } from './sources'

/** One fetch from the insurer's site. */
export interface Task extends Days {
  name: string
  fields?: object
  /** Registers unknown patients as clients. */
  registers?: boolean
  monthInfo?: { year: string; month: number; isMonthInYear: true }
}

export interface Found {
  paid: number
  unpaid: number
  total: number
}
/** The result of one task. After "gone" all further tasks would fail, too. */
export type End =
  | {
      state: 'done'
      found: Found
      saved: number
      errors: number
      stats?: MigrationSaveStats
      isEmpty: boolean
    }
  | { state: 'failed' | 'unsaved' | 'gone'; reason: string; text: string; errors?: number }

/** Open pages with claims and devices reload. */
function reloadOxygenPages(): void {
  emitPageEvent('refresh-oxygen-patients', {})
  emitPageEvent('refresh-oxygen-history')
}

const oxygenDeviceOptions = () => ({ actorName: $globalState.user_name?.trim() || null })

function failureOf({ error, isBrowserClosed, cancelled, code }: CrawlResult): End {
  const reason = error || UNKNOWN
  if (isBrowserClosed || isClosedBrowser(error)) {
    return { state: 'gone', reason, text: '브라우저가 닫혀 작업이 중단되었습니다.' }
  }
  if (cancelled || code === 'CRAWLER_MODULE_MISSING') return { state: 'gone', reason, text: reason }
  return { state: 'failed', reason, text: '데이터 이관에 실패했습니다.' }
}

/** Fetches claims and stores them. Company and certificate stay the same for the whole run. */
export function fetcher(source: Source, { crawl, isOver }: Visit) {
  const actor = source.type === OXYGEN.type ? oxygenDeviceOptions() : {}
  const facts = {
    type: source.type,
    certificate_id: $globalState.company_certificate_id,
    certificate_pw: $globalState.company_certificate_pw,
    apiUrl: getEnvironmentConfig().corvanta,
    companykey: companyKey() ?? undefined,
    token: storedToken() ?? '',
    ...actor,
  }
  const register = clientRegistrar(isOver)

  return async ({ name, startDate, endDate, fields, registers, monthInfo }: Task): Promise<End> => {
    const days = { startDate: startDate.replaceAll('-', ''), endDate: endDate.replaceAll('-', '') }
    let result: CrawlResult
    try {
      result = await crawl({ ...facts, claimId: `${source.prefix}-${name}`, ...days, ...fields })
    } catch (error) {
      const end = failureOf({ success: false, error: (error as Error).message })
      return end.state === 'failed' ? { ...end, text: '데이터 이관 중 오류가 발생했습니다.' } : end
    }
    if (!result.success) return failureOf(result)

    const batch = result.batchSaveStats as MigrationSaveStats | undefined
    const statistics = result.statistics as Partial<Found> | undefined
    const rows = Array.isArray(result.data) ? result.data : undefined
    const count = result.totalRows ?? statistics?.total
    if (!batch && !rows && count === undefined) return failureOf({ success: false, error: NO_LIST })

    const { paid = 0, unpaid = 0, total = 0 } = statistics ?? {}
    const unsaved = (why: string, errors?: number): End => {
      const reason = [`${source.total}: ${total}개`, source.split(paid, unpaid), why].join('\n')
      const text = '데이터 추출은 완료되었으나 저장에 실패했습니다. 다시 시도해주세요.'
      return { state: 'unsaved', reason, text, errors }
    }
    const settled = (saved = 0, errors = 0, stats?: MigrationSaveStats): End => {
      if (!saved && errors) return unsaved(`저장 실패: ${errors}건`, errors)
      if (saved && source.type === OXYGEN.type) reloadOxygenPages()
      return { state: 'done', found: { paid, unpaid, total }, saved, errors, stats, isEmpty: count === 0 }
    }

    if (batch?.totalSaved || !rows?.length || !source.storesRows) {
      // The scripts found claims, but neither saved nor returned them.
      const isLost = source.storesRows && !batch && (rows ? paid : count)
      return isLost ? unsaved(NO_LIST) : settled(batch?.totalSaved, batch?.totalErrors, batch)
    }
    try {
      if (registers) await register(rows)
      if (isOver()) return { state: 'gone', reason: '', text: '' }
      const { data: stats } = await ask(
        'POST /saveOxygenMigrationData',
        { ...oxygenDeviceOptions(), data: rows, monthInfo },
        LONG_REQUEST,
      )
      return settled(stats.saved, stats.errors, stats)
    } catch (error) {
      const text = '데이터 저장 중 오류가 발생했습니다.'
      return { state: 'unsaved', reason: failureReason(error, UNKNOWN), text }
    }
  }
}
