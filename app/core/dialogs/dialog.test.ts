/*
 * Drives the dialog queue without mounting anything: requests are opened through `$dialog`, read
 * from the shared `dialogRequests` and answered with `settleDialog`. That list outlives each test,
 * so a test that opens dialogs must also settle them. The markup builders are checked as plain
 * strings.
 */
import { expect, test } from 'vitest'
import { $dialog, dialogRequests, settleDialog } from './dialog'
import { dialogInfoBox, dialogLabelValueBox, escapeHtml } from './dialog-html'

const open = () => dialogRequests.map((request) => request.type)
const Form = {}

test.each([
  ['form', () => $dialog.form(Form, {}, { title: '회수', ok: '등록' })],
  ['prompt', () => $dialog.prompt({ title: '메모', type: 'textarea' })],
])('a message replaces the one before; an open %s stays below it', async (type, ask) => {
  const form = ask()
  const question = $dialog.confirm({ title: '삭제할까요?' })
  const error = $dialog.alert('error', '오류')
  expect(open()).toEqual([type, 'alert'])
  // The alert settled the question with null on taking its place.
  expect(await question).toBeNull()

  // Top one first: removing index 0 would move the alert down from index 1.
  settleDialog(dialogRequests[1].id, undefined)
  settleDialog(dialogRequests[0].id, { reason: '입원' })
  await error
  expect(await form).toEqual({ reason: '입원' })
})

test('a busy dialog closes only itself, never the error that replaced it', () => {
  const busy = $dialog.busy('저장 중')
  busy.update('거의 끝났습니다')
  expect(dialogRequests[0]).toMatchObject({ title: '거의 끝났습니다' })
  void $dialog.alert('error', '오류')
  // Its id has left the list, so this changes nothing.
  busy.update('저장 중')
  busy.close()
  expect(open()).toEqual(['alert'])
  settleDialog(dialogRequests[0].id, undefined)
})

test('texts are escaped once, labels are markup, an empty value is a dash', () => {
  expect(escapeHtml('&<>"\'')).toBe('&amp;&lt;&gt;&quot;&#39;')
  expect([escapeHtml(undefined), escapeHtml(5)]).toEqual(['', '5'])
  const box = dialogLabelValueBox([
    ['<i>이름</i>', '<b>김</b>'],
    ['금액', 0],
  ])
  expect(box).toContain('<i>이름</i>')
  expect(box).toContain('&lt;b&gt;김&lt;/b&gt;')
  // The amount 0 is falsy, hence the dash.
  expect(box).toContain('<b>-</b>')
  expect(dialogInfoBox([], 'warn')).toContain('--warning-bg')
})
