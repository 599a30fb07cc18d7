// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { defineComponent, h, KeepAlive, nextTick, ref } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { $globalState } from '../session/global-state'
import { onReactivated, usePageState } from './page-state'
import { session } from '../session/session'

/**
 * A small page whose only state is the text of its input. `restored` is read during setup, so the
 * first render already shows the old text; the snapshot reads the ref only when it is saved.
 */
const Page = defineComponent({
  setup() {
    const search = ref('')
    const { restored } = usePageState('orderPage', () => ({ search: search.value }))
    search.value = restored?.search ?? ''
    return () =>
      h('input', { value: search.value, onInput: (event: any) => (search.value = event.target.value) })
  },
})
const value = (page: ReturnType<typeof mount>) => (page.element as HTMLInputElement).value

/**
 * `setValue` fires an input event, so the ref follows. Nothing is stored until the caller unmounts
 * the page.
 */
async function visit(search: string) {
  const page = mount(Page)
  await page.find('input').setValue(search)
  return page
}

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  localStorage.setItem('token', 't')
  $globalState.company_key = 32
})

test('a page that was left restores its state; a reloaded page does not', async () => {
  const page = await visit('홍길동')
  page.unmount()
  const again = mount(Page)
  expect(value(again)).toBe('홍길동')
  // `again` is still open and has marked the visit, so this third page looks like a reload:
  // `restore` returns null and discards the stored state as well.
  expect(value(mount(Page))).toBe('')
  expect(localStorage.getItem('orderPageState')).toBeNull()
})

test('the state is not restored for another company', async () => {
  ;(await visit('홍길동')).unmount()
  $globalState.company_key = 43
  expect(value(mount(Page))).toBe('')
})

// Each case breaks one condition of `save`: the token is gone, or the session number differs from
// the one noted in setup. `end` must run before the unmount, which does the saving.
test.each([
  ['after a logout', () => localStorage.removeItem('token')],
  ['after the next login', () => session.number++],
])('a page that closes %s stores nothing', async (_, end) => {
  const page = await visit('홍길동')
  end()
  page.unmount()
  expect(localStorage.getItem('orderPageState')).toBeNull()
})

test('onReactivated is called when a page is shown again, not the first time', async () => {
  const [isShown, reactivated] = [ref(true), vi.fn()]
  const Kept = defineComponent({ setup: () => (onReactivated(reactivated), () => h('p')) })
  mount({ render: () => h(KeepAlive, () => isShown.value && h(Kept)) })
  expect(reactivated).not.toHaveBeenCalled()
  // Vue also activates a kept-alive component at its first mount, which must not count. The four
  // switches contain two returns, and each needs its own tick, or hiding and showing would merge
  // into no change.
  for (const shown of [false, true, false, true]) {
    isShown.value = shown
    await nextTick()
  }
  expect(reactivated).toHaveBeenCalledTimes(2)
})
