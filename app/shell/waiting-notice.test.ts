// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { $dialog, $notify, ask, dialogRequests, isOutcomeUnknown, showFailure } from '@/core'
import { dismissAllLayers } from '@/core/dialogs/layers'
import { OUTCOME_UNKNOWN } from '@/core/http/error'
import { editKey } from '@/core/http/waiting'
import { globalMessageSystem } from '@/core/dialogs/message-centre'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { DialogCard, UiButton, useForm } from './ui'
import DialogHost from './ui/dialogs/DialogHost.vue'
import WaitingNotice from './WaitingNotice.vue'

const silent = { silent: true } as const
/**
 * A missing element reads the same as one without text, so a hidden notice and an empty one pass
 * the same check.
 */
const text = (selector: string) => document.querySelector(selector)?.textContent ?? ''
/**
 * The whole trimmed label must match, so '해지' does not find '해지하기'. When several buttons share a
 * label, the last in the document wins.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].findLast(({ textContent }) => textContent?.trim() === name)!
/**
 * The 50 ms let promises and short timers settle after the click. They also count towards the
 * waiting times that the tests check.
 */
const press = async (name: string) => {
  button(name).click()
  await vi.advanceTimersByTimeAsync(50)
}
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)
const escape = async () => {
  document.body.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }),
  )
  await vi.advanceTimersByTimeAsync(50)
}
const notifications = () =>
  globalMessageSystem.messages.map(({ type, title, text }) => `${type}: ${title}, ${text}`)

/** Responds when the test says so. */
let respond: (failure?: Error) => void
/**
 * Each request that reaches this handler replaces `respond`, which therefore answers only the
 * latest one. A test with two open requests must keep the earlier function, as `respondToSave`
 * does.
 */
const late = () =>
  new Promise<object>((resolve, reject) => {
    respond = (failure) => (failure ? reject(failure) : resolve({ data: [] }))
  })
let sent: ReturnType<typeof fakeServer>
let mounted: ReturnType<typeof mount>[]
const show = (component: any) => mounted.push(mount(component, { attachTo: document.body }))

beforeEach(() => {
  // The clock is replaced before anything is mounted, so that timers started by the components
  // obey `pass`.
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  globalMessageSystem.setUserId('kim')
  globalMessageSystem.clearAllMessages()
  // A new server for each test, so the counts of `sent` start at zero.
  sent = fakeServer({
    'DELETE /thebill/deleteMember': late,
    'GET /thebill/getCmsWithdrawals': late,
    'PUT /updateFeedback/:id': late,
  })
  mounted = []
  show(WaitingNotice)
  show(DialogHost)
})
afterEach(async () => {
  // Lets remaining work run out while the clock is still fake; real timers return only once
  // everything is unmounted.
  await pass(1)
  dismissAllLayers()
  mounted.forEach((wrapper) => wrapper.unmount())
  vi.useRealTimers()
})

/**
 * The error of the latest failed `terminate`. It lets a test examine the second attempt while the
 * first is still waiting.
 */
let shownFailure: unknown
async function terminate() {
  const answer = await $dialog.confirm({ title: '회원 해지', text: '김하늘 회원을 해지할까요?', ok: '해지' })
  if (answer !== 'ok') return
  try {
    await ask('DELETE /thebill/deleteMember', { memberId: 'M1' }, silent)
    await $dialog.alert('success', '완료', '회원이 해지되었습니다.')
  } catch (error) {
    shownFailure = error
    await showFailure(error, '해지 실패', '회원을 해지하지 못했습니다.')
  }
}

test.each([
  [undefined, 'success: 완료, 회원이 해지되었습니다.'],
  [refusal(409, '출금이 남아 있습니다.'), 'error: 해지 실패, 출금이 남아 있습니다.'],
  [networkError(), `warning: 처리 결과를 확인해주세요, ${OUTCOME_UNKNOWN}`],
])('a write that the user leaves is sent once and reports its outcome (%s)', async (failure, outcome) => {
  show(() => h(UiButton, { onClick: terminate }, () => '해지하기'))
  await press('해지하기')
  // Time spent on the question is not waiting for the server: after these 30 s the notice still
  // counts from the click on '해지'. That gives 0.05 + 9 + 0.05 + 2 = 11.1 s, shown as 11.
  await pass(30)
  await press('해지')
  await pass(9)
  await escape()
  expect(text('.WaitingNotice')).toBe('')
  await pass(2)
  expect(text('.WaitingNotice')).toContain('회원 해지: 서버 응답을 기다리고 있습니다 (11초)')
  await press('나중에 알림 받기')
  expect([text('.WaitingNotice'), notifications()]).toEqual(['', []])

  await press('해지하기')
  await press('해지')
  expect(text('.MessageDialog')).toContain('같은 작업이 아직 처리 중입니다.')
  // Callers keep their notes of the one in progress.
  expect(isOutcomeUnknown(shownFailure)).toBe(true)
  await press('확인')
  // The second attempt was refused before it reached the server, so only the first deletion was
  // sent.
  expect(sent).toHaveLength(1)

  // Settles the first request. Where no repeat follows, the second call below meets a settled
  // promise and does nothing, so all three rows can share these steps.
  respond(failure)
  await pass(1)
  // A deletion without a response is repeated.
  respond(failure)
  await pass(1)
  expect([notifications(), dialogRequests.length]).toEqual([[outcome], 0])
})

test('a read can be left at once: nothing that follows from it is asked or sent', async () => {
  async function check() {
    const busy = $dialog.busy('출금 확인 중...')
    // The failure is swallowed on purpose: `check` would carry on to the question and the
    // deletion, and the test shows that neither happens.
    await ask('GET /thebill/getCmsWithdrawals', {}, silent).catch(() => {})
    busy.close()
    await terminate()
    await ask('DELETE /thebill/deleteMember', { memberId: 'M1' }, silent).catch(() => {})
  }
  show(() => h(UiButton, { onClick: check }, () => '확인하기'))
  await press('확인하기')
  await pass(1)
  expect(dialogRequests).toHaveLength(1)
  // One second is enough here, whereas the deletion above still showed no notice after Escape at
  // nine.
  await escape()
  respond()
  await pass(1)
  expect([dialogRequests.length, sent.length]).toEqual([0, 1])
})

test('requests of timers and of opening pages raise no notice', async () => {
  const load = () => void ask('GET /thebill/getCmsWithdrawals', {}, silent)
  const page = ref(false)
  // Loads during setup, as a page does when it opens. Although a click opened it, the request must
  // not count as the user's.
  const Page = defineComponent(() => (load(), () => h('p')))
  show(() => [h(UiButton, { onClick: () => (page.value = true) }, () => '열기'), page.value && h(Page)])
  await press('열기')
  // This one starts from a timer, with no click behind it. Both requests then stay open well past
  // the 11 s at which other tests see a notice.
  setTimeout(load, 1000)
  await pass(20)
  expect([sent.length, text('.WaitingNotice')]).toEqual([2, ''])
})

test('a window that saves can be closed once the user has left the save', async () => {
  const open = ref(true)
  const Window = defineComponent(() => {
    const form = useForm({
      fields: { readStatus: 0 as 0 | 1 },
      save: (fields) => ask('PUT /updateFeedback/:id', { id: 1, ...fields }, silent),
      failed: '저장하지 못했습니다.',
    })
    const close = () => (open.value = false)
    return () =>
      h(DialogCard, { show: true, title: '의견', form, 'onUpdate:show': close }, () =>
        h('button', { type: 'button', onClick: () => (form.fields.readStatus = 1) }, '읽음'),
      )
  })
  show(() => open.value && h(Window))
  await flushPromises()
  await press('읽음')
  await press('저장')
  await pass(5)
  await escape()
  // At about 5 s Escape neither closes the window nor asks anything, because the save is still
  // under way.
  expect([open.value, dialogRequests.length]).toEqual([true, 0])
  await pass(6)
  expect(text('.WaitingNotice')).toContain('의견 · 저장')
  // Once the notice is shown, Escape asks first, since a failed save would lose the input. Closing
  // does not cancel the request, whose result is still notified.
  await escape()
  expect(text('.MessageDialog')).toContain('실패하면 입력한 내용이 사라집니다.')
  await press('닫기')
  expect(open.value).toBe(false)
  respond()
  await pass(1)
  expect(notifications()).toEqual(['success: 의견 · 저장, 처리가 완료되었습니다.'])
})

test('a run that pauses between its requests reports only its end', async () => {
  async function run() {
    const busy = $dialog.busy('발행 중...')
    await ask('DELETE /thebill/deleteMember', { memberId: 'M1' }, silent)
    await new Promise((resolve) => setTimeout(resolve, 5000))
    busy.close()
    await $dialog.alert('error', '발행 실패', '1건을 발행하지 못했습니다.')
  }
  show(() => h(UiButton, { onClick: run }, () => '발행'))
  await press('발행')
  await pass(11)
  await press('나중에 알림 받기')
  respond()
  // Four seconds into the pause of five: the deletion has succeeded, but the run hasn't ended, so
  // nothing is reported. Four more seconds pass its end, and its closing alert arrives as the
  // notification.
  await pass(4)
  expect(notifications()).toEqual([])
  await pass(4)
  expect([notifications(), dialogRequests.length]).toEqual([
    ['error: 발행 실패, 1건을 발행하지 못했습니다.'],
    0,
  ])
})

test('the notification of a background run does not replace that of a save that the user has left', async () => {
  async function save() {
    const busy = $dialog.busy('저장 중...')
    await ask('DELETE /thebill/deleteMember', { memberId: 'M1' }, silent).catch(() => {})
    busy.close()
  }
  async function claim() {
    await ask('PUT /updateFeedback/:id', { id: 1, readStatus: 1 }, silent)
    $notify('success', '청구 완료')
  }
  show(() => h(UiButton, { onClick: save }, () => '저장'))
  await press('저장')
  // Kept because the request of `claim` will replace `respond`.
  const respondToSave = respond
  await pass(11)
  await press('나중에 알림 받기')
  // Started by a timer, so that the run doesn't belong to the click on '저장'.
  setTimeout(claim)
  await pass(1)
  respond()
  await pass(1)
  respondToSave(refusal(409, '출금이 남아 있습니다.'))
  await pass(1)
  // `save` swallows its error and shows nothing, yet the refusal is reported under the button's
  // label. The later notification comes first.
  expect(notifications()).toEqual(['error: 저장, 출금이 남아 있습니다.', 'success: 청구 완료, '])
})

test('work of the host after a read cannot be left, and its result is stored', async () => {
  async function register() {
    const busy = $dialog.busy('등록 중...')
    const reply = ask('GET /thebill/getCmsWithdrawals', {}, silent)
    respond()
    await reply
    await new Promise((resolve) => setTimeout(resolve, 1000))
    busy.close()
    await ask('PUT /updateFeedback/:id', { id: 1, readStatus: 1 }, silent)
  }
  show(() => h(UiButton, { onClick: register }, () => '등록'))
  await press('등록')
  // The read has been answered and only the pause of one second is running, so Escape must leave
  // the busy dialog open.
  await escape()
  expect(dialogRequests).toHaveLength(1)
  await pass(1)
  expect(sent).toHaveLength(2)
  // Answers the second request, so that it doesn't stay open after the test.
  respond()
})

test('what follows a dialog is done even if the user has left it while it stored', async () => {
  const check = () => ask('DELETE /thebill/deleteMember', { memberId: 'M1' }, silent).then(() => null)
  const answer = vi.fn()
  const open = () => $dialog.prompt({ title: '메모', value: '해지', ok: '저장', check }).then(answer)
  show(() => h(UiButton, { onClick: open }, () => '열기'))
  await press('열기')
  await press('저장')
  await pass(11)
  await escape()
  // The prompt is gone, but its caller hears nothing until the request made by `check` is
  // answered.
  expect([dialogRequests.length, answer.mock.calls]).toEqual([0, []])
  respond()
  await pass(1)
  expect(answer.mock.calls).toEqual([['해지']])
})

test.each([true, false])(
  'Escape does not end a download of a window (the window can close: %s)',
  async (canClose) => {
    const open = ref(true)
    const saved = vi.fn()
    const download = () => ask('GET /thebill/getCmsWithdrawals', {}, silent).then(saved)
    const Window = () =>
      h(
        DialogCard,
        {
          show: true,
          title: '양식',
          // False keeps the window open on Escape. The download must finish in both cases, unlike
          // the read behind a busy dialog.
          beforeClose: () => canClose,
          'onUpdate:show': () => (open.value = false),
        },
        () => h('button', { type: 'button', onClick: download }, '내려받기'),
      )
    show(() => open.value && h(Window))
    await press('내려받기')
    await escape()
    expect(open.value).toBe(!canClose)
    respond()
    await pass(1)
    expect(saved).toHaveBeenCalledOnce()
  },
)

test.each([
  ['PUT /order/:id', { id: 1, member_id: 'A' }, { id: 1, member_id: 'B' }, true],
  ['PUT /updateRecipient', { num: 1, address_num: 2 }, { num: 1, address_num: 3 }, true],
  ['POST /comment/:orderId/:num', { orderId: 1, num: 1 }, { orderId: 1, num: 2 }, false],
  [
    'POST /barobill/RegistBankAccountLogMemo',
    { bankAccountNum: '1', transRefKey: 'a' },
    { bankAccountNum: '1', transRefKey: 'b' },
    false,
  ],
] as const)('%s: edits are the same only if their record is', (on, one, other, isSame) => {
  // For example, orders with `id` 1 share a key although `member_id` differs, while comments 1 and
  // 2 on order 1 do not.
  expect(editKey(on, one) === editKey(on, other)).toBe(isSame)
})
