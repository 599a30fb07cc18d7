// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { consumeAppUpdateNotice, dialogRequests, settleDialog } from '@/core'
import { setRouter } from '@/core/page/navigation'
import { updateNotesHtml } from './announcements'
import { missingDetail, passwordFault } from './account-recovery'
import { directKakaoPage } from './kakao'
import { useLogin } from './useLogin'

enableAutoUnmount(afterEach)

type Reply = { success: boolean; data?: unknown; status?: number; error?: string }
const ok = (data: object): Reply => ({ success: true, status: 200, data: { statusCode: 200, ...data } })
const user = { id: 'kim', company_key: 7, company_certificate_id: '하나', company_certificate_pw: 'secret' }

/** Responses of the central server and Kakao, by the last part of the path. */
let answers: Record<string, unknown>
const asked: string[] = []
let openLink: (link: object) => void

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  localStorage.clear()
  sessionStorage.clear()
  dialogRequests.splice(0)
  asked.length = 0
  answers = {
    announcements: ok({}),
    kakaoAuthUrl: ok({ authUrl: 'https://kakao.example/authorize' }),
    kakaoLogin: { code: 'c' },
  }
  window.corvantaSettings = { kakao: { host: 'kakao.example', key: 'k' } } as never
  window.DesktopBridge = {
    isDesktop: true,
    updateBranchId: () => {},
    protectSecrets: async (plain: string[]) => plain.map((text) => btoa(text)),
    apiRequest: async (_: string, url: string) => {
      const path = new URL(url).pathname.split('/').at(-1)!
      asked.push(path)
      return answers[path]
    },
    kakaoLogin: async () => answers.kakaoLogin,
    onKakaoDeepLink: (follow: typeof openLink) => ((openLink = follow), () => {}),
    takePendingKakaoDeepLink: async () => null,
  } as never
})

async function openLoginPage() {
  const page = { template: '<i />' }
  const routes = ['/login', '/order'].map((path) => ({ path, component: page }))
  const router = createRouter({ history: createMemoryHistory(), routes })
  setRouter(router)
  await router.push('/login')
  let login!: ReturnType<typeof useLogin>
  mount({ setup: () => ((login = useLogin(() => {})), () => null) }, { global: { plugins: [router] } })
  await flushPromises()
  return { login, path: () => router.currentRoute.value.path }
}

/** The open dialog as [title, text], or undefined. */
const message = () =>
  dialogRequests.map((one) =>
    one.type === 'alert' ? [one.title, one.text] : one.type === 'confirm' && [one.options.title],
  )[0]

const FAULT = '서버 오류로 인해 로그인에 실패했습니다.'
const FOREIGN = new RegExp(`^${FAULT}\n\n서버가 아닌 다른 장치나 프로그램.*\n서버 주소`)

describe('the password login', () => {
  const refusal = { success: false, status: 403, error: 'Request failed' }
  test.each<[string, Reply, string[]]>([
    [
      'a suspended company',
      { ...refusal, data: { code: 'COMPANY_SUSPENDED', message: '이용 중지' } },
      ['이용이 중지된 업체입니다', '이용 중지'],
    ],
    ['a refusal', ok({ statusCode: 400, message: '잠긴 계정입니다.' }), ['로그인 실패', '잠긴 계정입니다.']],
    [
      'no answer',
      { success: false, error: '서버에 연결할 수 없습니다. (ECONNREFUSED)' },
      ['로그인 실패', `${FAULT}\n\n서버에 연결할 수 없습니다. (ECONNREFUSED)\n서버 주소: ${location.origin}`],
    ],
    [
      'the page of a router',
      { success: true, status: 200, data: '<html>' },
      ['로그인 실패', expect.stringMatching(FOREIGN)],
    ],
    [
      'the refusal of a router',
      { ...refusal, data: '<html>' },
      ['로그인 실패', expect.stringMatching(FOREIGN)],
    ],
    ['a reply without a person', ok({ token: 't' }), ['로그인 실패', '사용자 정보를 찾을 수 없습니다.']],
    [
      'a person without a company',
      ok({ token: 't', userInfo: { id: 'kim' } }),
      ['로그인 실패', '회사 정보를 찾을 수 없습니다.'],
    ],
  ])('%s shows one message and starts no session', async (_, reply, told) => {
    const { login, path } = await openLoginPage()
    answers.login = reply
    Object.assign(login.form, { id: 'kim', password: 'pass' })
    void login.submit()
    await flushPromises()
    expect(message()).toEqual(told)
    expect([localStorage.getItem('token'), path()]).toEqual([null, '/login'])
  })

  test.each([
    [true, 'kim'],
    [false, null],
  ])('with "save id" at %s the saved id is %s, whatever was saved before', async (saveId, kept) => {
    localStorage.setItem('saveIdChecked', 'true')
    localStorage.setItem('savedLoginId', 'lee')
    const { login, path } = await openLoginPage()
    expect(login.form).toMatchObject({ id: 'lee', saveId: true })
    answers.login = ok({ token: 't', userInfo: user })
    Object.assign(login.form, { id: 'kim', password: 'pass', saveId })
    // Enter and a click at the same time send one login.
    void login.submit()
    void login.submit()
    await flushPromises()
    expect(asked.filter((path) => path === 'login')).toHaveLength(1)
    expect([message(), path()]).toEqual([['로그인 성공', '환영합니다!'], '/order'])
    expect(localStorage.getItem('savedLoginId')).toBe(kept)
  })

  test.each([
    ['with its secrets protected', user, { certificateName: '하나', branchId: '7', companyFeatures: [] }],
    ['as skipped without a certificate', { ...user, company_certificate_pw: '' }, { skipped: true }],
  ])('stores the request for the daily insurer queries %s', async (_, userInfo, request) => {
    const { login } = await openLoginPage()
    answers.login = ok({ token: 'the token', userInfo })
    Object.assign(login.form, { id: 'kim', password: 'pass' })
    void login.submit()
    await flushPromises()
    const pending = localStorage.getItem('pendingAutoCrawling')!
    expect(JSON.parse(pending)).toMatchObject(request)
    expect(pending).not.toMatch(/secret|the token/)
  })
})

describe('the Kakao login', () => {
  const failed = '카카오 로그인 실패'
  const fault = '카카오 로그인 중 오류가 발생했습니다.'
  test.each<[string, Record<string, unknown>, string[] | undefined]>([
    [
      'accepted',
      { kakaoLoginCheck: ok({ token: 't', userInfo: user, sessionReplaced: true }) },
      ['로그인 성공', '기존 세션이 로그아웃되고 새로 로그인되었습니다!'],
    ],
    ['given up by the user', { kakaoLogin: { canceled: true } }, undefined],
    ['without a code', { kakaoLogin: { error: 'no_code' } }, [failed, fault]],
    [
      'refused by the server',
      { kakaoLoginCheck: ok({ statusCode: 400 }) },
      [failed, '카카오 로그인 처리 중 오류가 발생했습니다.'],
    ],
    [
      'lost on the way',
      { kakaoLoginCheck: { success: false } },
      [failed, expect.stringMatching(/^카카오 로그인 처리 중 오류가 발생했습니다.\n\n.*\n서버 주소/)],
    ],
    [
      'without an address',
      { kakaoAuthUrl: ok({ statusCode: 400, message: '사용할 수 없습니다.' }) },
      [failed, '사용할 수 없습니다.'],
    ],
    [
      'with a slow server',
      { kakaoAuthUrl: { success: false, error: 'timeout of 3000ms exceeded' } },
      ['서버 응답 지연'],
    ],
  ])('%s', async (_, given, told) => {
    const { login } = await openLoginPage()
    Object.assign(answers, given)
    void login.startKakao()
    await flushPromises()
    expect(message()).toEqual(told)
  })

  test('a code from outside is accepted only after confirmation', async () => {
    await openLoginPage()
    openLink({ code: 'a stranger' })
    await flushPromises()
    expect(message()).toEqual(['카카오 로그인 확인'])
    settleDialog(dialogRequests[0].id, null)
    await flushPromises()
    expect(asked).not.toContain('kakaoLoginCheck')
  })

  test('the direct URL needs a Kakao key', () => {
    const address = new URL(directKakaoPage()!)
    expect(address.origin + address.pathname).toBe('https://kakao.example/oauth/authorize')
    expect(address.searchParams.get('redirect_uri')).toMatch(/\/api\/kakaoMobileCallback$/)
    expect(directKakaoPage({})).toBeNull()
  })
})

test('after a program update the login page shows the release notes, then the announcement', async () => {
  const notes = [{ title: 'v1.1.0 안내', content: '[신규] 자동 청구' }]
  answers.announcements = ok({ data: { announcements: notes } })
  const flag = { updated: true, previousVersion: '1.0.0', currentVersion: '1.1.0' }
  await consumeAppUpdateNotice({ consumeAppUpdateFlag: async () => flag } as never)
  await openLoginPage()
  const [notice] = dialogRequests
  expect(notice).toMatchObject({
    title: 'v1.1.0 안내',
    options: { html: expect.stringContaining('v1.0.0 → v1.1.0') },
  })
  settleDialog(notice.id, undefined)
  await flushPromises()
  expect(message()).toEqual(['v1.1.0 안내', '[신규] 자동 청구'])
})

test('the announcement does not interrupt a password being typed', async () => {
  let publish!: (reply: Reply) => void
  answers.announcements = new Promise<Reply>((resolve) => (publish = resolve))
  answers.login = ok({ token: 't', userInfo: user })
  const { login } = await openLoginPage()
  Object.assign(login.form, { id: 'kim', password: 'pw' })
  publish(ok({ data: { announcements: [{ title: '점검 안내', content: '오늘 밤' }] } }))
  await flushPromises()
  expect(message()).toBeUndefined()

  await login.submit()
  expect(dialogRequests).toMatchObject([{ title: '로그인 성공' }])
  settleDialog(dialogRequests[0].id, undefined)
  await flushPromises()
  expect(message()).toEqual(['점검 안내', '오늘 밤'])
})

test('the announcement does not cover the company list of a super-administrator', async () => {
  let publish!: (reply: Reply) => void
  answers.announcements = new Promise<Reply>((resolve) => (publish = resolve))
  answers.login = ok({ token: 't', userInfo: { id: 'root', isSuperadmin: true } })
  const { login } = await openLoginPage()
  Object.assign(login.form, { id: 'root', password: 'pw' })
  publish(ok({ data: { announcements: [{ title: '점검 안내', content: '오늘 밤' }] } }))
  await flushPromises()
  await login.submit()
  await flushPromises()
  expect([login.choosing.value, message()]).toEqual([true, undefined])
})

test.each([
  ['a week ahead: the login has ended before it began', 8, false],
  ['two days behind', -2, true],
  ['right', 0, true],
])('a clock that is %s', async (_, days, entered) => {
  const now = Date.now() / 1000 - days * 86_400
  const token = `h.${btoa(JSON.stringify({ iat: now, exp: now + 7 * 86_400 }))}.s`
  answers.login = ok({ token, userInfo: user })
  const { login, path } = await openLoginPage()
  Object.assign(login.form, { id: 'kim', password: 'pw' })
  const done = login.submit()
  await flushPromises()
  if (days) {
    expect(dialogRequests).toMatchObject([{ title: 'PC의 시계가 맞지 않습니다' }])
    settleDialog(dialogRequests[0].id, undefined)
  }
  await done
  expect(path()).toBe(entered ? '/order' : '/login')
})

test('account recovery asks for the first missing field', () => {
  expect(missingDetail({ id: 'kim', name: '  ', phone: '' })?.text).toBe('이름을 입력해주세요.')
  expect(missingDetail({ name: '김하나', phone: '010' })).toBeUndefined()
  expect(passwordFault('abc', 'abc')?.text).toBe('비밀번호는 4자리 이상 입력해주세요.')
  expect(passwordFault('abcd', 'abcd')).toBeUndefined()
})

test('release notes become a list with badges, plain notes keep their lines, markup stays text', () => {
  const list = document.createElement('div')
  list.innerHTML = updateNotesHtml('[신규] 자동 청구\n<img src=x>\n[수정] 오류')
  expect([...list.querySelectorAll('li')].map((item) => item.children.length)).toEqual([2, 1, 2])
  expect([list.querySelector('img'), list.textContent]).toEqual([null, '신규자동 청구<img src=x>수정오류'])
  expect(updateNotesHtml('- 하나 & 둘\n- 셋')).toBe('- 하나 &amp; 둘<br>- 셋')
})
