/*
 * Walks through the menu, the notification centre and the company switch by keyboard, with the
 * orders and the shared company prepared by requests beforehand. The one test is a single sequence
 * in which the unread count goes from 2 to 1 by a deletion and must stay so after a new sign-in
 * and after switching companies back and forth.
 */
import { expect, test } from 'vitest'
import type { Program } from './program'
import { startProgram } from './start-program'

/** The header, used by keyboard. */
const { program, page } = await startProgram({ prepare: createNotifications })

async function createNotifications({ ask }: Program) {
  for (const [name, days] of [
    ['가나다', 7],
    ['라마바', 14],
  ] as const) {
    const order = { name, phone1: '01000001234', oxygen_end: inDays(days), auto_send: 1, delivery_status: 1 }
    await ask('POST /order', { ...order, orderdate: inDays(0), products: [] })
  }
  // The request is made as admin2 and approved by the default user, so both sides of the sharing
  // are played here.
  await ask('POST /registerSharedCompany', { search_term: '한빛메디케어' }, 'admin2')
  const { data } = await ask('GET /getShareRequests')
  await ask('POST /approveShareRequest', { request_num: data.incoming[0].num })
}

/**
 * The sv-SE locale writes dates as YYYY-MM-DD. The zone matters: at 20:00 UTC on 1 March it is
 * already 2 March in Seoul, so inDays(7) gives 9 March.
 */
function inDays(days: number) {
  return new Date(Date.now() + days * 86_400_000).toLocaleDateString('sv-SE', { timeZone: 'Asia/Seoul' })
}
const focused = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label'))
const seen = () => page.evaluate(() => document.body.innerText)

test('menus, notifications and company switch; a company does not see data of the other', async () => {
  // The name includes the count, so this locator stops matching after the deletion. Later steps
  // use a shorter pattern or the new count.
  const bell = page.getByRole('button', { name: /^알림, 읽지 않음 2건/ })
  await bell.waitFor()

  // Menu
  await page.getByRole('link', { name: '고객 응대' }).focus()
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Enter')
  await page.waitForURL('**/#/claim')
  expect(await page.locator('.MenuItem[aria-current=page]').innerText()).toBe('청구 관리')

  // Notifications
  await bell.focus()
  await page.keyboard.press('Enter')
  const centre = page.getByRole('dialog', { name: '알림 센터' })
  const notice = centre.locator('.Message', { hasText: '가나다님에게' })
  await notice.getByRole('button', { name: '메시지 삭제' }).press('Enter')
  await notice.waitFor({ state: 'detached' })
  // The focus must go to the delete button of the remaining notification and not get lost with the
  // removed one.
  expect(await focused()).toBe('메시지 삭제')
  await page.keyboard.press('Escape')
  await centre.waitFor({ state: 'detached' })
  expect(await focused()).toMatch(/^알림/)

  // A deleted notification does not return after the next sign-in.
  await page.getByRole('button', { name: '로그아웃' }).press('Enter')
  await page.waitForURL('**/#/login')
  await program.signIn()
  await page.getByRole('button', { name: '알림, 읽지 않음 1건' }).press('Enter')
  // Waiting for the other notification first proves that the list is loaded. Otherwise the check
  // for the missing name could pass on an empty list.
  await centre.getByText('라마바님에게').waitFor()
  expect(await centre.innerText()).not.toContain('가나다')

  // Company switch
  await page.getByRole('button', { name: '새롬의료기' }).press('Enter')
  await page.getByRole('button', { name: '새롬의료기', pressed: true }).waitFor()
  await page.getByRole('button', { name: '계정 정보' }).press('Enter')
  await page.getByRole('dialog', { name: '계정 정보' }).getByText('새롬의료기').waitFor()
  await page.getByRole('button', { name: /^알림/ }).press('Enter')
  // The empty notice has to appear before the page is searched for names of the other company, for
  // the same reason.
  await centre.getByText('새로운 알림이 없습니다').waitFor()
  expect(await seen()).not.toMatch(/가나다|라마바/)
  await page.getByRole('button', { name: '한빛메디케어' }).press('Enter')
  await page.getByRole('button', { name: '한빛메디케어', pressed: true }).waitFor()
  await page.getByRole('button', { name: '알림, 읽지 않음 1건' }).waitFor()
}, 120_000)
