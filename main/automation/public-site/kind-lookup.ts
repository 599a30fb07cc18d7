/*
 * Searches a list on the public site once for each selected item kind and gathers the rows of all
 * result pages. A `KindList` supplies the selectors, codes and an optional filter, so different
 * lists can share this loop. What goes wrong is kept in two places: rows missing from a search
 * that worked become shortfalls in a successful result, while a search that the site refused makes
 * the whole lookup throw after the loop.
 */
import type { CrawlResult, LookupShortfall } from '@bridge'
import { publicSiteAddress } from '../automation-settings'
import { UserFacingError } from '../common/classify-message'
import { messageOf } from '../common/redact'
import type { Lookup } from './lookup'
import {
  collectAllPages,
  openPublicPage,
  selectOptionByValue,
  submitSearch,
  throwIfClosed,
  type PagedTable,
} from './paged-table'

/** A list of the public site that is searched one item kind at a time. */
export interface KindList<Key extends string> extends PagedTable<Key> {
  /**
   * Goes into the progress events. It is the list's own type, not that of the task.
   */
  type: string
  /** Name of the list on screen. */
  title: string
  path: string
  /**
   * Selector of the element that offers the kinds. It is also passed to `openPublicPage` along
   * with the address.
   */
  kindList: string
  /** Item kinds with their values in `kindList`. */
  codes: Record<string, string>
  searchButton: string
  /** Sets further filters before each search. */
  narrow?(lookup: Lookup): Promise<void>
}

/** Reads all rows of the selected item kinds. The result lists for each kind what could not be read. */
export async function lookUpKinds<Key extends string>(
  lookup: Lookup,
  list: KindList<Key>,
  selectedItems: unknown,
): Promise<CrawlResult> {
  const { page, log, progress } = lookup
  const { type } = list
  // Anything but an array counts as no selection. The page is then opened, and the lookup succeeds
  // with no products.
  const kinds: string[] = Array.isArray(selectedItems) ? selectedItems.map(String) : []
  await openPublicPage(page, publicSiteAddress(list.path), list.kindList)
  log('info', `${list.title} 페이지 이동 완료`)
  if (!kinds.length) return { success: true, message: `${list.title} 페이지로 이동했습니다.`, products: [] }

  const products: Record<string, string>[] = []
  const shortfalls: LookupShortfall[] = []
  const failed: { kind: string; reason: string }[] = []
  for (const [index, kind] of kinds.entries()) {
    // Checks own keys only, so a kind named like an inherited object member is not taken for a
    // known one.
    if (!Object.hasOwn(list.codes, kind)) {
      log('warn', `품목코드를 몰라 건너뜁니다: ${kind}`)
      continue
    }
    progress({
      type,
      status: 'progress',
      message: `${kind} 조회 중... (${index + 1}/${kinds.length})`,
      current: index + 1,
      total: kinds.length,
    })
    try {
      // The kind and the filter are set again for each search, as the page may have been reopened
      // after a failure.
      await selectOptionByValue(page, list.kindList, list.codes[kind])
      await list.narrow?.(lookup)
      await submitSearch(page, list.searchButton, list.rows)
    } catch (error) {
      // Once the page is closed, the remaining kinds can't be searched either, so the lookup ends
      // here.
      throwIfClosed(page, error)
      if (error instanceof UserFacingError) {
        failed.push({ kind, reason: error.message })
        // Opens the form afresh so that the next kind doesn't start on an error page. If this
        // fails too, the lookup ends.
        await openPublicPage(page, publicSiteAddress(list.path), list.kindList)
      }
      log('warn', `검색 실패 — 건너뜁니다: ${kind} (${messageOf(error)})`)
      continue
    }
    // Stands outside the `try`: an error thrown here ends the lookup and does not just skip the
    // kind.
    const found = await collectAllPages(page, list, log, ({ processed, totalPages, count }) =>
      progress({
        type,
        status: 'progress',
        message: `${kind}: ${processed}/${totalPages} 페이지 처리 중 (${count}개 추출)`,
        currentCount: count,
      }),
    )
    const { records, totalCount, missing, failedPages } = found
    products.push(...records.map((record) => ({ ...record, categoryName: kind })))
    // With 230 rows stated by the site and 216 read, the entry has `expected` 230 and `got` 216.
    if (missing) {
      shortfalls.push({ itemName: kind, expected: totalCount, got: records.length, failedPages })
      // This text hides the outer `failed` list within the block.
      const failed = failedPages.length ? ` (실패한 페이지 ${failedPages.join(', ')})` : ''
      log(
        'warn',
        `${kind}: ${records.length}개 추출 — 공단 표기 ${totalCount}건 중 ${missing}건이 빠졌습니다${failed}`,
      )
    } else if (records.length) log('info', `${kind}: ${records.length}개 추출 (공단 표기 ${totalCount}건)`)
    else log('info', `${kind}: 조회 결과가 없습니다.`)
  }

  // The number of missing rows is unknown, so an incomplete result would look complete.
  if (failed.length)
    throw new UserFacingError(`${failed.map(({ kind }) => kind).join(', ')}: ${failed[0].reason}`)
  const totalCount = products.length
  // Sent only when no search was refused, so the page never sees 'complete' before a failure.
  progress({ type, status: 'complete', message: `총 ${totalCount}개 제품 조회 완료`, totalCount })
  // `missingTotal` adds up the gaps: 230 against 216 and 4 against 0 give 14 + 4 = 18.
  return {
    success: true,
    message: `${kinds.length}개 품목에서 총 ${totalCount}개 제품을 조회했습니다.`,
    products,
    shortfalls,
    missingTotal: shortfalls.reduce((sum, { expected, got }) => sum + expected - got, 0),
  }
}
