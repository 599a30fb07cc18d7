/*
 * Reads a shop's prepaid balance in a separate hidden browser. The exported function chooses shop,
 * account and starting session; the inner one signs in, opens my-page and takes the amount from
 * the text of one element. Expected failures come back as results and thrown errors are turned
 * into one, so the outcome is logged in either case.
 */
import { SHOPS, type CatalogCredentials, type CatalogDepositResult, type ShopKey } from '@bridge'
import type { Page } from 'playwright-core'
import { openFreshBrowser } from '../common/browser'
import { errorForUser } from '../common/errors'
import { createLogger } from '../common/flow-log'
import { messageOf } from '../common/redact'
import { ACTION, exists, open } from './page-steps'
import { saveSession, shopSessions, storedState } from './shop-sessions'
import { openSignedIn, usableAccount } from './sign-in'
import { shopPage } from './sites'

/** Shops with a readable prepaid balance, and the element that shows it on their my-page. */
const DEPOSIT_SITES = {
  haimedi: 'a[href*="deposit.php"] strong',
  kaha: 'a[href*="deposit.php"] .number',
} satisfies Partial<Record<ShopKey, string>>
type DepositSite = keyof typeof DEPOSIT_SITES

const log = createLogger('카탈로그')

/** "잔액 987,000원" → "987,000" */
const parseDeposit = (text: string) => (/(\d[\d,]*) ?원/.exec(text) ?? /(\d[\d,]*)/.exec(text))?.[1]

async function readDeposit(
  page: Page,
  site: DepositSite,
  account: CatalogCredentials | null,
  signedInAs?: string,
): Promise<CatalogDepositResult> {
  const name = SHOPS[site]
  // The balance shown is that of the signed-in account, so a failed sign-in ends the reading here.
  const loggedIn = await openSignedIn(page, shopPage(site, '/main/index.php'), site, account, signedInAs)
  if (!loggedIn)
    return { success: false, loggedIn, error: `${name} 로그인이 필요합니다. 계정을 확인해 주세요.` }
  await open(page, shopPage(site, '/mypage/index.php'))
  const element = DEPOSIT_SITES[site]
  if (!(await exists(page, element)))
    return { success: false, loggedIn, error: '예치금 정보를 찾을 수 없습니다.' }
  const text = await page
    .locator(element)
    .first()
    .textContent({ timeout: ACTION })
    .catch(() => null)
  // A number before 원 wins: "3건 987,000원" gives "987,000". Text without 원 gives its first number,
  // and text without digits leads to the error below.
  const deposit = parseDeposit(text ?? '')
  if (!deposit) return { success: false, loggedIn, error: '예치금 금액을 확인하지 못했습니다.' }
  return { success: true, loggedIn, deposit, message: `${name} 예치금은 ${deposit}원입니다.` }
}

/** Reads the company's balance at a shop in a hidden browser. */
export async function runCatalogDeposit(
  credentials: CatalogCredentials | null | undefined,
  siteId: string,
): Promise<CatalogDepositResult> {
  const canRead = Object.hasOwn(DEPOSIT_SITES, siteId)
  // Without this check, the account would be sent to haimedi.
  if (!canRead && Object.hasOwn(SHOPS, siteId))
    return { success: false, error: '예치금 정보를 찾을 수 없습니다.' }
  // An ID that belongs to no shop falls back to haimedi.
  const site = canRead ? (siteId as DepositSite) : 'haimedi'
  const account = usableAccount(credentials, site)
  const keptFor = shopSessions.readStoredLoginId(site)
  // The stored session belongs to the order window, so another account must not use or replace it.
  const isOther = Boolean(account && keptFor && keptFor !== account.login_id)
  if (isOther) log('info', `${SHOPS[site]} 계정 변경 감지 — 새 계정으로 따로 로그인해 예치금을 조회합니다.`)

  let result: CatalogDepositResult
  // Does nothing until a browser exists, so the finally block can call it even if the start fails.
  let close = async () => {}
  try {
    // Another account starts without the stored session, so that it has to sign in itself.
    const { browser, context } = await openFreshBrowser({
      hidden: true,
      storageState: isOther ? undefined : storedState(site),
    })
    close = () => browser.close()
    result = await readDeposit(await context.newPage(), site, account, keptFor)
    // The login ID is passed on only after a successful reading. The session of another account is
    // not saved at all.
    if (!isOther) await saveSession(context, site, result.success ? account?.login_id : undefined)
  } catch (error) {
    log('error', `예치금 확인 오류 site=${site}: ${messageOf(error)}`)
    const fallback = '예치금 확인에 실패했습니다. 잠시 후 다시 시도해 주세요.'
    result = { success: false, error: errorForUser(error, fallback) }
  } finally {
    // An error while closing must not replace the result.
    await close().catch(() => {})
  }
  const outcome = result.success ? `완료 — 예치금은 ${result.deposit}원입니다` : `실패 — ${result.error}`
  log('info', `${SHOPS[site]} 예치금 확인 ${outcome}`)
  return result
}
