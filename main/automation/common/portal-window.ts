import type { BrowserContext, Page } from 'playwright-core'
import { mergedDisableFeatures, openProfileWindow } from './browser'
import { settings } from '../../settings'
import { UserFacingError } from './classify-message'
import { createLogger } from './flow-log'
import { greetedFirm, login, returnToPortal, type LoginRecord } from './nhis-login'
import { messageOf } from './redact'
import { createSessionStore } from './session'
import { logDuration } from './timing'
import { within } from './until'

const NHIS_NAMESPACE = 'nhis-pw'
const SITE_ID = 'nhis'
/** Stores the last company that the program signed in, and the name that the portal shows for it. */
const FIRM_ID = 'nhis-firm'
const START_PAGE_VALID_MS = 120_000

const store = createSessionStore(NHIS_NAMESPACE)
const log = createLogger('공단')

/** The one window in which all claims run, and the company that signed in there. */
let portal: { context: BrowserContext; account: string } | null = null
/** The page that the program left on the portal's start page, and since when. */
let startPage: { page: Page; since: number } | null = null
/** Pages with a filled form that the user has not saved yet. */
const unsavedForms = new WeakSet<Page>()
/** Resolves when no window is opening or closing: two windows can't share the profile. */
let closing: Promise<unknown> = Promise.resolve()

function closePortal() {
  const context = portal?.context
  portal = startPage = null
  if (context) closing = context.close().catch(() => {})
  return closing
}

const openForms = () => portal?.context.pages().filter((page) => unsavedForms.has(page)) ?? []

/** Stops the running claim by closing its page. Forms that wait for the user stay open. */
export async function stopPortal() {
  if (!openForms().length) return closePortal()
  const pages = portal?.context.pages().filter((page) => !unsavedForms.has(page)) ?? []
  await Promise.all(pages.map((page) => page.close().catch(() => {})))
}

/**
 * Ends the portal session when the user signs out of the program. Unsaved forms keep it open until another company
 * signs in.
 */
export async function leavePortal() {
  if (openForms().length) return
  await closePortal()
  await store.discardSession(SITE_ID)
}

/** Whether signing in for this company would close a form that the user has not saved yet. */
export const wouldLoseForms = (account: string) => openForms().length > 0 && portal?.account !== account

/** Leaves a filled form to the user. Later claims open in another tab. */
export async function keepFormOpen(page: Page) {
  unsavedForms.add(page)
  page.once('domcontentloaded', () => unsavedForms.delete(page))
  await page.bringToFront().catch(() => {})
}

/** The next claim begins there. */
export async function returnToStartPage(page: Page) {
  if (await returnToPortal(page)) startPage = { page, since: performance.now() }
  else logDuration('공단 메인 화면 복귀 실패')
}

const RESPONDS_WITHIN_MS = 5000
const isResponding = (page: Page) =>
  within(
    page.evaluate(() => true),
    RESPONDS_WITHIN_MS,
    false,
  )

async function openPortal(signal: AbortSignal): Promise<Page> {
  if (!portal) {
    await closing
    signal.throwIfAborted()
    const start = performance.now()
    const opening = openProfileWindow(store.profileDirFor(SITE_ID), [
      '--test-type',
      '--disable-background-timer-throttling',
      '--disable-backgrounding-occluded-windows',
      '--disable-renderer-backgrounding',
      ...mergedDisableFeatures(),
    ])
    const closeIfStopped = async (context: BrowserContext) => {
      if (signal.aborted) await context.close()
    }
    closing = opening.then(closeIfStopped).catch(() => {})
    const context = await opening
    signal.throwIfAborted()
    portal = { context, account: store.readStoredLoginId(SITE_ID) }
    context.once('close', () => {
      if (portal?.context === context) portal = startPage = null
    })
    // The user may sign in with another certificate on any page.
    const watch = (page: Page) =>
      void page.on('framenavigated', (frame) => {
        if (frame === page.mainFrame()) startPage = null
      })
    context.pages().forEach(watch)
    context.on('page', watch)
    // Without it the portal cannot reach the security programs on this computer. Other sites get no access to them.
    for (const site of [settings().portal, settings().publicSite].filter(Boolean))
      await context
        .grantPermissions(['local-network-access'], { origin: new URL(site).origin })
        .catch((error) => log('warn', `로컬 네트워크 권한 설정 불가: ${messageOf(error)}`))
    logDuration('브라우저 시작', start)
    signal.throwIfAborted()
    return context.pages()[0] ?? (await context.newPage())
  }
  const { context } = portal
  const page = context.pages().find((one) => !unsavedForms.has(one))
  if (page && (await isResponding(page))) return page
  const next = await within(context.newPage(), RESPONDS_WITHIN_MS, null)
  // Closing the last page would close the window.
  if (next) await (page && within(page.close(), RESPONDS_WITHIN_MS, null))
  if (next && (await isResponding(next))) return next
  if (openForms().length)
    throw new UserFacingError(
      '공단 창이 응답하지 않습니다. 열려 있는 청구 화면을 저장하고 공단 창을 닫은 뒤 다시 시도해 주세요.',
    )
  log('warn', '공단 창이 응답하지 않아 새로 엽니다.')
  await closePortal()
  return openPortal(signal)
}

interface SignIn {
  page: Page
  record: LoginRecord
  /** Company name that the portal shows, or an empty text. */
  firm: string
}

/** Signs in for a company. Uses an open session only if the program opened it for that company. */
export async function signIn(name: string, password: string, signal: AbortSignal): Promise<SignIn> {
  await store.invalidateSessionIfAccountChanged(SITE_ID, name, closePortal)
  const attempt = async (): Promise<SignIn> => {
    const page = await openPortal(signal)
    const alreadyOnPortal =
      startPage?.page === page && performance.now() - startPage.since < START_PAGE_VALID_MS
    startPage = null
    const start = performance.now()
    const record = await login(page, { certificateName: name, certPassword: password, alreadyOnPortal })
    logDuration(`로그인${record.success && record.alreadyLoggedIn ? ' (세션 재사용)' : ''}`, start)
    const firm = record.success ? await greetedFirm(page) : ''
    // After a stop, another run may already use a new window.
    signal.throwIfAborted()
    return { page, record, firm }
  }
  const [account, greeting = ''] = store.readStoredLoginId(FIRM_ID).split('\n')
  const known = account === name ? greeting : ''
  const isForeign = ({ record, firm }: SignIn) =>
    record.success &&
    record.alreadyLoggedIn === true &&
    (portal?.account !== name || Boolean(firm && known && firm !== known))

  let result = await attempt()
  // Closing the window would close forms that wait for the user.
  if (isForeign(result) && !openForms().length) {
    log('warn', '공단 창이 다른 이름으로 로그인되어 있어 새로 로그인합니다.')
    await closePortal()
    await store.discardSession(SITE_ID)
    result = await attempt()
  }
  if (isForeign(result)) {
    const error = '다른 회사의 공단 로그인을 끝내지 못했습니다. 공단 창을 닫고 다시 시도해 주세요.'
    return { ...result, record: { success: false, error } }
  }
  if (result.record.success && portal) {
    const firm = result.firm || (result.record.alreadyLoggedIn ? known : '')
    portal.account = name
    store.writeStoredLoginId(SITE_ID, name)
    store.writeStoredLoginId(FIRM_ID, `${name}\n${firm}`)
  }
  return result
}

/** Signs in and stays on the start page, while the user prepares a claim. */
export async function signInAhead(name: string, password: string, signal: AbortSignal): Promise<LoginRecord> {
  const start = performance.now()
  const { page, record } = await signIn(name, password, signal)
  if (record.success) startPage = { page, since: performance.now() }
  logDuration(`예열 ${record.success ? '완료' : '실패'}`, start)
  return record
}
