/*
 * Checks the plain rules behind a header as tables of cases: which menu entries and pages a user
 * has, how the age of a message reads, and what notice follows an event. The functions get the
 * user, the time or the day as arguments, so the cases need no component, server or clock.
 */
import type { AutoCrawlStatus } from '@bridge/index'
import { expect, test } from 'vitest'
import { crawlNotice, lastCrawls } from './auto-crawl'
import { hasPage, visibleEntries } from './main-menu'
import { messageAge } from './message-age'

const forManufacturers = ['주문 관리', '재고 관리', '대여 관리', '의료기 관리', '공지사항']
const forAll = ['고객 응대', '청구 관리', '주문 관리', '재고 관리', '대여 관리', '결제 관리']

// Labels are compared in display order. The company key comes as a number or as a string, and '43'
// must count like 43.
test.each([
  ['an ordinary company', { role: 'user', company_key: 44 }, [...forAll, '의료기 관리', '공지사항']],
  [
    'a company with virtual accounts',
    { role: 'admin', company_key: '43' },
    [...forAll, '가상계좌', '의료기 관리', '공지사항'],
  ],
  ['a manufacturer', { role: 'manufacturer', company_key: 32 }, forManufacturers],
])('the menu of %s', (_, user, labels) =>
  expect(visibleEntries(user).map(({ label }) => label)).toEqual(labels),
)

// A path that the menu does not know is open to everyone, as the last case shows.
test.each([
  ['/account', { company_key: 43 }, true],
  ['/account', { company_key: 2 }, false],
  ['/claim/diabetes', { company_features: ['diabetes'] }, true],
  ['/claim/diabetes', {}, false],
  ['/claim/list', {}, true],
  ['/claim/list', { role: 'manufacturer' }, false],
  ['/manage/partner', { company_key: 2 }, false],
  ['/manage/client', { role: 'manufacturer' }, true],
  ['/elsewhere', {}, true],
])('%s for %o: %s', (path, user, has) => expect(hasPage(path, user)).toBe(has))

/**
 * Month 4 is May. Noon leaves room on both sides, so seven days earlier is 3 May in whatever time
 * zone the test runs.
 */
const now = new Date(2026, 4, 10, 12)
// The cases lie at the limits: 60 minutes turn into an hour, 6.9 days are rounded down to 6, and
// from 7 days on the date is shown.
test.each([
  [59_000, '방금 전'],
  [59 * 60_000, '59분 전'],
  [60 * 60_000, '1시간 전'],
  [6.9 * 86_400_000, '6일 전'],
  [7 * 86_400_000, '2026. 5. 3.'],
])('a message that is %i ms old: %s', (age, text) =>
  expect(messageAge(new Date(now.getTime() - age), now)).toBe(text),
)

// The columns are the event, then the status, text and lifetime of the notice. The last event is
// unknown, so the status 'started' of the current notice remains.
test.each<[Partial<AutoCrawlStatus>, string, string, number?]>([
  [{ status: 'check-claim-start' }, 'check-claim-start', '산소발생기 청구내역 조회 중...'],
  [{ status: 'claim-list-done', success: true }, 'claim-list-done', '청구위임내역 조회 완료'],
  [{ status: 'assistance-claim-done', success: false }, 'assistance-claim-done', '보장구 청구내역 조회 실패'],
  [{ status: 'completed' }, 'completed', '자동 크롤링 완료!', 60_000],
  [{ status: 'error', error: 'x' }, 'error', '크롤링 오류 발생', 5000],
  [{ status: 'something new' as never, message: '정리 중' }, 'started', '정리 중'],
])('the notice after %o', (event, status, text, clearAfter) => {
  const current = { status: 'started', text: '' }
  expect(crawlNotice(event as AutoCrawlStatus, current)).toEqual({
    status,
    text,
    ...(clearAfter && { clearAfter }),
  })
})

const today = '2026-05-10'
/**
 * The newest row comes first and one has no time, so the result must not depend on the order or on
 * complete rows.
 */
const months = [{ crawled_at: '2026-05-10 08:00:00' }, { crawled_at: '2026-04-02 08:00:00' }, {}]
test.each([
  ['all from today', { oxygen: '2026-05-10 01:00', delegation: '2026-05-10T01:00', months }, true],
  [
    'amounts of yesterday',
    { oxygen: today, delegation: today, months: [{ crawled_at: '2026-05-09' }] },
    false,
  ],
  ['delegations never fetched', { oxygen: today, delegation: null, months }, false],
  ['no amounts', { oxygen: today, delegation: today, months: [] }, false],
  ['a server that does not answer', {}, false],
])('all fetched today: %s', (_, last, complete) => expect(lastCrawls(today, last).complete).toBe(complete))
