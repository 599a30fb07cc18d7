// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h, onActivated, onDeactivated, onUnmounted, ref } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { session } from '@/core'
import { closeLayer, openLayer } from '@/core/dialogs/layers'
import AppLayout from './AppLayout.vue'

/**
 * Filled by the page components below in the order in which Vue calls their hooks, and shared by
 * the tests.
 */
const happened: string[] = []
const page = (name: string) =>
  defineComponent({
    // The text typed into `patient` exists only in this instance, so seeing it again proves that
    // the instance survived. A page that was created anew would show its name alone.
    setup() {
      const patient = ref('')
      onActivated(() => happened.push(`${name} shown`))
      onDeactivated(() => happened.push(`${name} left`))
      onUnmounted(() => happened.push(`${name} gone`))
      return () => h('button', { onClick: () => (patient.value = '홍길동') }, `${name} ${patient.value}`)
    },
  })

async function start() {
  const routes = [
    { path: '/login', component: { render: () => 'login' }, meta: { hideHeader: true } },
    { path: '/order', name: 'order', component: page('order'), meta: { keepAlive: true } },
    { path: '/claim', name: 'claim', component: page('claim'), meta: { keepAlive: true } },
  ]
  const router = createRouter({ history: createMemoryHistory(), routes })
  // The first navigation is finished before the layout is mounted, so each test begins on a page
  // without a header.
  await router.push('/login')
  const frame = mount(AppLayout, { global: { plugins: [router] } })
  // `push` resolves once the route has changed; the flush then lets the layout render it.
  return { frame, go: (path: string) => router.push(path).then(flushPromises) }
}
afterEach(() => {
  window.DesktopBridge = undefined
  // Empties the array in place, because the page hooks hold on to this same array.
  happened.length = 0
})

test('pages keep their state while others are shown, and are discarded with their user', async () => {
  const { frame, go } = await start()
  await go('/order')
  await frame.find('button').trigger('click')
  await go('/claim')
  await go('/order')
  expect(frame.text()).toBe('order 홍길동')
  // `order gone` is absent: leaving a kept page only deactivates it.
  expect(happened).toEqual(['order shown', 'order left', 'claim shown', 'claim left', 'order shown'])

  await go('/login')
  // The number changes while the login page is open, so both kept pages are inactive when they are
  // discarded.
  session.number++
  await flushPromises()
  // Only the presence of both entries is checked, which leaves the order of unmounting open and
  // allows the earlier entries.
  expect(happened).toEqual(expect.arrayContaining(['order gone', 'claim gone']))
  await go('/order')
  expect(frame.text()).toBe('order')
})

test('an unknown address shows that there is no such page', async () => {
  const { frame, go } = await start()
  await go('/nowhere')
  expect(frame.text()).toContain('없는 주소입니다')
})

test('a page covered by a frame cannot take the focus', async () => {
  const { frame, go } = await start()
  await go('/order')
  const on = { escape: vi.fn(), dismiss: vi.fn(), focus: vi.fn() }
  const layer = openLayer('frame', on)
  await frame.find('button').trigger('focusin')
  expect(on.focus).toHaveBeenCalledOnce()
  closeLayer(layer)
  await frame.find('button').trigger('focusin')
  // Still one call in total: after the layer is closed, focus on the page no longer reaches its
  // handler.
  expect(on.focus).toHaveBeenCalledOnce()
  frame.unmount()
})

test('only the desktop window has a title bar, on pages without a header', async () => {
  const height = () => document.documentElement.style.getPropertyValue('--titlebar-h')
  const browser = await start()
  expect([height(), browser.frame.find('.FloatingTitleBar').exists()]).toEqual(['', false])
  // The height is a property of the document root, which both layouts share. The first layout has
  // to be gone before the second one is measured.
  browser.frame.unmount()

  window.DesktopBridge = { isDesktop: true } as never
  const { frame, go } = await start()
  expect([height(), frame.find('.FloatingTitleBar').exists()]).toEqual(['38px', true])
  await go('/order')
  expect([height(), frame.find('.FloatingTitleBar').exists()]).toEqual(['', false])
  frame.unmount()
})
