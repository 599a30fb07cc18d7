/*
 * Reads two public price lists of the insurer and sends the rows to the central server.
 * `savePrices` first collects the products, one manufacturer at a time, and stores them; then it
 * reads the notice prices of powered devices and sends them for matching. Both parts share one
 * page, so they run one after the other. Gaps do not stop the run: failed manufacturers, unread
 * pages and storage errors are counted or kept as text and end up in `saveError` and `matchError`.
 * A closed page or a stop by the user does end it.
 */
import type { CrawlResult, CrawlTask } from '@bridge'
import { publicSiteAddress } from '../automation-settings'
import { UserFacingError } from '../common/classify-message'
import { errorForUser } from '../common/errors'
import { keepSecret, messageOf } from '../common/redact'
import type { Lookup } from '../public-site/lookup'
import {
  collectAllPages,
  openPublicPage,
  readTotalInfo,
  selectOptionByValue,
  submitSearch,
  throwIfClosed,
  type PagedTable,
} from '../public-site/paged-table'
import { hasAnyValue } from '../public-site/table-rules'

const ROWS = 'table.board-table tbody tr'

const LIST = {
  type: 'nhis-notice-price',
  path: '/nhis/policy/retrieveAssistingDevicesProductList.do',
  makers: '#jeJoSa',
  searchButton: 'button.btn.navy.lg[onclick*="fn_retrieveAssistingDevicesProductList"]',
}
const products = {
  searchFn: 'fn_retrieveAssistingDevicesProductList',
  rows: ROWS,
  fields: {
    itemName: '보조기기품목명',
    itemCode: '품목관리번호',
    country: '제조국가',
    modelName: /모델명/,
    noticePrice: '고시가격',
  },
  // A row needs a name, a code or a model to count as a product; a price or country alone is not
  // enough.
  keepIf: (row) => hasAnyValue(row, ['itemName', 'itemCode', 'modelName']),
} satisfies PagedTable<'itemName' | 'itemCode' | 'country' | 'modelName' | 'noticePrice'>

const MATCH = { type: 'nhis-notice-price-match', path: '/nhis/policy/retrieveJeonDongProductList.do' }
const prices = {
  searchFn: 'fn_retrieveJeonDongProductList',
  rows: ROWS,
  fields: {
    itemName: '보조기기품목명',
    itemCode: '품목관리번호',
    modelName: /모델명/,
    noticePrice: '고시가격',
  },
  // Stricter than for the products: a price can be matched only if the row has both a code and a
  // price.
  keepIf: (row) => Boolean(row.itemCode && row.noticePrice),
} satisfies PagedTable<'itemName' | 'itemCode' | 'modelName' | 'noticePrice'>

type Row = Record<string, string>

/** Reads the products of all manufacturers. `incomplete` counts manufacturers with missing products. */
async function readProducts({ page, log, progress }: Lookup) {
  const { type } = LIST
  await openPublicPage(page, publicSiteAddress(LIST.path), LIST.makers)
  // Options with a blank value do not name a manufacturer and are left out.
  const makers = await page
    .locator(`${LIST.makers} option`)
    .evaluateAll((options) =>
      (options as HTMLOptionElement[])
        .filter(({ value }) => value.trim())
        .map(({ value, text }) => ({ value, name: text.trim() })),
    )
  // Not caught in this module, so without manufacturers the whole lookup fails and the prices are
  // not read either.
  if (!makers.length) throw new Error('제조사/수입업소명 목록을 가져올 수 없습니다.')
  log('info', `제조사 ${makers.length}개 확인, 순차 조회 시작`)

  const found: Row[] = []
  // Counts manufacturers, not products. One with a few missing rows counts the same as one that
  // failed entirely.
  let incomplete = 0
  let reason = '잠시 후 다시 시도해 주세요.'
  for (const [index, { value, name }] of makers.entries()) {
    progress({
      type,
      status: 'progress',
      message: `제조사 ${index + 1}/${makers.length} — ${name} (누적 ${found.length}개)`,
      current: index + 1,
      total: makers.length,
      currentCount: found.length,
    })
    try {
      await selectOptionByValue(page, LIST.makers, value)
      await submitSearch(page, LIST.searchButton, ROWS)
      const { totalCount } = await readTotalInfo(page)
      // A manufacturer without products is a valid answer and does not count as incomplete.
      if (!totalCount) continue
      const { records, missing } = await collectAllPages(page, products, log, (state) => {
        const currentCount = found.length + state.count
        progress({
          type,
          status: 'progress',
          message: `${name}: ${state.processed}/${state.totalPages} 페이지 (${currentCount}개 누적)`,
          currentCount,
        })
      })
      // The columns read from the table do not include the manufacturer, so its name is added from
      // the option that was searched.
      found.push(...records.map((record) => ({ ...record, company: name })))
      // The rows that were read are kept even if others are missing.
      if (missing) {
        incomplete++
        log('warn', `${name}: 공단 표기 ${totalCount}건 중 ${missing}건이 빠졌습니다`)
      }
    } catch (error) {
      // Comes first, because with a closed page each remaining manufacturer would fail in the same
      // way.
      throwIfClosed(page, error)
      incomplete++
      // The text of such an error is fit for the user, and the last one replaces the general
      // advice. The list is opened afresh so that the next manufacturer starts from a usable page;
      // if that fails too, the error leaves the loop and ends the lookup.
      if (error instanceof UserFacingError) {
        reason = error.message
        await openPublicPage(page, publicSiteAddress(LIST.path), LIST.makers)
      }
      log('warn', `조회 실패 — 건너뜁니다: ${name} (${messageOf(error)})`)
    }
  }
  // An empty result is an error only if something failed. If all manufacturers simply have no
  // products, the lookup completes with 0.
  if (!found.length && incomplete)
    throw new UserFacingError(`제조사 ${incomplete}곳의 품목을 읽지 못했습니다. ${reason}`)
  // With 30 manufacturers of which 2 are incomplete, the message speaks of 28.
  const message = `총 ${found.length}개 품목 조회 완료 (${makers.length - incomplete}개 제조사)`
  progress({ type, status: 'complete', message, totalCount: found.length })
  log('info', message)
  return { found, incomplete }
}

/** Reads the notice prices of powered devices. */
async function readPrices({ page, log, progress }: Lookup) {
  await openPublicPage(page, publicSiteAddress(MATCH.path), ROWS)
  const { records, totalCount, missing, failedPages } = await collectAllPages(
    page,
    prices,
    log,
    ({ processed, totalPages, count }) =>
      progress({
        type: MATCH.type,
        status: 'progress',
        message: `고시가격 ${processed}/${totalPages} 페이지 (${count}개 추출)`,
        current: processed,
        total: totalPages,
        currentCount: count,
      }),
  )
  const dropped = missing ? `, 가격 없는 행 ${missing}건 제외` : ''
  const failed = failedPages.length ? ` — 실패한 페이지 ${failedPages.join(', ')}` : ''
  log('info', `고시가격 ${records.length}개 추출 (공단 표기 ${totalCount}건${dropped})${failed}`)
  return { found: records, failedPages }
}

interface Stored {
  /** The server's response, or null if nothing was stored. */
  result: Record<string, unknown> | null
  /**
   * Null together with a null `result` means there was nothing to store, which is not a failure.
   */
  error: string | null
}

/**
 * Shared by several results, so copy it before changing a field, as `savePrices` does.
 */
const NOTHING: Stored = { result: null, error: null }
/**
 * Tasks use either spelling. An empty `companykey` still wins over the other one, because ??
 * passes over only null and undefined.
 */
const companyOf = (task: CrawlTask) => task.companykey ?? task.companyKey

/** Stores rows on the central server with the user's token. */
async function postNhisList(
  task: CrawlTask,
  path: string,
  rows: Row[],
  label: string,
  { log, signal }: Lookup,
): Promise<Stored> {
  if (!rows.length) return NOTHING
  // A stop is thrown and never turned into a storage error, both here and in the catch block
  // below.
  signal.throwIfAborted()
  try {
    const response = await fetch(task.apiUrl + path, {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: `Bearer ${task.token ?? ''}` },
      body: JSON.stringify({ products: rows, companykey: companyOf(task) }),
      signal: AbortSignal.any([signal, AbortSignal.timeout(120_000)]),
    })
    // A reply that is not JSON becomes null and is then reported with the general text for this
    // label.
    const reply = (await response.json().catch(() => null)) as Record<string, unknown> | null
    // A good HTTP status is not enough. The reply must also have a `success` that converts to a
    // nonzero number: 1, "1" and true pass, while 0 and a missing value fail.
    if (response.ok && Number(reply?.success)) return { result: reply, error: null }
    return { result: null, error: String(reply?.message || `${label} 실패`) }
  } catch (error) {
    // Tells the two signals apart: if the user stopped, this throws; if the 120 seconds ran out,
    // the code goes on and returns an error.
    signal.throwIfAborted()
    log('error', `${label} 서버 저장 오류: ${messageOf(error)}`)
    return {
      result: null,
      error: errorForUser(error, `${label}에 실패했습니다. 잠시 후 다시 시도해 주세요.`),
    }
  }
}

/**
 * Drops empty parts, which lets callers pass `count && text`. joined(null, 0) gives null, and two
 * messages are joined by " / ".
 */
const joined = (...errors: (string | null | false | 0)[]) => errors.filter(Boolean).join(' / ') || null

/** Reads and stores products and prices. Succeeds even if storing fails: the result names what is missing. */
export async function savePrices(task: CrawlTask, lookup: Lookup): Promise<CrawlResult> {
  const { page, log } = lookup
  // Registers the token before anything is logged, so that log texts can leave it out.
  keepSecret(task.token)
  const report = (label: string, { result, error }: Stored) =>
    log('info', `${label} — ${result?.message ?? error ?? '대상 없음'}`)

  // Without an address or company the lists are still read, but nothing is sent and `saveError`
  // gives the reason.
  const canStore = Boolean(task.apiUrl && companyOf(task))
  const { found, incomplete } = await readProducts(lookup)
  const saved = canStore
    ? await postNhisList(task, '/saveNhisProductList', found, '품목 저장', lookup)
    : { ...NOTHING, error: 'apiUrl 또는 companykey 가 없어 저장을 건너뛰었습니다.' }
  report('품목 저장', saved)

  let matched = NOTHING
  let unread = 0
  // The products may already be stored by now, so a failure with the prices is put into the result
  // and does not fail the task.
  try {
    const { found, failedPages } = await readPrices(lookup)
    unread = failedPages.length
    if (canStore) matched = await postNhisList(task, '/matchNhisNoticePrice', found, '고시가격 매칭', lookup)
  } catch (error) {
    throwIfClosed(page, error)
    lookup.signal.throwIfAborted()
    log('error', `처리 실패: ${messageOf(error)}`)
    const fallback = '공단 고시금액 매칭 중 오류가 발생했습니다. 잠시 후 다시 시도해 주세요.'
    matched = { result: null, error: errorForUser(error, fallback) }
  }
  report('고시가격 매칭', matched)

  // The rows themselves are not returned; `products` stays empty and callers get the server's
  // replies.
  return {
    success: true,
    products: [],
    saveResult: saved.result,
    saveError: joined(saved.error, incomplete && `제조사 ${incomplete}곳의 품목을 모두 읽지 못했습니다.`),
    matchResult: matched.result,
    matchError: joined(matched.error, unread && `고시가격 ${unread}개 페이지를 읽지 못했습니다.`),
  }
}
