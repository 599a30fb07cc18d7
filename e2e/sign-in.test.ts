/*
 * Drives a started program from the first message to the order page, mostly by keyboard, and
 * checks what then shows on screen, in the route, in `localStorage` and on the disk. The helpers
 * work on the module-wide `program`, so a test must assign it before calling them, and a restart
 * replaces it there. `read` closes one message at a time, so the order of its calls is the order
 * in which the messages must appear. Only the first test passes `userData`, because its second
 * start has to find what the first one stored.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, expect, test } from 'vitest'
import { eventually, Program } from './program'

/** The login page, used by keyboard. */
const userData = mkdtempSync(join(tmpdir(), 'sign-in-'))
let program: Program

// The `?.` covers a first start that failed before `program` was assigned.
afterEach(() => program?.close())
afterAll(() => rmSync(userData, { recursive: true, force: true }))

const message = (text: string) => program.page.locator('.MessageDialog', { hasText: text })
/**
 * Expects exactly one message on the page, so a duplicate or a second message fails the test here.
 */
async function read(text: string) {
  await message(text).waitFor()
  expect(await program.page.locator('.MessageDialog').count()).toBe(1)
  // Its button takes the focus a moment after the last key.
  await message(text).locator('button:focus').waitFor()
  await program.page.keyboard.press('Enter')
  // Waiting for the removal keeps the next keys out of the closing message and lets the next
  // `read` count from zero.
  await message(text).waitFor({ state: 'detached' })
}
const type = async (...keys: string[]) => {
  for (const key of keys) {
    // A capital letter followed by word characters is a key name: 'Tab' is pressed, while 'admin',
    // '박도윤' and '010-0001-0002' are inserted as text. A text like 'Admin' would therefore be
    // pressed as a key.
    if (/^[A-Z]\w+$/.test(key)) await program.page.keyboard.press(key)
    else await program.page.keyboard.insertText(key)
  }
}
const idField = () => program.page.getByPlaceholder('아이디 입력')
const passwordField = () => program.page.getByPlaceholder('비밀번호 4자리 이상 입력')
const route = () => program.page.evaluate(() => location.hash)

test('the user stays signed in after a restart; signing out leaves no data for the next user', async () => {
  program = await Program.start({ userData })
  await read('시연용 서버입니다')
  await type('Enter')
  await read('계정과 비밀번호를 입력해주세요.')
  await type('admin', 'Tab', 'wrong', 'Enter')
  await read('아이디 또는 비밀번호가 일치하지 않습니다.')
  expect(await idField().inputValue()).toBe('admin')
  // The wrong password is selected: typing replaces it.
  await type('corvanta', 'Tab', 'Space', 'Enter')
  await read('환영합니다!')
  await program.page.waitForURL('**/#/order')
  await program.close()

  program = await Program.start({ userData })
  await program.page.waitForURL('**/#/order')
  // Taken before the sign-out, because the secret inside is tried again afterwards.
  const kept = await program.page.evaluate(() => JSON.stringify({ ...localStorage }))
  expect(kept).toContain('한빛메디케어')
  expect(kept).not.toContain('demo-only')

  await program.page.evaluate(() =>
    window.DesktopBridge!.printDocument({ htmlContent: '<title>한지우 서류</title>', options: {} }),
  )
  const reveal = (secret: string) =>
    program.page.evaluate((secret) => window.DesktopBridge!.revealSecrets([secret]), secret)
  // `userInfo` is a JSON string inside the JSON of the whole storage, hence the two parses. The
  // encrypted part of the field follows its first colon.
  const secret: string = JSON.parse(JSON.parse(kept).userInfo).company_certificate_pw.split(':')[1]
  // Proves that the secret can be decrypted now, so the empty result after the sign-out is an
  // effect of signing out.
  expect(await reveal(secret)).toEqual(['demo-only'])
  await program.page.getByRole('button', { name: '로그아웃' }).click()
  await program.page.waitForURL('**/#/login')
  await read('시연용 서버입니다')
  expect(await idField().inputValue()).toBe('admin')
  // Printing leaves only the choices of the print dialog.
  const printed = () => readdirSync(join(userData, 'windows/Default'))
  // An array with the single entry 'Preferences' turns into exactly that string; one more file
  // would add a comma and keep the wait going.
  await eventually(() => String(printed()) === 'Preferences', 'the removal of the printed documents')
  // Secrets that are still on the disk can't be decrypted any more.
  expect(await reveal(secret)).toEqual([''])
  await program.signIn('admin2')
  await program.page.waitForURL('**/#/order')
  const seen = await program.page.evaluate(
    () => document.body.innerText + JSON.stringify({ ...localStorage }),
  )
  expect(seen).toContain('새롬의료기')
  expect(seen).not.toMatch(/한빛메디케어|한지우/)
}, 120_000)

test('a forgotten id is found and a new password opens the account', async () => {
  program = await Program.start()
  await read('시연용 서버입니다')
  await program.page.getByRole('button', { name: '아이디 찾기' }).press('Enter')
  await type('박도윤', 'Enter')
  await read('휴대폰번호를 입력해주세요.')
  await type('010-0001-0002', 'Enter')
  await program.page.getByText('조회 결과 (1건)').waitFor()
  await program.page.locator('.DialogCard', { hasText: 'staff' }).waitFor()
  await type('Escape')

  await program.page.getByRole('button', { name: '비밀번호 찾기' }).press('Enter')
  await type('staff', 'Tab', '박도윤', 'Tab', '01000010009', 'Enter')
  await read('일치하는 계정을 찾을 수 없습니다.')
  // Only the phone number is corrected; the id and the name must still be in the form.
  await program.page.getByLabel('휴대폰번호').fill('010-0001-0002')
  await type('Enter')
  // Without `exact`, the label '새 비밀번호 확인' would match as well.
  await program.page.getByLabel('새 비밀번호', { exact: true }).waitFor()
  await type('next', 'Tab', 'other', 'Enter')
  await read('비밀번호가 일치하지 않습니다.')
  await program.page.getByLabel('새 비밀번호 확인').fill('next')
  await type('Enter')
  await read('비밀번호가 성공적으로 변경되었습니다.')
  await program.signIn('staff', 'next')
  await expect.poll(route).toBe('#/order')
}, 120_000)

test('a super administrator enters a company; an unreachable server is reported once', async () => {
  program = await Program.start()
  await read('시연용 서버입니다')
  await type('super', 'Tab', 'corvanta', 'Enter')
  await program.page.getByText(/총 \d개 사업소/).waitFor()
  await expect.poll(route).toBe('#/login')
  // The choice of the company must survive a reload, since the next step uses it without another
  // sign-in.
  await program.page.evaluate(() => location.reload())
  await program.page.getByPlaceholder(/^사업소명/).fill('대전')
  await type('Enter')
  await program.page.getByText('총 1개 사업소').waitFor()
  await program.page.getByRole('button', { name: '진입' }).click()
  await program.page.getByText('새롬의료기 진입 중').waitFor()
  await program.close()

  program = await Program.start({ settings: { server: 'http://127.0.0.1:9' } })
  await idField().fill('admin')
  await passwordField().fill('corvanta')
  await type('Enter')
  await read('서버 오류로 인해 로그인에 실패했습니다.')
  // The password stays in the field, so the user can try again without typing it.
  expect(await passwordField().inputValue()).toBe('corvanta')
}, 120_000)
