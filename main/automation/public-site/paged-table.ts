import type { Page, Response } from 'playwright-core'
import { waitForOptional } from '../common/activity'
import { UserFacingError } from '../common/classify-message'
import type { FlowLog } from '../common/flow-log'
import { messageOf } from '../common/redact'
import { exactNumber, pairsToRecord, parseTotalInfo, toInt, type FieldTable } from './table-rules'

export const TIMEOUT = { ELEMENT: 20_000, PAGE: 30_000, PEEK: 2000 }

const PAGER = {
  LINKS: '.b-paging01.type01 .page a',
  CURRENT: '.b-paging01.type01 .page strong',
  NEXT: '.b-paging01.type01 .in a.next',
  TOTAL_INFO: '.section .font.title.lg.bold',
}

/** `searchFn` is the site's function that turns the pages. */
export interface PagedTable<Key extends string> {
  rows: string
  fields: FieldTable<Key>
  keepIf(record: Record<Key, string>): boolean
  searchFn: string
}

interface Collection<Key extends string> {
  records: Record<Key, string>[]
  /** Number of rows according to the site, 0 if it shows none. */
  totalCount: number
  /** Pages without rows, or unreadable ones. */
  failedPages: number[]
  /** Number of rows that the site counts but that could not be read. */
  missing: number
}

/** A closed window ends the whole lookup. Other failures concern only one part of it. */
export function throwIfClosed(page: Page, error: unknown) {
  if (page.isClosed()) throw error
}

const contentLoaded = (page: Page) =>
  page.waitForLoadState('domcontentloaded', { timeout: TIMEOUT.PAGE }).catch(() => {})

const siteFailed = (status: number) =>
  new UserFacingError(`공단 홈페이지가 오류로 답했습니다 (${status}). 잠시 후 다시 시도해 주세요.`)

export async function openPublicPage(page: Page, address: string, element: string) {
  const response = await page.goto(address, { waitUntil: 'domcontentloaded', timeout: TIMEOUT.PAGE })
  if (response && response.status() >= 400) throw siteFailed(response.status())
  await page.locator(element).first().waitFor({ state: 'attached', timeout: TIMEOUT.ELEMENT })
}

/** Waits until a list offers the value, then selects it. */
export async function selectOptionByValue(page: Page, selector: string, value: string) {
  const list = page.locator(selector).first()
  const offered = () =>
    list.evaluate((element, wanted) => {
      return [...(element as HTMLSelectElement).options].some((option) => option.value === wanted)
    }, value)
  if (!(await waitForOptional(page, offered, { limit: TIMEOUT.ELEMENT, quiet: 1000 })))
    throw new Error(`목록에 없는 값입니다: ${value}`)
  await list.selectOption({ value })
}

/** Presses the search button and waits until the old result is gone. Throws if the site responds with an error. */
export async function submitSearch(page: Page, button: string, rows: string) {
  const result = page.locator(rows).first()
  const old = (await result.count()) ? await result.elementHandle() : null
  // After a navigation the old row can't be checked any more, so it is gone.
  const isNew = () =>
    old
      ? old.evaluate((row) => !row.isConnected).catch(() => true)
      : result.count().then((count) => count > 0)
  let failure = 0
  const watch = (response: Response) => {
    const isAnswer = ['document', 'xhr', 'fetch'].includes(response.request().resourceType())
    if (isAnswer && response.status() >= 500) failure = response.status()
  }
  page.on('response', watch)
  try {
    await page.locator(button).first().click({ timeout: TIMEOUT.ELEMENT })
    await waitForOptional(page, isNew, { limit: TIMEOUT.ELEMENT, quiet: 1000 })
    await contentLoaded(page)
  } finally {
    page.off('response', watch)
  }
  if (failure) throw siteFailed(failure)
}

/** Whether the search has a result row. */
const waitForRows = async (page: Page, rows: string): Promise<boolean> =>
  Boolean(
    await waitForOptional(page, async () => (await page.locator(rows).count()) > 0, {
      limit: TIMEOUT.ELEMENT,
      quiet: 1000,
    }),
  )

export async function readTotalInfo(page: Page) {
  const heading = page.locator(PAGER.TOTAL_INFO).first()
  const found = await waitForOptional(page, async () => (await heading.count()) > 0, { limit: TIMEOUT.PEEK })
  if (!found) return { totalCount: 0, totalPages: 0, currentPage: 1 }
  const [text, count] = await heading.evaluate((element) => [
    element.textContent ?? '',
    element.querySelector('em')?.textContent ?? null,
  ])
  return parseTotalInfo(text ?? '', count)
}

/** Number of the current page; 0 without a pager. */
async function readCurrentPage(page: Page) {
  const [text] = await page.locator(PAGER.CURRENT).allTextContents()
  return toInt(text)
}

/** The pager shows one group of page numbers at a time. */
async function readVisiblePageNumbers(page: Page) {
  const texts = await page.locator(`${PAGER.LINKS}, ${PAGER.CURRENT}`).allTextContents()
  const numbers = new Set(texts.map((text) => toInt(text)).filter((number) => number > 0))
  return numbers.size ? [...numbers].sort((a, b) => a - b) : [1]
}

async function gotoPage(page: Page, number: number) {
  if (((await readCurrentPage(page)) || 1) === number) return
  const link = page.locator(PAGER.LINKS).filter({ hasText: exactNumber(number) })
  if (!(await link.count())) throw new Error('페이지 번호가 없습니다')
  await link.first().click({ timeout: TIMEOUT.ELEMENT })
  const arrived = async () => (await readCurrentPage(page)) === number
  if (!(await waitForOptional(page, arrived, { limit: TIMEOUT.ELEMENT, quiet: 1000 })))
    throw new Error('페이지가 열리지 않았습니다')
  await contentLoaded(page)
}

/** An error page has no pager. Goes back to the last page that has one, so that the next pages can be opened. */
async function returnToPager(page: Page) {
  const lost = async () => !(await readCurrentPage(page))
  const options = { waitUntil: 'domcontentloaded', timeout: TIMEOUT.PAGE } as const
  if (await lost()) await page.goBack(options).catch(() => {})
  if (await lost()) await page.reload(options).catch(() => {})
}

async function gotoNextPageGroup(page: Page, searchFn: string, log: FlowLog): Promise<boolean> {
  const next = page.locator(PAGER.NEXT).first()
  if (!(await next.count()) || !(await next.getAttribute('onclick'))?.includes(searchFn)) return false
  const before = await readCurrentPage(page)
  await next.click({ timeout: TIMEOUT.ELEMENT }).catch(() => {})
  const turned = async () => ![0, before].includes(await readCurrentPage(page))
  if (await waitForOptional(page, turned, { limit: TIMEOUT.ELEMENT, quiet: 1000 })) {
    await contentLoaded(page)
    return true
  }
  log('info', `다음 페이지 그룹으로 넘어가지 못해 ${before}페이지에서 멈춥니다.`)
  return false
}

async function readRows<Key extends string>(page: Page, rows: string, fields: FieldTable<Key>) {
  const read = () =>
    page.locator(rows).evaluateAll((all) =>
      all.map((row) =>
        [...row.querySelectorAll('th, td')].map((cell) => ({
          isHeader: cell.tagName === 'TH',
          text: cell.textContent?.trim() ?? '',
        })),
      ),
    )
  const cells = await read().catch(async () => {
    await contentLoaded(page)
    await waitForRows(page, rows)
    return read()
  })
  return cells.map((row) => pairsToRecord(row, fields))
}

/** Reads every page of a search result. Continues after failed pages and lists them in the result. */
export async function collectAllPages<Key extends string>(
  page: Page,
  { rows, fields, keepIf, searchFn }: PagedTable<Key>,
  log: FlowLog,
  onPage: (state: { processed: number; totalPages: number; count: number }) => void,
): Promise<Collection<Key>> {
  const hasRows = await waitForRows(page, rows)
  const { totalCount, totalPages: announced } = await readTotalInfo(page)
  if (!hasRows) return { records: [], totalCount, failedPages: totalCount ? [1] : [], missing: totalCount }
  const totalPages = Math.max(1, announced)
  const records: Record<Key, string>[] = []
  const failedPages: number[] = []
  let processed = 0

  const readPage = async (number: number) => {
    try {
      await gotoPage(page, number)
      const kept = (await readRows(page, rows, fields)).filter(keepIf)
      records.push(...kept)
      if (kept.length) return
      log('info', `${number}페이지에서 읽은 행이 없습니다.`)
    } catch (error) {
      throwIfClosed(page, error)
      log('info', `${number}페이지를 읽지 못했습니다: ${messageOf(error)}`)
      await returnToPager(page)
    }
    failedPages.push(number)
  }

  do {
    for (const number of await readVisiblePageNumbers(page)) {
      if (number > totalPages) break
      await readPage(number)
      onPage({ processed: ++processed, totalPages, count: records.length })
    }
  } while (processed < totalPages && (await gotoNextPageGroup(page, searchFn, log)))

  return { records, totalCount, failedPages, missing: Math.max(0, totalCount - records.length) }
}
