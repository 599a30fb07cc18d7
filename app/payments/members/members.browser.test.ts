/*
 * Drives the screens for CMS members in a browser and checks both what they show and what the
 * server has stored. The tests share one page and one server and run in order: later ones rely on
 * the members, accounts and withdrawals that earlier ones leave behind. Before an action,
 * server.next arranges how the next request to a route ends, with a lost response or a refusal.
 * Colleagues are played by changing records directly while a window is open. Orders to the bank
 * are counted in the journal, which shows whether a repeated request was sent twice.
 */
import { PDFDocument } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

/**
 * Shared by M-1 and by the members whom a colleague registers; status 1 is 정상등록.
 */
const member = { bank_cd: '004', id_no: '500101', hp_no: '01000001001', status: 1 }
const { page, server, open, button, field, dialog, row, notice } = await startPage({
  at: '/payment',
  // The two clients share a name but differ in birth date and phone, so a test can tell which one
  // was linked. M-2 has an agreement type but no name or account, which makes it an unfinished
  // registration.
  records: (server) => {
    const { records } = server.as()
    records.add('clients', { name: '이바다', number: '5001012000001', phone1: '01000002001', type: '비급여' })
    records.add('clients', { name: '이바다', number: '6002022000002', phone1: '01000002002', type: '비급여' })
    records.add('cms_members', {
      ...member,
      member_id: 'M-1',
      member_name: '최가람',
      account_no: '11122233344',
      account_name: '최가람',
    })
    records.add('cms_members', { member_id: 'M-2', agreement_type: '4' })
  },
})
/**
 * Reads the record on the server, so a test can check more than what the screen claims.
 */
const stored = (member_id: string) => server.as().records.first('cms_members', { member_id })
/**
 * Gives one text for each journal entry of the bank, such as "M-3 회원 등록".
 */
const ordersAtBank = () =>
  server
    .as()
    .records.list('journal', { kind: 'bank' })
    .map(({ receiver, text }) => `${receiver} ${text}`)
/**
 * Finds a place to fill in on the application by its accessible name. An exact match keeps "신청인명"
 * from finding longer names that contain it.
 */
const place = (name: string | RegExp) => page.getByRole('textbox', { name, exact: true })
// Runs once before the tests, which therefore start from the list of members.
await page.getByText('CMS 관리').click()

test('a member signs the application and is registered once, although responses are lost and the button is clicked twice', async () => {
  await button('회원 등록').click()
  const window = dialog('CMS 자동이체 회원 등록')
  // The ID of another member is refused.
  await field(/^회원 ID/).fill('M-1')
  // Moving on to the agreement type brings up the message about the ID that is already taken.
  await field(/^동의 유형/).selectOption({ label: '서면 동의서' })
  await dialog('이미 등록된 회원 ID').getByRole('button', { name: '확인' }).click()
  await field(/^회원 ID/).fill('M-3')
  await field(/^동의 유형/).selectOption({ label: '서면 동의서' })

  // Applicant and account holder are the same person here.
  for (const name of ['신청인명', '예금주명']) await place(name).fill('김하늘')
  await place('은행명').fill('국민')
  await place('계좌 번호').fill('123-456-78901')
  await place('신청인 휴대전화번호').fill('010-0000-3001')
  // Nine digits are typed key by key, but the stored ID number below has to be the six of the
  // birth date.
  await place(/생년월일/).pressSequentially('500101234', { delay: 60 })
  await button('서명').click()
  await page.getByRole('menuitem', { name: '신청인 서명' }).click()
  // The signature is drawn with raw mouse events, which need page coordinates instead of an
  // element.
  const pad = (await dialog('신청인 서명').getByLabel('서명란').boundingBox())!
  await page.mouse.move(pad.x + 50, pad.y + 50)
  await page.mouse.down()
  // The steps produce moves in between, so the pad receives a stroke and not a single jump.
  await page.mouse.move(pad.x + 250, pad.y + 150, { steps: 5 })
  await page.mouse.up()
  await button('확인').click()
  // The signature replaces the text beneath it.
  const signed = window.locator('.SignHere.signed')
  // The colour is polled because the style may change a moment after the dialog closes. Zero alpha
  // means that the text is invisible.
  await expect.poll(() => signed.evaluate((one) => getComputedStyle(one).color)).toBe('rgba(0, 0, 0, 0)')
  await button('파일 첨부').click()
  // The file name contains the member ID. The long timeout leaves room for producing the PDF.
  await window.getByText(/자동이체이용신청서_M-3.pdf/).waitFor({ timeout: 60_000 })

  // After a lost response the page cannot know whether the request took effect. The checks below
  // demand one stored agreement and one order all the same.
  server.next('POST /thebill/uploadAgreement', { lost: true })
  server.next('POST /thebill/registerMember', { lost: true })
  await button('업로드 후 다음').click()
  // The account number written with hyphens arrives in the next step as plain digits.
  await expect.poll(() => field(/^계좌번호/).inputValue()).toBe('12345678901')
  // The second click must not start another registration while the first is under way.
  await window.getByRole('button', { name: '회원 등록' }).dblclick()
  await dialog('회원 등록 완료').getByRole('button', { name: '확인' }).click()

  // The bank written as "국민" has become code 004, and the phone number has lost its hyphens.
  // Status 0 is 등록대기.
  expect(stored('M-3')).toMatchObject({
    member_name: '김하늘',
    bank_cd: '004',
    account_no: '12345678901',
    id_no: '500101',
    hp_no: '01000003001',
    status: 0,
  })
  // Comparing the whole list also rules out a second order for the same member.
  expect(ordersAtBank()).toEqual(['M-3 회원 등록'])
  const { files } = server.as()
  const agreements = files.list('cms agreement', 'M-3')
  expect(agreements).toHaveLength(1)
  const pdf = files.bytes(agreements[0].key)
  // The same 300 KB that the size check allows for a written agreement.
  expect(pdf.length).toBeLessThanOrEqual(300 * 1024)
  const pages = (await PDFDocument.load(pdf)).getPages()
  // One page of 595 by 842 points, which is A4 in portrait.
  expect(pages.map((sheet) => [sheet.getWidth(), sheet.getHeight()].map(Math.round))).toEqual([[595, 842]])
  await row('M-3').getByText('등록대기').waitFor()
}, 120_000)

test('an ID that a colleague has registered meanwhile keeps its agreement, and the application moves to another ID', async () => {
  // Saves the record directly on the server, so the open window learns of it only from a later
  // request.
  const colleague = (member_id: string) =>
    server
      .as()
      .records.save(
        'cms_members',
        { member_id },
        { ...member, member_name: '정하람', account_no: '77766655544' },
      )
  await button('회원 등록').click()
  const window = dialog('CMS 자동이체 회원 등록')
  await field(/^회원 ID/).fill('M-5')
  await field(/^동의 유형/).selectOption({ label: '서면 동의서' })
  // The same text goes into each place; what counts here is that it survives the change of ID.
  for (const name of ['신청인명', '예금주명', '은행명', '계좌 번호']) await place(name).fill('오새벽')
  // M-5 was still free when it was typed, so the conflict has to be noticed when the file is
  // attached.
  colleague('M-5')
  await button('파일 첨부').click()
  await dialog('이미 등록된 회원 ID').getByText('정하람님이').waitFor()
  await page.keyboard.press('Escape')
  // The refusal must come before the application is saved, or the colleague's member would get a
  // stranger's agreement.
  expect(server.as().records.first('cms_agreements', { member_id: 'M-5' })).toBeUndefined()
  await field(/^회원 ID/).fill('M-6')
  await field(/^동의 유형/).selectOption({ label: '서면 동의서' })
  // The text written under M-5 is still there after the change to M-6.
  await expect.poll(() => place('신청인명').textContent()).toBe('오새벽')

  // Both upload an agreement at the same moment, and the colleague registers first.
  await field(/^동의 유형/).selectOption({ label: '녹취' })
  // The file is set directly on the input, without a file dialog. One byte is enough, because the
  // name and type make it a recording.
  await window
    .locator('input[type=file]')
    .setInputFiles({ name: 'a.mp3', mimeType: 'audio/mpeg', buffer: Buffer.from('a') })
  await button('업로드 후 다음').click()
  // A recording supplies no fields, so the first attempt stops at the missing bank, and the form
  // is then filled in by hand.
  await window.getByRole('button', { name: '회원 등록' }).click()
  await window.getByText('은행을 선택해주세요.').waitFor()
  await window.getByLabel(/^회원명/).fill('오새벽')
  await window.getByLabel(/^은행/).selectOption({ label: '국민은행 (004)' })
  await window.getByLabel(/^계좌번호/).fill('33322211100')
  await window.getByLabel(/^생년월일/).fill('500101')
  await window.getByLabel(/^휴대폰번호/).fill('010-0000-2002')
  // The colleague takes M-6 after the upload but before the registration, so the conflict shows up
  // at the last step.
  colleague('M-6')
  await window.getByRole('button', { name: '회원 등록' }).click()
  // The upload had already happened, so the message has to say whose agreement it has replaced.
  await dialog('회원 등록 실패').getByText('정하람(M-6) 회원의 동의서가 여기서 올린 파일로').waitFor()
  await page.keyboard.press('Escape')
  await field(/^회원 ID/).fill('M-7')
  // Neither the file nor the fields are entered again for M-7; the window must have kept both.
  await button('업로드 후 다음').click()
  await window.getByRole('button', { name: '회원 등록' }).click()
  await dialog('회원 등록 완료').getByRole('button', { name: '확인' }).click()
  expect(stored('M-7')).toMatchObject({ member_name: '오새벽', account_no: '33322211100' })
  // Removes the three members again. The later status check counts three failures, which are M-1,
  // M-2 and M-3.
  for (const id of ['M-5', 'M-6', 'M-7']) server.as().records.remove('cms_members', { member_id: id })
}, 120_000)

test('a member whom a colleague has completed meanwhile keeps the agreement', async () => {
  await row('M-2').getByText('M-2').click()
  const window = dialog('CMS 자동이체 회원 등록')
  // An unfinished member opens at the second step, so the test goes back to reach the upload.
  await window.getByRole('button', { name: '이전' }).click()
  await window
    .locator('input[type=file]')
    .setInputFiles({ name: 'a.mp3', mimeType: 'audio/mpeg', buffer: Buffer.from('a') })
  const { records, files } = server.as()
  const { id } = stored('M-2')!
  // The member is completed after the window was opened, so the window still shows old data.
  records.change('cms_members', id, { ...member, member_name: '정하람', account_no: '77766655544' })
  await button('업로드 후 다음').click()
  await dialog('이미 등록된 회원').getByText('정하람(M-2)').waitFor()
  // An empty list proves that the upload was refused before a file was stored.
  expect(files.list('cms agreement', 'M-2')).toEqual([])
  // The first Escape closes the message and the second the window, which asks because a file is
  // still chosen.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await dialog('저장하지 않고 닫을까요?').getByRole('button', { name: '닫기' }).click()
  await window.waitFor({ state: 'detached' })
  // Clears the name and account again, since the following tests need M-2 as an unfinished member.
  records.change('cms_members', id, { member_name: '', account_no: '', status: 0 })
})

test('an application that could not be read can be loaded again', async () => {
  const written = { applicant_name: '오새벽', holder_name: '오새벽', account_no: '12312312312' }
  // The application exists on the server before the window opens, so the refused request is the
  // one thing that hides it.
  server.as().records.add('cms_agreements', { member_id: 'M-2', ...written })
  server.next('GET /thebill/getAgreementForm', { refused: 500 })
  await row('M-2').getByText('M-2').click()
  const window = dialog('CMS 자동이체 회원 등록')
  await window.getByText('확인하지 못했습니다').waitFor()
  await window.getByRole('button', { name: '다시 시도' }).click()
  // The retry must fill in the fields as well as remove the error.
  await expect.poll(() => field(/^계좌번호/).inputValue()).toBe('12312312312')
  // Nothing was typed, so no question is asked.
  await page.keyboard.press('Escape')
  await window.waitFor({ state: 'detached' })
  // Without this, the next test would find a filled application for M-2.
  server.as().records.remove('cms_agreements', { member_id: 'M-2' })
})

test('an account stays with the person under whose name it was entered', async () => {
  await row('M-2').click()
  const window = dialog('CMS 자동이체 회원 등록')
  await window.getByText('동의서만 등록되어 있고').waitFor()
  await window.getByLabel(/^회원명/).fill('이바다')
  await window.getByLabel(/^계좌번호/).fill('99988877766')
  // The name changes after the account was entered, so the account may belong to the earlier
  // person.
  await window.getByLabel(/^회원명/).fill('박새봄')
  // Leaving the name field brings up the question; while typing, the name would still be
  // incomplete.
  await window.getByLabel(/^계좌번호/).focus()
  const question = dialog('같은 분인가요?')
  await question.getByText('이바다님의 것입니다').waitFor()
  await question.getByRole('button', { name: '다른 분 (비우기)' }).click()
  await expect.poll(() => window.getByLabel(/^계좌번호/).inputValue()).toBe('')

  // Of two clients with the same name, the chosen one is linked.
  await window.getByLabel(/^주문서 연결/).click()
  await page.getByPlaceholder('이름 또는 연락처로 검색').fill('이바다')
  // The birth date in the label tells the two clients apart; this one has the phone number ending
  // in 2002.
  await page.getByRole('button', { name: /^이바다 600202/ }).click()

  // The user is asked, because another member has the same account.
  await window.getByLabel(/^은행/).selectOption({ label: '국민은행 (004)' })
  // The account number of M-1 from the records at the start.
  await window.getByLabel(/^계좌번호/).fill('11122233344')
  await window.getByLabel(/^생년월일/).fill('500101')
  await window.getByLabel(/^휴대폰번호/).fill('010-0000-2002')
  await window.getByRole('button', { name: '회원 등록' }).click()
  await dialog('계좌를 확인해주세요').getByText('최가람(M-1)').waitFor()
  await page.keyboard.press('Escape')
  // A different account number lets the registration through without the question.
  await window.getByLabel(/^계좌번호/).fill('99988877766')
  await window.getByRole('button', { name: '회원 등록' }).click()
  await dialog('회원 등록 완료').getByRole('button', { name: '확인' }).click()
  // No account holder was typed, so the member's name is stored in its place.
  const { client_id, hp_no, account_name } = stored('M-2')!
  expect([hp_no, account_name]).toEqual(['01000002002', '박새봄'])
  // Follows the stored link to the client, since the name alone would fit both.
  expect(server.as().records.get('clients', client_id)).toMatchObject({ phone1: '01000002002' })

  // The upload has stored the agreement, so the window closes without a question.
  await row('M-2').click()
  await window.getByRole('button', { name: '이전' }).click()
  await window
    .locator('input[type=file]')
    .setInputFiles({ name: 'b.mp3', mimeType: 'audio/mpeg', buffer: Buffer.from('b') })
  await button('업로드 후 다음').click()
  // The message appears and goes away by itself, without a click.
  await dialog('동의서 업로드 완료').waitFor()
  await dialog('동의서 업로드 완료').waitFor({ state: 'hidden' })
  // A single Escape has to be enough here, unlike in the test where the upload was refused.
  await page.keyboard.press('Escape')
  await window.waitFor({ state: 'hidden' })
})

test('a refusal by the bank is reported and changes nothing', async () => {
  // The refusal arrives with HTTP status 200, so the page has to read the reply to notice it.
  const no = { refused: 200, reply: { message: '은행 점검 중입니다.' } }
  server.next('DELETE /thebill/deleteMember', no)
  await row('M-1').getByRole('button', { name: '해지' }).click()
  await dialog('회원 해지').getByRole('button', { name: '해지' }).click()
  await dialog('해지 실패').getByText('은행 점검 중입니다.').waitFor()
  await page.keyboard.press('Escape')
  server.next('PUT /thebill/memberRecipients', no)
  await row('M-1').getByRole('button', { name: '미연결' }).click()
  await page.getByRole('button', { name: /^이바다 500101/ }).click()
  await notice('환자 연결 실패').waitFor()
  // The button must still say 미연결, so the list has not kept the link that failed.
  await row('M-1').getByRole('button', { name: '미연결' }).waitFor()
  // Status 1 means that the membership goes on. A missing client ID is treated like null.
  expect([stored('M-1')!.status, stored('M-1')!.client_id ?? null]).toEqual([1, null])

  server.next('GET /thebill/getMemberStatus', no)
  await button('회원 등록 상태 ⟳').click()
  // The notice counts M-1, M-2 and M-3, the members left in the list.
  await notice('0건 확인, 3건 실패').waitFor()
})

test('the demo login changes nothing at the bank', async () => {
  // Passed as text, the import runs in the browser and yields the module instance that the page
  // itself uses.
  const core = await page.evaluateHandle<any>(`import('/core/index.ts')`)
  const setUser = (id: string) => core.evaluate(({ $globalState }, id) => void ($globalState.id = id), id)
  const refuse = () => dialog('시연용 계정').getByRole('button', { name: '확인' }).click()
  // Taken before the login changes, to be compared with the state after the three refused actions.
  const before = [stored('M-1'), ordersAtBank()]
  await setUser('test')
  await row('M-1').getByRole('button', { name: '해지' }).click()
  await refuse()
  await row('M-1').getByRole('button', { name: '수정' }).click()
  await field(/^휴대폰번호/).fill('010-0000-9999')
  await button('일반정보 저장').click()
  await refuse()
  // Contact and account data are saved by separate buttons, so each needs its own refusal.
  await dialog('CMS 회원 정보 수정').getByText('금융정보 (계좌)').click()
  await field(/^계좌번호/).fill('99999999999')
  await button('금융정보 저장').click()
  await refuse()
  await page.keyboard.press('Escape')
  await dialog('저장하지 않고 닫을까요?').getByRole('button', { name: '닫기' }).click()
  // Covers both sides: the stored member is the same, and the journal has no new order.
  expect([stored('M-1'), ordersAtBank()]).toEqual(before)
  // The following tests change data and need the ordinary user again.
  await setUser('admin')
})

test('a withdrawal registered in another window appears in the list of members', async () => {
  await row('M-1').getByText('출금 기록 없음').waitFor()
  // Asks the server for a permitted withdrawal day, so the test does not depend on the day it
  // runs.
  const { body } = await server.ask('GET /thebill/getScheduleInfo', {}, 'admin')
  await open('cms-withdrawal')
  const window = dialog('CMS 출금 관리')
  await window.getByLabel(/^회원 선택/).selectOption({ label: '최가람 (M-1)' })
  await window
    .getByRole('textbox', { name: /^출금일/ })
    .first()
    .fill(body.data.withdraw.dates[0].date)
  await window.getByRole('textbox', { name: /^출금 금액/ }).fill('30000')
  // Enter in the amount field submits the form.
  await page.keyboard.press('Enter')
  await dialog('출금 등록 완료').getByRole('button', { name: '확인' }).click()
  await page.keyboard.press('Escape')
  // The list was not reloaded by the test, so it must have picked up the new withdrawal by itself.
  // The last test needs this withdrawal too.
  await row('M-1').getByText('대기').waitFor()
})

test('a new account is sent to the bank once, and only after a question', async () => {
  await row('M-1').getByRole('button', { name: '수정' }).click()
  const window = dialog('CMS 회원 정보 수정')
  await window.getByText('금융정보 (계좌)').click()
  // The space and the hyphens must be gone from the stored number, which the last test compares as
  // 5556667778.
  await window.getByLabel(/^계좌번호/).fill(' 555-666-7778')
  server.next('POST /thebill/modifyMember', { lost: true })
  await button('금융정보 저장').click()
  await dialog('계좌 정보를 수정할까요?').getByRole('button', { name: '수정' }).click()
  await row('M-1').getByText('5556667778').waitFor()
  // A changed account has to be accepted by the bank again, so the member goes back to waiting.
  await row('M-1').getByText('등록대기').waitFor()
  // The journal also holds orders from earlier tests, so the count is limited to this one.
  expect(ordersAtBank().filter((order) => order === 'M-1 계좌 변경')).toHaveLength(1)
})

test('a photographed agreement is shrunk to the limit', async () => {
  // Random noise hardly compresses, so the JPEG is sure to exceed 300 KB (307,200 bytes). The code
  // returns plain values because a File cannot be passed out of the page.
  const photo = await page.evaluate(`(async () => {
    const { withSmallPhoto } = await import('/payments/members/agreement-file.ts')
    const canvas = new OffscreenCanvas(1500, 1000)
    const noise = Uint8ClampedArray.from({ length: 4 * 1500 * 1000 }, () => Math.random() * 256)
    canvas.getContext('2d').putImageData(new ImageData(noise, 1500), 0, 0)
    const photo = await canvas.convertToBlob({ type: 'image/jpeg' })
    const { name, size } = await withSmallPhoto(new File([photo], '동의서.jpeg', { type: photo.type }))
    return { name, isLarge: photo.size > 307200, isSmall: size <= 307200 }
  })()`)
  // The extension changes from .jpeg to .jpg along with the new content.
  expect(photo).toEqual({ name: '동의서.jpg', isLarge: true, isSmall: true })
})

test('a membership ended by a colleague stays ended, and the question before ending one names pending withdrawals', async () => {
  const { records } = server.as()
  const { id } = stored('M-1')!
  const setStatus = (status: number) => records.change('cms_members', id, { status })
  // The change of account left M-1 waiting, so it is first made a registered member again.
  setStatus(1)
  await row('M-1').getByRole('button', { name: '해지' }).click()
  // The withdrawal of 30,000 won was registered by an earlier test.
  await dialog('회원 해지').getByText('30,000원 · 대기').waitFor()
  await page.keyboard.press('Escape')

  await row('M-1').getByRole('button', { name: '수정' }).click()
  const window = dialog('CMS 회원 정보 수정')
  await window.getByText('금융정보 (계좌)').click()
  await window.getByLabel(/^계좌번호/).fill('1112223334')
  await button('금융정보 저장').click()
  await dialog('계좌 정보를 수정할까요?').waitFor()
  // The membership ends while the question is open, so a check made before the question would come
  // too early.
  setStatus(3)
  await dialog('계좌 정보를 수정할까요?').getByRole('button', { name: '수정' }).click()
  await dialog('수정 실패').getByText('해지된 회원은').waitFor()
  // The account number is still the one from the earlier change, so the refused number was not
  // stored.
  expect(stored('M-1')).toMatchObject({ status: 3, account_no: '5556667778' })
})
