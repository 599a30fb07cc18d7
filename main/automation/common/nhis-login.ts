import type { Page } from 'playwright-core'
import { portalAddress } from '../automation-settings'
import { activityOf, IDLE_MS } from './activity'
import { armDialogHandler } from './browser'
import { classifyMessage, isPasswordRefused, UserFacingError } from './classify-message'
import { errorForUser } from './errors'
import { clickWithFallback } from './fields'
import { createLogger } from './flow-log'
import { assertOpen, findVisible, type VisibleElement } from './frames'
import { keepSecret, messageOf } from './redact'
import { until, within } from './until'

const PORTAL_PATH = '/portal/index.do'

const LOGIN = {
  LOGIN_BTN: '#grp_loginBtn',
  CORP_LOGIN: '#btnCorpLogin',
  /** Storage medium: hard disk. */
  MEDIA_HDD: '#xwup_media_hdd',
  CERT_CELLS: [
    '.xwup-tableview-cell',
    '.xwup-tableview tbody tr',
    '.xwup-tableview tr',
    '[class*="tableview"] tr',
    '[class*="cert"] tr',
  ],
  PASSWORD: [
    'input[type="password"]',
    '#xwup_certselect_tek_input1',
    '#xwup_certselect_tek_input',
    'input[name="password"]',
    '.xwup-input-password',
  ],
  OK: [
    '#xwup_OkButton',
    '#xwup_okButton',
    'button[onclick*="ok"]',
    'button[onclick*="Ok"]',
    '.xwup-button-ok',
  ],
}
const TIMEOUTS = { READY: 120_000, PLUGIN: 120_000, CERT_LIST: 60_000, LOGIN_DONE: 60_000, STEP: 20_000 }
const MAINTENANCE_WORDS = [
  '서비스 점검',
  '시스템 점검',
  '일시 중단',
  '일시중단',
  '이용에 불편',
  '점검 중',
  '점검중',
]

interface LoginRequest {
  certificateName: string
  certPassword: string
  /** The page shows the portal's start page already, so it is not loaded again. */
  alreadyOnPortal?: boolean
}
export type LoginRecord =
  | { success: true; alreadyLoggedIn?: true }
  /** `error` is for the log, `message` for the user. */
  | { success: false; error: string; message?: string }

const log = createLogger('공단로그인')

/** Ends the login with a text for the user. */
class LoginFailure extends UserFacingError {}

/** Error text if the page is a maintenance notice, else null. */
export function detectUnavailable(text: string): string | null {
  const word = MAINTENANCE_WORDS.find((one) => text.includes(one))
  return word ? `공단 사이트 점검/오류 안내가 감지되었습니다 (${word}). 잠시 후 다시 시도해주세요.` : null
}

export const isLoggedInUrl = (url: string) => url !== '' && !/login|cert|xwup/.test(url)

/** Whether the portal requires a new sign-in. */
export const isSignedOut = async (page: Page) =>
  !isLoggedInUrl(page.url()) || (await page.locator(LOGIN.LOGIN_BTN).first().isVisible())

/** The company name in front of "님" in the portal's header, or an empty text. */
export const greetedFirm = (page: Page): Promise<string> =>
  within(
    page.evaluate(() => {
      const names = [...document.querySelectorAll<HTMLElement>('body *')].flatMap((one) => {
        const name = /^\s*(\S.{0,40}?)\s*님([\s,.!]|$)/.exec(one.textContent ?? '')?.[1]
        const isGreeting = name && !/^(고객|회원|이용자|사용자|방문자)$/.test(name)
        return isGreeting && one.checkVisibility() && one.getBoundingClientRect().top < 200 ? name : []
      })
      return names.at(-1) ?? ''
    }),
    1000,
    '',
  )

/** The certificate with this name, else the first whose name contains it. */
export function pickCertificateIndex(rows: { text: string; title: string }[], name: string): number {
  const exact = rows.findIndex((row) => row.text.trim() === name || row.title.trim() === name)
  return exact >= 0 ? exact : rows.findIndex((row) => row.text.includes(name) || row.title.includes(name))
}

/**
 * Opens the portal's start page. Tries again if the portal itself navigates meanwhile, as after the end of a session.
 */
async function openStartPage(page: Page) {
  for (let attempt = 1; ; attempt++)
    try {
      const response = await page.goto(portalAddress(PORTAL_PATH), { waitUntil: 'domcontentloaded' })
      const status = response?.status() ?? 200
      if (status < 400) return
      throw new LoginFailure(`공단 첫 화면이 열리지 않습니다 (오류 ${status}). 잠시 후 다시 시도해 주세요.`)
    } catch (error) {
      if (attempt === 3 || !String(error).includes('interrupted by another navigation')) throw error
      await page.waitForLoadState('domcontentloaded')
    }
}

/** False when the portal cannot be reached. */
export const returnToPortal = (page: Page): Promise<boolean> =>
  openStartPage(page).then(
    () => true,
    () => false,
  )

/** Signs in to the portal with a certificate on the hard disk, or finds the session still open. Never throws. */
export async function login(
  page: Page,
  { certificateName, certPassword, alreadyOnPortal = false }: LoginRequest,
): Promise<LoginRecord> {
  keepSecret(certPassword)
  const dialogs = armDialogHandler(page.context())
  let fallback = '공단 첫 화면을 열지 못했습니다. 잠시 후 다시 시도해 주세요.'
  const windows = new Set(page.context().pages())
  try {
    if (!alreadyOnPortal) await openStartPage(page)
    if (!(await waitForPortal(page)))
      throw new LoginFailure('공단창 로딩 지연으로 로그인에 실패하였습니다. 다시 실행해 주세요.')
    if (!(await page.locator(LOGIN.LOGIN_BTN).first().isVisible())) {
      log('info', '이미 로그인 상태 - 건너뜀')
      return { success: true, alreadyLoggedIn: true }
    }
    if (!certificateName || !certPassword) throw new LoginFailure('인증서 이름 또는 비밀번호가 없습니다.')

    fallback = '공단 로그인에 실패했습니다. 인증서와 비밀번호를 확인해 주세요.'
    await openCertificateWindow(page)
    const medium = await findMedium(page)
    await chooseCertificate(page, medium, certificateName)
    await enterPassword(page, medium, certPassword)
    await waitForSignIn(page, dialogs.lastText)
    log('info', '로그인 완료')
    return { success: true }
  } catch (error) {
    const message = messageOf(error)
    log('error', `로그인 실패: ${message}`)
    // The next sign-in would mistake an open certificate window for its own.
    for (const window of page.context().pages())
      if (!windows.has(window)) await window.close().catch(() => {})
    return { success: false, error: message, message: errorForUser(error, fallback) }
  } finally {
    dialogs.dispose()
  }
}

const isBarHidden = (page: Page) =>
  within(
    page.evaluate(() => {
      const bar = document.querySelector('#___processbar2')
      return !bar || getComputedStyle(bar).display === 'none'
    }),
    1000,
    false,
  )

/** Whether the portal's scripts have started and the progress bar is hidden. */
async function isPortalReady(page: Page): Promise<boolean> {
  assertOpen(page)
  const { text, started } = await within(
    page.evaluate(() => {
      const framework = (window as { WebSquare?: { startApplication?: unknown } }).WebSquare
      return {
        text: document.body?.innerText ?? '',
        started: document.readyState === 'complete' && typeof framework?.startApplication === 'function',
      }
    }),
    1000,
    { text: '', started: false },
  )
  const notice = detectUnavailable(text)
  if (notice) throw new LoginFailure(notice)
  return started && (await isBarHidden(page))
}

const waitForPortal = async (page: Page) => (await until(() => isPortalReady(page), TIMEOUTS.READY)) === true

async function openCertificateWindow(page: Page) {
  for (let attempt = 1; ; attempt++) {
    if (!(await until(() => isBarHidden(page), TIMEOUTS.READY)))
      log('warn', '프로세스바 대기 시간 초과 - 계속 진행')
    try {
      await page.locator(LOGIN.LOGIN_BTN).first().click({ timeout: TIMEOUTS.STEP })
      break
    } catch (error) {
      assertOpen(page)
      if (attempt === 3) throw new LoginFailure(`로그인 버튼을 누르지 못했습니다: ${messageOf(error)}`)
      log('warn', `로그인 버튼 클릭 실패 (${attempt}/3) - 프로세스바 재확인 후 재시도`)
    }
  }
  const corporate = page.locator(LOGIN.CORP_LOGIN).first()
  const slow = (why: string) => log('warn', `사업자 로그인 버튼을 다른 방법으로 누릅니다: ${why}`)
  if (!(await clickWithFallback(corporate, 10_000, slow)))
    throw new LoginFailure('사업자 로그인 버튼을 누르지 못했습니다.')
}

/** The certificate window opens in a frame or in a window of its own, and often late. */
const framesOfAllWindows = (page: Page) => {
  assertOpen(page)
  return page
    .context()
    .pages()
    .flatMap((one) => one.frames())
}
const findInWindows = (page: Page, selectors: string[], limit: number, certificates = page) =>
  until(
    async () => {
      assertOpen(certificates)
      return findVisible(framesOfAllWindows(page), selectors)
    },
    limit,
    100,
  )

async function findMedium(page: Page): Promise<VisibleElement> {
  let medium = await findInWindows(page, [LOGIN.MEDIA_HDD], 15_000)
  if (!medium) {
    log('warn', `인증서 창을 기다리는 중: ${await describeCertificateWindows(page)}`)
    medium = await findInWindows(page, [LOGIN.MEDIA_HDD], TIMEOUTS.PLUGIN - 15_000)
  }
  if (!medium) {
    log('warn', `인증서 창 없음: ${await describeCertificateWindows(page)}`)
    throw new LoginFailure(
      '인증서 선택 창이 뜨지 않았습니다. 보안 플러그인이 설치·실행 중인지 확인해 주세요.',
    )
  }
  return medium
}

async function chooseCertificate(page: Page, medium: VisibleElement, name: string) {
  await clickWithFallback(medium.locator)
  const window = medium.frame.page()
  const [usual, ...others] = LOGIN.CERT_CELLS
  const list =
    (await findInWindows(page, [usual], TIMEOUTS.CERT_LIST, window)) ??
    (await findInWindows(page, others, 3000, window))
  if (!list)
    throw new LoginFailure('인증서 목록을 불러오지 못했습니다. 저장매체에 인증서가 있는지 확인해 주세요.')

  const cells = list.frame.locator(list.selector)
  const rows = await cells.evaluateAll((all) =>
    all.map((one) => ({ text: one.textContent ?? '', title: one.getAttribute('title') ?? '' })),
  )
  const index = pickCertificateIndex(rows, name)
  if (index < 0) {
    log('warn', `보이는 인증서: ${rows.map((row) => row.title.trim() || row.text.trim()).join(', ')}`)
    throw new LoginFailure(
      `인증서를 찾을 수 없습니다: ${name} (PC의 하드 디스크에 있는 인증서만 찾습니다. USB의 인증서는 하드 디스크로 복사해 주세요.)`,
    )
  }
  const cell = cells.nth(index)
  await cell
    .locator('xpath=ancestor-or-self::tr[1]')
    .click({ timeout: TIMEOUTS.STEP })
    .catch(() => cell.evaluate((element) => (element as HTMLElement).click()))
}

async function enterPassword(page: Page, medium: VisibleElement, password: string) {
  const window = medium.frame.page()
  // The portal itself has password fields, too, so the frame with the certificates is searched first.
  const nearby = await findVisible(framesOfAllWindows(page), LOGIN.OK)
  const field =
    (nearby && (await until(() => findVisible([nearby.frame], LOGIN.PASSWORD), 1000))) ||
    (await findInWindows(page, LOGIN.PASSWORD, TIMEOUTS.CERT_LIST, window))
  if (!field) throw new LoginFailure('비밀번호 입력 필드를 찾을 수 없습니다.')
  await field.locator.click({ timeout: TIMEOUTS.STEP })
  await field.locator.fill('', { timeout: TIMEOUTS.STEP })
  await field.locator.pressSequentially(password, { delay: 30, timeout: TIMEOUTS.STEP })

  const ok = await findInWindows(page, LOGIN.OK, 10_000, window)
  if (!ok) throw new LoginFailure('확인 버튼을 찾을 수 없습니다.')
  await clickWithFallback(ok.locator)
}

/**
 * Waits until the portal is idle and shows no login URL, login button or certificate window. The URL alone is not
 * enough: the start page has the same one before and after. A refusal ends the wait.
 */
async function waitForSignIn(page: Page, dialogText: () => string) {
  const activity = activityOf(page)
  const start = performance.now()
  const signs = [LOGIN.LOGIN_BTN, LOGIN.CORP_LOGIN, ...LOGIN.OK]
  const outcome = await until(async () => {
    assertOpen(page)
    const calm = Math.min(activity.idleFor, performance.now() - start)
    if (calm < IDLE_MS) return null
    const said = dialogText()
    if (calm > 2000 && (isPasswordRefused(said) || classifyMessage(said, 'enter') !== 'unclear'))
      return 'refused'
    const isBack = isLoggedInUrl(page.url()) && (await isPortalReady(page))
    return isBack && !(await findVisible(framesOfAllWindows(page), signs)) && 'in'
  }, TIMEOUTS.LOGIN_DONE)
  if (outcome === 'in') return
  const said = dialogText() || (await refusalInWindow(page))
  throw new LoginFailure(
    '로그인에 실패했습니다. 인증서 정보를 확인해주세요.' + (said ? ` (알림: ${said})` : ''),
  )
}

/** The certificate window can show its refusal as a text instead of a dialog. */
async function refusalInWindow(page: Page): Promise<string> {
  const certificates = await findVisible(framesOfAllWindows(page), LOGIN.OK)
  const text = await within(certificates?.frame.innerText('body') ?? Promise.resolve(''), 1000, '')
  return text.split('\n').find(isPasswordRefused) ?? ''
}

/** Lists all frames with their certificate elements, for the log. */
async function describeCertificateWindows(page: Page) {
  const found = await Promise.all(
    framesOfAllWindows(page).map(async (frame) => {
      const ids = await within(
        frame.locator('[id^="xwup"]').evaluateAll((all) => all.slice(0, 10).map((one) => one.id)),
        1000,
        [],
      )
      return `${frame.url().split('?')[0] || '(빈 창)'} [${ids.join(', ')}]`
    }),
  )
  return found.join(' / ')
}
