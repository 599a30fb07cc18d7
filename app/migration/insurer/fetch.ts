import type { CrawlResult } from '@bridge/index'
import type { MigrationSaveStats } from '@bridge/server'
import { $globalState, ask, companyKey, failureReason, getEnvironmentConfig, storedToken } from '@/core'
import { PATIENTLY } from '../patiently'
import { clientRegistrar } from './missing-clients'
import { isClosedBrowser, type Days } from './period'
import { UNKNOWN, type Visit } from './site'
import type { Source } from './sources'

/** One task: how it is called, for which days, with what else, and what becomes of rows that are left to the page. */
export interface Task extends Days {
  name: string
  fields?: object
  /** Patients who are no clients yet become some. */
  registers?: boolean
  monthInfo?: { year: string; month: number; isMonthInYear: true }
}

export interface Found {
  paid: number
  unpaid: number
  total: number
}
/** What became of one task; "gone": nothing that follows could go any better. */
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

const oxygenDeviceOptions = () => ({ actorName: $globalState.user_name?.trim() || null })

function failureOf({ error, isBrowserClosed, cancelled, code }: CrawlResult): End {
  const reason = error || UNKNOWN
  if (isBrowserClosed || isClosedBrowser(error)) {
    return { state: 'gone', reason, text: '브라우저가 닫혀 작업이 중단되었습니다.' }
  }
  if (cancelled || code === 'CRAWLER_MODULE_MISSING') return { state: 'gone', reason, text: reason }
  return { state: 'failed', reason, text: '데이터 이관에 실패했습니다.' }
}

/** Fetches claims and sees to it that they are stored. Company and certificate are taken once, whatever changes meanwhile. */
export function fetcher(source: Source, { crawl, isOver }: Visit) {
  const actor = source.type === 'download-oxygen-template' ? oxygenDeviceOptions() : {}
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

    const { paid = 0, unpaid = 0, total = 0 } = (result.statistics ?? {}) as Partial<Found>
    const found = { paid, unpaid, total }
    const isEmpty = result.totalRows === 0
    const batch = result.batchSaveStats as MigrationSaveStats | undefined
    const rows = Array.isArray(result.data) ? result.data : []
    if (batch?.totalSaved || !rows.length || !source.storesRows) {
      const { totalSaved: saved = 0, totalErrors: errors = 0 } = batch ?? {}
      // Claims that the scripts have found, but neither saved nor handed over.
      const isLost = source.storesRows && total > 0 && !batch && !Array.isArray(result.data)
      if (!isLost && (saved || !errors)) return { state: 'done', found, saved, errors, stats: batch, isEmpty }
      const why = isLost ? '공단 응답에 목록이 없습니다.' : `저장 실패: ${errors}건`
      const reason = [`${source.total}: ${total}개`, source.split(paid, unpaid), why].join('\n')
      const text = '데이터 추출은 완료되었으나 저장에 실패했습니다. 다시 시도해주세요.'
      return { state: 'unsaved', reason, text, errors }
    }
    try {
      if (registers) await register(rows)
      if (isOver()) return { state: 'gone', reason: '', text: '' }
      const { data: stats } = await ask(
        'POST /saveOxygenMigrationData',
        { ...oxygenDeviceOptions(), data: rows, monthInfo },
        PATIENTLY,
      )
      return { state: 'done', found, saved: stats.saved ?? 0, errors: stats.errors ?? 0, stats, isEmpty }
    } catch (error) {
      const text = '데이터 저장 중 오류가 발생했습니다.'
      return { state: 'unsaved', reason: failureReason(error, UNKNOWN), text }
    }
  }
}
