// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { createMemoryHistory, createRouter, type Router } from 'vue-router'
import {
  $globalState,
  ask,
  dialogRequests,
  enterCompany,
  globalMessageSystem,
  registerUnsaved,
  session,
  settleDialog,
  startSession,
} from '@/core'
import { setRouter } from '@/core/page/navigation'
import HeaderComponent from './HeaderComponent.vue'

// Takes each header down after its test, so that its timers and listeners do not act in the next
// one.
enableAutoUnmount(afterEach)

/**
 * A reply has two layers: the outer fields describe the transport, and the inner data is the
 * server's own answer with its own success flag.
 */
const ok = (data: object) => ({
  success: true,
  status: 200,
  data: { success: true, statusCode: 200, ...data },
})
const kim = { id: 'kim', name: '김하나', role: 'admin', company: '하나의료기', company_key: 7 }

/** Responses by the last part of the path; other requests succeed. */
let answers: Record<string, any>
const asked: { path: string; data: any }[] = []
const askedFor = (path: string) => asked.filter((request) => request.path === path)
const startAutoCrawling = vi.fn(async () => ({ success: true }))
let router: Router

beforeEach(async () => {
  for (const kind of ['log', 'warn', 'error'] as const) vi.spyOn(console, kind).mockImplementation(() => {})
  localStorage.clear()
  // Emptied in place, because the bridge below keeps adding to this same array.
  asked.length = 0
  // The list belongs to the core module and outlives a test, so questions left open would show up
  // in the next one.
  dialogRequests.splice(0)
  startAutoCrawling.mockClear()
  answers = { auth: ok({ isLoggedIn: true, userInfo: kim }) }
  window.DesktopBridge = {
    isDesktop: true,
    updateBranchId: () => {},
    // Base64 can be undone, so the tests can predict the protected text and check that the plain
    // one comes back.
    protectSecrets: async (plain: string[]) => plain.map((text) => btoa(text)),
    revealSecrets: async (kept: string[]) => kept.map((text) => atob(text)),
    isWindowMaximized: async () => false,
    onWindowMaximizeChanged: () => () => {},
    onAutoCrawlingResult: () => () => {},
    startAutoCrawling,
    apiRequest: async (_: string, url: string, data: unknown) => {
      const path = new URL(url).pathname.split('/').at(-1)!
      asked.push({ path, data })
      // An answer may be a promise, which lets a test hold a reply back for as long as it likes.
      return (await answers[path]) ?? ok({})
    },
  } as never
  const page = { render: () => null }
  const routes = ['/login', '/order', '/claim'].map((path) => ({ path, component: page }))
  router = createRouter({ history: createMemoryHistory(), routes })
  setRouter(router)
  session.number = 1
  await startSession('t', kim)
  // Set again after the session has started, so that the header begins with number 1. The
  // prescription test sets 2 for the state after a sign-in.
  session.number = 1
  await router.push('/order')
})
// Restores the clock even after a failed test; faked timers would otherwise carry over to the next
// one.
afterEach(() => void vi.useRealTimers())

/**
 * Returns once the requests made on mounting are answered, except for those that a test holds
 * back.
 */
async function showHeader(): Promise<VueWrapper> {
  const provide = { globalMessageSystem }
  const header = mount(HeaderComponent, { global: { plugins: [router], provide }, attachTo: document.body })
  await flushPromises()
  return header
}

describe('the session', () => {
  // Only an explicit no ends the session: status 401 or isLoggedIn: false. A null status means
  // that no reply came, which says nothing about the user.
  const refused = { success: false, status: 401, error: 'Unauthorized', data: {} }
  const slow = { success: false, status: null, error: 'timeout of 5000ms exceeded' }
  test.each([
    ['a refusal ends it', refused, '/login'],
    ['isLoggedIn: false ends it', ok({ isLoggedIn: false }), '/login'],
    ['a slow server does not', slow, '/order'],
    ['a faulty server does not', { success: false, status: 500, error: 'x', data: {} }, '/order'],
  ])('%s, without a message', async (_, auth, path) => {
    answers.auth = auth
    await showHeader()
    expect(router.currentRoute.value.path).toBe(path)
    expect(localStorage.getItem('token')).toBe(path === '/login' ? null : 't')
    expect(dialogRequests).toEqual([])
  })

  test('if a request was refused before the check, its message stays open', async () => {
    // Both requests are refused. The first opens the message, and the check that the header makes
    // afterwards must neither close it nor leave the page.
    answers = { auth: refused, getAllFeedbacks: refused }
    await ask('GET /getAllFeedbacks', {}).catch(() => {})
    await showHeader()
    expect(router.currentRoute.value.path).toBe('/order')
    expect(dialogRequests).toMatchObject([{ title: '로그인이 필요합니다' }])
  })

  test('is checked once at a time, and updates the user', async () => {
    let answer!: (reply: object) => void
    // Keeps the first check unanswered while the page changes twice, so a second request would
    // show in the count.
    answers.auth = new Promise((resolve) => (answer = resolve))
    const header = await showHeader()
    await router.push('/claim')
    await router.push('/order')
    expect(askedFor('auth')).toHaveLength(1)
    answer(ok({ isLoggedIn: true, userInfo: { ...kim, role: 'manufacturer' } }))
    await flushPromises()
    // Five is the number of entries a manufacturer sees, so the new role has reached the menu.
    expect(header.findAll('.MenuItem')).toHaveLength(5)
    await router.push('/claim')
    // With the first check answered, the next change of page may ask again.
    await vi.waitFor(() => expect(askedFor('auth')).toHaveLength(2))
  })
})

describe('the company switch', () => {
  const share = [{ num: 8, name: '새롬의료기' }]

  test('starts a new session in the other company, and again at home', async () => {
    // Replaced so that the document stays; the page after a reload is built by hand further down.
    const reload = vi.spyOn(location, 'reload').mockImplementation(() => {})
    answers.getSharedCompanies = ok({ data: share })
    answers.switchCompany = ok({ token: 't8', userInfo: { ...kim, company: '새롬의료기', company_key: 8 } })
    const header = await showHeader()
    const tab = (name: string) => header.findAll('.CompanyTab').find((one) => one.text() === name)!
    await tab('하나의료기').trigger('click')
    // The first tab is the company already open, so choosing it must not ask the server.
    expect(askedFor('switchCompany')).toEqual([])
    await tab('새롬의료기').trigger('click')
    await flushPromises()
    expect(askedFor('switchCompany')[0].data).toEqual({ targetCompanyKey: 8, originalCompanyKey: 7 })
    expect(reload).toHaveBeenCalledOnce()
    expect(localStorage.getItem('token')).toBe('t8')

    // The page after the reload
    header.unmount()
    await startSession('t8', { ...kim, company: '새롬의료기', company_key: 8 })
    const guest = await showHeader()
    expect(guest.findAll('.CompanyTab').map((one) => [one.text(), one.attributes('aria-pressed')])).toEqual([
      ['하나의료기', 'false'],
      ['새롬의료기', 'true'],
    ])
    await guest.find('.CompanyTab').trigger('click')
    await flushPromises()
    // Both keys are 7: the target is the home company, which was remembered while the session ran
    // in company 8.
    expect(askedFor('switchCompany')[1].data).toEqual({ targetCompanyKey: 7, originalCompanyKey: 7 })
    expect(localStorage.getItem('isSwitchedCompany')).toBeNull()
  })

  test('does nothing if the server refuses, and shows the reason', async () => {
    // With three companies the header offers a list in place of tabs. Its values are positions, so
    // '0' is the home company and '1' the first shared one.
    answers.getSharedCompanies = ok({ data: [...share, { num: 9, name: '다온' }] })
    answers.switchCompany = {
      success: false,
      status: 403,
      error: 'x',
      data: { message: '공유된 업체가 아닙니다.' },
    }
    const header = await showHeader()
    const list = header.find('select')
    expect(list.findAll('option').map((one) => one.text())).toEqual(['하나의료기', '새롬의료기', '다온'])
    await list.setValue('1')
    await flushPromises()
    expect(dialogRequests).toMatchObject([{ title: '업체 전환 실패', text: '공유된 업체가 아닙니다.' }])
    // The browser has already shown the chosen option, so the header must set the list back after
    // the refusal.
    expect(header.find('select').element.value).toBe('0')

    const typing = effectScope()
    // Runs in a scope of its own, as in the setup of a component, so that stopping the scope can
    // end the registration.
    typing.run(() => registerUnsaved({ isChanged: true, isSaving: false }))
    await list.setValue('2')
    await flushPromises()
    // Null dismisses the question about unsaved changes. It is the last request, because the
    // message about the refusal is still open before it.
    settleDialog(dialogRequests.at(-1)!.id, null)
    await flushPromises()
    expect(header.find('select').element.value).toBe('0')
    typing.stop()
    expect(localStorage.getItem('token')).toBe('t')

    answers.getSharedCompanies = ok({ data: [] })
    // Makes the open header fetch the shared companies again; with none left the switcher goes
    // away.
    dispatchEvent(new Event('sharedCompaniesChanged'))
    await flushPromises()
    expect(header.find('.CompanySwitcher').exists()).toBe(false)
  })
})

test('a super-administrator leaves the visited company only after confirming the loss of unsaved changes', async () => {
  await enterCompany('t', kim, '하나의료기')
  const header = await showHeader()
  expect(header.find('.VisitBar').text()).toBe('하나의료기 진입 중복귀')
  const entry = { isChanged: true, isSaving: false }
  const typing = effectScope()
  typing.run(() => registerUnsaved(entry))
  // Clicks the button, expects exactly one open question and answers it. A settled question has to
  // leave the list, or the second call would find two.
  const answer = async (given: 'ok' | null) => {
    await header.find('.VisitBar button').trigger('click')
    await flushPromises()
    expect(dialogRequests).toMatchObject([
      { options: { title: '저장하지 않은 내용이 있습니다.', ok: '복귀' } },
    ])
    settleDialog(dialogRequests[0].id, given)
    await flushPromises()
  }
  await answer(null)
  expect([router.currentRoute.value.path, localStorage.getItem('token')]).toEqual(['/order', 't'])
  await answer('ok')
  typing.stop()
  // Leaving clears the storage completely, not just the token.
  expect([router.currentRoute.value.path, localStorage.length]).toEqual(['/login', 0])
})

describe('the insurer queries after a sign-in', () => {
  // The request as it is stored between sign-in and header, with the password and the token
  // protected.
  const request = {
    certificateName: '하나의료기',
    cert_password: `protected:${btoa('secret')}`,
    branchId: '7',
    companyKey: 7,
    token: `protected:${btoa('t')}`,
  }
  // Stores a request that was made the given number of milliseconds ago.
  const park = (parked: object, age = 0) =>
    localStorage.setItem('pendingAutoCrawling', JSON.stringify({ ...parked, timestamp: Date.now() - age }))

  test('start once, with decrypted secrets', async () => {
    park(request)
    const header = await showHeader()
    // The header decrypts both secrets, adds an empty feature list where the request has none, and
    // passes no timestamp on.
    expect(startAutoCrawling).toHaveBeenCalledExactlyOnceWith({
      ...request,
      cert_password: 'secret',
      token: 't',
      companyFeatures: [],
    })
    expect(header.find('.CrawlIndicator').text()).toBe('자동 크롤링 시작 중...')
    // The stored request is used up, so a reload does not start the queries a second time.
    expect(localStorage.getItem('pendingAutoCrawling')).toBeNull()
  })

  test.each([
    ['an expired request is discarded', request, 600_001, ''],
    [
      'a missing certificate is reported',
      { skipped: true, reason: '인증서 정보가 등록되지 않았습니다.' },
      0,
      '!인증서 정보가 등록되지 않았습니다.',
    ],
  ])('%s', async (_, parked, age, text) => {
    park(parked, age)
    const header = await showHeader()
    expect(startAutoCrawling).not.toHaveBeenCalled()
    expect(header.find('.AccountArea').text()).toBe(text)
  })

  test('are skipped if everything was fetched today', async () => {
    // Nine hours ahead of UTC, so the date part of the string is the current day in Korea.
    const now = new Date(Date.now() + 9 * 3_600_000).toISOString()
    answers.getLastOxygenCrawlAt = answers.getLastDelegationCrawlAt = ok({ data: { lastCrawledAt: now } })
    answers.getMonthlyNhisAmount = ok({ data: [{ crawled_at: now }] })
    park(request)
    const header = await showHeader()
    expect(startAutoCrawling).not.toHaveBeenCalled()
    expect(askedFor('logCrawlingSkipped')).toHaveLength(1)
    expect(header.find('.CrawlIndicator').exists()).toBe(false)
  })
})

describe('the insurer queries without a sign-in', () => {
  const halfHour = () => vi.advanceTimersByTimeAsync(30 * 60_000)
  beforeEach(async () => {
    // Only timers and the date are faked. The scheduling that flushPromises relies on stays real,
    // so awaiting it still works.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
    // 23:50 in Korea.
    vi.setSystemTime('2027-01-04T14:50:00Z')
    await startSession('t', { ...kim, company_certificate_id: '하나', company_certificate_pw: 'secret' })
    session.number = 1
  })

  test('start once on every day in Korea', async () => {
    await showHeader()
    expect(startAutoCrawling).not.toHaveBeenCalled()
    // Marks 4 January as done. The first half hour leads to 00:20 on the 5th in Korea and starts
    // the queries; the second finds that day done too. In UTC it is still the 4th, so a day taken
    // from UTC would start nothing.
    localStorage.setItem('lastAutoCrawling', '2027-01-04')
    await halfHour()
    await halfHour()
    expect(startAutoCrawling).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({
        certificateName: '하나',
        cert_password: 'secret',
        companyKey: 7,
        token: 't',
      }),
    )
  })

  test('do not start for guests', async () => {
    // Marks the session as a visit to another company; the certificate is there, so only this mark
    // prevents the start.
    localStorage.setItem('isSwitchedCompany', 'true')
    await showHeader()
    await halfHour()
    expect(startAutoCrawling).not.toHaveBeenCalled()
  })
})

describe('notices about expiring prescriptions', () => {
  const log = (num: number, status = 'success') => ({
    num,
    status,
    patient_name: '홍길동',
    noti_type: '7일 전',
  })

  test('are fetched after a sign-in, checked once a day, and do not return once deleted', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
    answers['prescription-logs'] = ok({ data: [log(1), log(2, 'failed')] })
    session.number = 2
    const header = await showHeader()
    // The check comes a little after mounting, so the clock has to move before it is counted.
    await vi.advanceTimersByTimeAsync(1000)
    expect(askedFor('check-prescription')).toMatchObject([{ data: { companykey: 7 } }])
    const filed = () => globalMessageSystem.getMessages().map(({ type, notiLogNum }) => [notiLogNum, type])
    // The newest notice comes first, and a failed one is filed as a warning.
    expect(filed()).toEqual([
      [2, 'warning'],
      [1, 'info'],
    ])

    dispatchEvent(new Event('tevo:toggle-notifications'))
    await flushPromises()
    // Deletes the top notice, number 2. The server still sends it to the next header, which must
    // not file it again.
    await header.find('.delete').trigger('click')
    expect(filed()).toEqual([[1, 'info']])
    header.unmount()
    await showHeader()
    await vi.advanceTimersByTimeAsync(1000)
    expect(askedFor('check-prescription')).toHaveLength(1)
    expect(filed()).toEqual([[1, 'info']])
    // 25 hours always reach another day, whatever the hour at which the test runs.
    await vi.advanceTimersByTimeAsync(25 * 60 * 60_000)
    expect(askedFor('check-prescription')).toHaveLength(2)
    // For this account the daily check stays off, so the count does not grow on the next day.
    $globalState.id = 'test'
    await vi.advanceTimersByTimeAsync(25 * 60 * 60_000)
    expect(askedFor('check-prescription')).toHaveLength(2)
  })

  test('that no longer fit do not replace newer messages', async () => {
    const numbers = Array.from({ length: 60 }, (_, index) => 60 - index)
    answers['prescription-logs'] = ok({ data: numbers.map((num) => log(num)) })
    const titles = () => globalMessageSystem.getMessages().map(({ notiLogNum, title }) => notiLogNum ?? title)
    await showHeader()
    // 50 messages fit, so of the 60 sent the numbers 60 down to 11 remain.
    expect(titles()).toEqual(numbers.slice(0, 50))
    const later = numbers.slice(0, 50).map((num) => `저장 ${num}`)
    globalMessageSystem.addMessages(later.map((title) => ({ title })))
    await showHeader()
    // The new messages have pushed out all 50 notices. The second header fetches them again, but
    // filing them would now displace newer messages. The order is reversed because the last one
    // added comes first.
    expect(titles()).toEqual(later.reverse())
  })
})
