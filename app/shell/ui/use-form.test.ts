// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { $dialog, dialogRequests, settleDialog } from '@/core'
import DialogHost from './dialogs/DialogHost.vue'
import DialogCard from './DialogCard.vue'
import Field from './Field.vue'
import { useForm, type Form } from './useForm'

const client = { name: '김영자', phone: '010-4237-1613', files: [] as File[] }
type Client = typeof client

// Components are not unmounted here, so the page is emptied by hand. Open dialogs are cancelled
// with null; the array is copied first because settling a request takes it out of `dialogRequests`
// during the loop.
beforeEach(() => {
  document.body.innerHTML = ''
  for (const { id } of [...dialogRequests]) settleDialog(id, null)
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/** A dialog with a form, used as a person would. */
function show(how: Partial<Parameters<typeof useForm<Client, unknown, object>>[0]>) {
  let form!: Form<Client>
  const closed = vi.fn()
  const Window = defineComponent(() => {
    // `how` is spread last, so a test can replace any default, including `required` and `save`.
    form = useForm({ required: ['name'], failed: ['수정 실패', '오류'], save: async () => {}, ...how })
    const field = (name: 'name' | 'phone') =>
      h(Field, { label: name, error: form.errors[name] }, () =>
        h('input', {
          name,
          value: form.fields[name],
          // Writing to `form.fields` is all that an input has to do. The form finds unsaved input
          // by itself.
          onInput: (event: Event) => (form.fields[name] = (event.target as HTMLInputElement).value),
        }),
      )
    return () =>
      h(DialogCard, { show: true, title: '고객', form, 'onUpdate:show': closed }, () => [
        field('name'),
        field('phone'),
      ])
  })
  mount(Window, { attachTo: document.body })
  const input = (name: string) => document.querySelector<HTMLInputElement>(`[name=${name}]`)!
  // Setting `value` from code fires no event, so the input event is dispatched by hand to reach
  // the handler above.
  const type = (name: string, text: string) => {
    input(name).value = text
    input(name).dispatchEvent(new Event('input'))
  }
  // Buttons are found by their visible text. If no button has it, the click throws and the test
  // fails at once.
  const press = async (text: string) => {
    ;[...document.querySelectorAll('button')].find((one) => one.textContent?.trim() === text)!.click()
    await flushPromises()
  }
  return { form, closed, input, type, press }
}
/**
 * Requests without a title give false, so an unexpected dialog also shows up in the comparison.
 */
const messages = () => dialogRequests.map((one) => 'title' in one && one.title)

test.each(['다시 시도', 'the line is back'])('the form waits until its record is read: %s', async (way) => {
  const save = vi.fn(async () => {})
  // The first read fails and later ones succeed. The second is started either by the retry button
  // or by the browser's `online` event.
  const read = vi.fn().mockRejectedValueOnce(new Error('away')).mockResolvedValue(client)
  const { form, input, press } = show({ read, save })
  expect(form.state).toEqual({ state: 'loading' })
  await flushPromises()
  // Until the record is read no inputs are drawn, and a save returns false without calling `save`.
  // Otherwise an empty form could overwrite the record.
  expect([await form.save(), input('name'), save.mock.calls.length]).toEqual([false, null, 0])
  if (way === '다시 시도') await press(way)
  else dispatchEvent(new Event('online'))
  await flushPromises()
  expect([input('name').value, form.isChanged, document.activeElement === input('name')]).toEqual([
    '김영자',
    false,
    true,
  ])
})

test('a missing or invalid field is marked, gets the focus and keeps the form open', async () => {
  const save = vi.fn(async () => {})
  const done = vi.fn()
  // False means valid, so a field that passes leaves no entry in `form.errors`. Here 10 fails and
  // 02 passes.
  const check = ({ phone }: Client) => ({ phone: phone.startsWith('0') ? false : '0으로 시작합니다.' })
  const { form, input, type, press } = show({
    fields: { ...client, name: ' ', phone: '10' },
    check,
    save,
    done,
  })
  // Nothing is marked before the first attempt to save, although both fields are already wrong.
  expect(form.errors).toEqual({})
  await press('저장')
  // A name of one space counts as missing. Both errors appear together and the focus goes to the
  // first field.
  expect(form.errors).toEqual({ name: '필수 항목입니다.', phone: '0으로 시작합니다.' })
  expect(document.activeElement).toBe(input('name'))
  type('name', '이정호')
  await press('저장')
  // With the name corrected, the focus goes to the phone, the next field with an error.
  expect([document.activeElement, save.mock.calls.length]).toEqual([input('phone'), 0])
  type('phone', '02')
  await press('저장')
  expect([save.mock.calls.length, done.mock.calls.length, form.isChanged]).toEqual([1, 1, false])
})

test('an error without a visible field is shown in a dialog', async () => {
  // An empty array counts as missing too. No Field is drawn for `files`, so there is nothing to
  // mark or focus, and the message needs a dialog.
  const { press } = show({ fields: client, required: ['files'] })
  await press('저장')
  expect(messages()).toEqual(['입력 오류'])
})

test('a double click saves once; input during saving stays unsaved; closing asks', async () => {
  let stored!: () => void
  // The promise stays open until `stored` is called, so the test can click again and type during
  // the save.
  const save = vi.fn((_: Client) => new Promise<void>((resolve) => (stored = resolve)))
  const { form, closed } = show({ fields: client, save })
  form.fields.name = '이정호'
  const [first, second] = [form.save(), form.save()]
  // The first save has already taken its copy of the fields. The request therefore holds the old
  // phone, and this one is still unsaved afterwards.
  form.fields.phone = '02'
  expect([await second, await form.mayClose()]).toEqual([false, false])
  stored()
  expect([await first, save.mock.calls.length, save.mock.calls[0][0].phone]).toEqual([true, 1, client.phone])
  expect(form.isChanged).toBe(true)
  // Escape asks first because the phone is unsaved. The card closes only after the question is
  // confirmed.
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  await flushPromises()
  expect([closed.mock.calls.length, dialogRequests.length]).toEqual([0, 1])
  settleDialog(dialogRequests[0].id, 'ok')
  await flushPromises()
  expect(closed).toHaveBeenCalledOnce()
})

test('a failure shows one message and keeps the input', async () => {
  const { form } = show({ fields: client, save: () => Promise.reject(new Error('no')) })
  // The file is pushed into the array in place, with no new array assigned. It still has to count
  // as a change.
  form.fields.files.push(new File(['1'], 'id.png'))
  // The save ends only after its error dialog is settled, so awaiting it right here would hang the
  // test.
  const end = form.save()
  await flushPromises()
  expect(messages()).toEqual(['수정 실패'])
  settleDialog(dialogRequests[0].id, undefined)
  expect([await end, form.isChanged, form.fields.files.length]).toEqual([false, true, 1])
})

test('a reload updates only fields without unsaved input', async () => {
  let now = client
  const { form } = show({ read: async () => now })
  await flushPromises()
  form.fields.name = '이정호'
  // The server now differs in both fields. The phone is taken over, but the name has unsaved input
  // and keeps it.
  now = { ...client, name: '김영순', phone: '02' }
  await form.reload()
  expect([form.fields.name, form.fields.phone, form.isChanged]).toEqual(['이정호', '02', true])
  // Unlike `reload`, `reset` also replaces unsaved input.
  form.reset(client)
  expect([form.fields, form.isChanged]).toEqual([client, false])
})

test.each(['read first', 'shown at once'])(
  'a colleague saves the same record: his changes stay, the same field is asked about, %s',
  async (way) => {
    let stored: Client | undefined = { ...client }
    const save = async (fields: Client) => void (stored = fields)
    // A label with choices makes the question show 인천 for 032. The typed 031 has no matching
    // choice and appears as it is.
    const choices = [{ value: '032', label: '인천' }]
    const labels = { name: '이름', phone: ['지역', choices] as const }
    const fields = way === 'shown at once' ? client : undefined
    const { form } = show({ fields, read: async () => stored, save, labels })
    await flushPromises()
    form.fields.name = '이정호'
    // Only the phone changed on the server and only the name was typed here, so both are merged
    // without a question.
    stored = { ...client, phone: '02' }
    expect([await form.save(), stored]).toEqual([true, { ...client, name: '이정호', phone: '02' }])

    async function answered(answer: string | null) {
      const end = form.save()
      await flushPromises()
      const texts = dialogRequests.map(
        (one) => one.type === 'confirm' && one.options.html?.replace(/<[^>]+>/g, ' '),
      )
      settleDialog(dialogRequests[0].id, answer)
      return [texts.join().replace(/ +/g, ' '), await end, stored?.phone, form.fields.phone]
    }
    // Now both sides change the phone, which needs an answer. Cancelling leaves 032 on the server
    // and 031 in the form; confirming stores 031. The colleague's new name is kept without being
    // asked about.
    form.fields.phone = '031'
    stored = { ...stored, name: '김영순', phone: '032' }
    expect(await answered(null)).toEqual([expect.stringContaining(' 지역 인천 031 '), false, '032', '031'])
    expect(await answered('ok')).toEqual([expect.stringContaining(' 지역 인천 031 '), true, '031', '031'])
    expect(stored.name).toBe('김영순')

    // An undefined record means that it was deleted. The form must not create it again, and what
    // was typed stays.
    stored = undefined
    form.fields.name = '이정훈'
    const end = form.save()
    await flushPromises()
    expect(dialogRequests[0]).toMatchObject({ text: '다른 사용자가 이미 삭제한 내용입니다.' })
    settleDialog(dialogRequests[0].id, null)
    expect([await end, stored, form.fields.name]).toEqual([false, undefined, '이정훈'])
  },
)

test('what is typed while the stored record is read stays unsaved', async () => {
  const save = vi.fn(async (_: Client) => {})
  const { form } = show({ fields: client, read: async () => ({ ...client, phone: '02' }), save })
  form.fields.name = '이정호'
  const end = form.save()
  // This is typed while the stored record is still being read. The request carries the name from
  // the moment of the call, 이정호, together with the server's phone.
  form.fields.name = '이정훈'
  expect([await end, save.mock.calls[0][0]]).toEqual([true, { ...client, name: '이정호', phone: '02' }])
  expect([form.fields.name, form.fields.phone, form.isChanged]).toEqual(['이정훈', '02', true])
})

test('the body of a dialog asks before it closes, and returns the saved result', async () => {
  let form!: Form<{ name: string }, number>
  const Body = defineComponent((_, { expose }) => {
    form = useForm({ fields: { name: '' }, save: async () => 7, failed: '오류' })
    // Exposing `form.body` connects the form with the dialog around it, which can then ask before
    // closing, submit, and pass on the result.
    expose(form.body)
    return () => h('input')
  })
  mount(DialogHost, { attachTo: document.body })
  const answer = $dialog.form(Body, {}, { title: '고객', ok: '등록' })
  await flushPromises()
  form.fields.name = '김영자'
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  await flushPromises()
  expect(dialogRequests.map(({ type }) => type)).toEqual(['form', 'confirm'])
  // Cancelling the question leaves the form dialog open, so the same form can still be submitted.
  settleDialog(dialogRequests[1].id, null)
  await flushPromises()
  // `requestSubmit` fires the submit event as a button would; `submit` would skip the handlers.
  document.querySelector('form')!.requestSubmit()
  await flushPromises()
  expect(await answer).toBe(7)
})

// The component is never mounted, so nothing inside runs. The type checker does the test: it
// complains if an expected error is absent.
test('a misspelt field is a type error', () => {
  const fields = { name: '' }
  const save = async () => {}
  defineComponent(() => {
    // @ts-expect-error nmae is no field
    useForm({ fields, required: ['nmae'], save, failed: '' })
    // @ts-expect-error nmae is no field
    useForm({ fields, check: () => ({ nmae: '' }), save, failed: '' })
    return () => null
  })
})
