/*
 * Runs the public-site lookups in a real browser against a local imitation of the site. The tests
 * share this one site, set its faults (`brokenPages`, `lostRows`, `delay`) before a lookup, and
 * check the result and the progress events that `start` collects. They cover incomplete lists, the
 * maker filter, stopping, storing prices through an API, and errors of the site. Their order
 * matters, because the last one shuts the site down.
 */
import type { CrawlProgress, CrawlTask } from '@bridge'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { modelRegister, noticePriceSave } from '../assistance/lookup'
import { hideAutomationWindows } from '../common/browser'
import { diabetesRegister } from '../diabetes/lookup'
import { closeAutomationBrowsers, type Flow } from '../flows'
import { startPublicSite, type PublicSite } from '../demo/public-site'

const folder = mkdtempSync(join(tmpdir(), 'public-site-'))
let site: PublicSite

// The settings file must exist before a flow runs, since it directs the lookups to the local site
// instead of the real one.
beforeAll(async () => {
  site = await startPublicSite()
  process.env.CORVANTA_USER_DATA = folder
  process.env.CORVANTA_SETTINGS = join(folder, 'settings.json')
  writeFileSync(process.env.CORVANTA_SETTINGS, JSON.stringify({ publicSite: site.address }))
  hideAutomationWindows()
})
// The last test has already closed the site, so its `close` must tolerate a second call.
afterAll(async () => {
  await closeAutomationBrowsers()
  await site.close()
  rmSync(folder, { recursive: true, force: true })
})
// Clears the faults that the previous test set on the shared site.
beforeEach(() => Object.assign(site, { brokenPages: [], lostRows: 0, delay: 0 }))

/**
 * Returns the promise without awaiting it, so that a test can watch the events or stop the run
 * midway. `beforeSend` is there only to satisfy the type.
 */
function start(flow: Flow, task: Partial<CrawlTask>) {
  const events: CrawlProgress[] = []
  const stop = new AbortController()
  const result = flow.run(
    { type: 'test', ...task },
    { signal: stop.signal, progress: (event) => events.push(event), beforeSend: async () => {} },
  )
  return { result, events, stop }
}

test('consumables: all groups of pages are read; broken pages and missing rows are reported', async () => {
  // The first kind has 230 rows on 23 pages. Broken page 10 costs ten rows and `lostRows` another
  // four, which leaves 216. The last kind has only four rows, so it loses them all.
  Object.assign(site, { brokenPages: [10], lostRows: 4 })
  const selectedItems = ['혈당측정검사지', '모르는 품목', '연속혈당측정용 전극(센서)']
  // The site doesn't list this maker, so the search must fall back to all makers. The unknown kind
  // in the middle must not stop the kinds after it.
  const { result, events } = start(diabetesRegister, { selectedItems, selectedMaker: '없는 회사' })
  const { products = [], ...answer } = await result

  expect(answer).toEqual({
    success: true,
    type: 'test',
    message: '3개 품목에서 총 216개 제품을 조회했습니다.',
    shortfalls: [
      { itemName: '혈당측정검사지', expected: 230, got: 216, failedPages: [10] },
      { itemName: '연속혈당측정용 전극(센서)', expected: 4, got: 0, failedPages: [1] },
    ],
    missingTotal: 18,
  })
  // `categoryName` is not a column of the site. The lookup adds it from the selected kind.
  expect(products[0]).toEqual({
    productName: '소모품 1',
    productCode: 'S0100001',
    modelName: 'GL-1',
    makerName: '동아메디칼',
    categoryName: '혈당측정검사지',
  })
  // 216 distinct codes show that no page was read twice in place of another.
  expect(new Set(products.map(({ productCode }) => productCode)).size).toBe(216)
  const messages = events.map(({ message }) => message)
  // The page count reaches 23 of 23 although page 10 failed, because reading goes on past a broken
  // page.
  expect(messages).toContain('혈당측정검사지: 23/23 페이지 처리 중 (216개 추출)')
  expect(messages.at(-1)).toBe('총 216개 제품 조회 완료')
}, 120_000)

test('a selected maker limits the result to its products', async () => {
  const { products = [] } = await start(diabetesRegister, {
    selectedItems: ['채혈침'],
    selectedMaker: '동아메디칼',
  }).result
  expect(products.map(({ makerName }) => makerName)).toEqual(['동아메디칼', '동아메디칼', '동아메디칼'])
})

test('a stop ends the lookup at once; the next one runs', async () => {
  // Slows the site down so that the lookup is still busy when the stop arrives.
  site.delay = 300
  const { result, events, stop } = start(modelRegister, { selectedItems: ['보청기', '욕창예방방석'] })
  // The first event proves that the lookup has begun. A stop before that would test only the early
  // exit.
  await expect.poll(() => events.length, { timeout: 10_000 }).toBeGreaterThan(0)
  const stopped = performance.now()
  stop.abort()
  expect(await result).toEqual({
    type: 'test',
    success: false,
    cancelled: true,
    products: [],
    error: '사용자가 조회를 취소했습니다.',
  })
  expect(performance.now() - stopped).toBeLessThan(3000)

  // Uses the same flow again to show that a stopped run leaves nothing behind that blocks the
  // next. The products are matched by their length and first row.
  expect(await start(modelRegister, { selectedItems: ['보청기'] }).result).toMatchObject({
    success: true,
    products: { length: 14, 0: { itemCode: '3101-001', noticePrice: '10,000', categoryName: '보청기' } },
    missingTotal: 0,
  })
})

test('notice prices are stored with the token of the user; missing ones are reported', async () => {
  // Holds the last request to each path, with the authorization header stored as `token`.
  const posts: Record<string, { token?: string; companykey: string; products: Record<string, string>[] }> = {}
  const server = createServer(async (request, response) => {
    let body = ''
    for await (const chunk of request) body += chunk
    posts[request.url!] = { token: request.headers.authorization, ...JSON.parse(body) }
    // Accepts the save but refuses the matching, so that one run shows both outcomes side by side.
    const refused = request.url === '/api/matchNhisNoticePrice'
    response.end(
      JSON.stringify({ success: !refused, message: refused ? '권한이 없습니다.' : '저장했습니다.' }),
    )
  })
  // Port 0 lets the system pick a free port, which is read back for `apiUrl`.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const apiUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/api`

  // The fault shows up in both halves of the result: the save reports one maker not fully read,
  // and the matching reports one unread page after the API's refusal.
  site.brokenPages = [2]
  const result = await start(noticePriceSave, { apiUrl, companykey: '7', token: 'user-token' }).result
  server.close()

  expect(result).toMatchObject({
    success: true,
    saveResult: { message: '저장했습니다.' },
    saveError: '제조사 1곳의 품목을 모두 읽지 못했습니다.',
    matchResult: null,
    matchError: '권한이 없습니다. / 고시가격 1개 페이지를 읽지 못했습니다.',
  })
  const { '/api/saveNhisProductList': saved, '/api/matchNhisNoticePrice': matched } = posts
  // The rows that could be read are still stored, with the user's token in the header.
  expect([saved.token, saved.companykey, saved.products.length]).toEqual(['Bearer user-token', '7', 18])
  expect(saved.products[0]).toMatchObject({
    company: '동아메디칼',
    country: '대한민국',
    itemCode: '1704-001',
  })
  expect(matched.token).toBe('Bearer user-token')
  expect(matched.products.every(({ itemCode, noticePrice }) => itemCode && noticePrice)).toBe(true)
})

test('an error of the site is a failure, not an empty result', async () => {
  // If the first page fails, the search itself fails and the lookup throws. Page 10 in the first
  // test cost only some rows.
  site.brokenPages = [1]
  const { result, events } = start(diabetesRegister, { selectedItems: ['채혈침'] })
  expect(await result).toMatchObject({
    success: false,
    error: '채혈침: 공단 홈페이지가 오류로 답했습니다 (500). 잠시 후 다시 시도해 주세요.',
  })
  expect(events.some(({ status }) => status === 'complete')).toBe(false)
  expect(await start(noticePriceSave, {}).result).toMatchObject({
    success: false,
    error: expect.stringContaining('오류로 답했습니다'),
  })
})

test('an unreachable site gives an error text for the user', async () => {
  // Must stay the last test, because the others need the site.
  await site.close()
  // Even with nothing selected the page is opened, so the missing connection is noticed.
  expect(await start(modelRegister, { selectedItems: [] }).result).toMatchObject({
    success: false,
    error: '사이트에 연결하지 못했습니다. 네트워크 상태를 확인한 뒤 다시 시도해 주세요.',
  })
})
