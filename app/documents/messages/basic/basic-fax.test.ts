// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import type { InsurerBranch } from '@bridge/server'
import { $dialog, $globalState } from '@/core'
import { fakeServer } from '@/testing/fake-server'
import BasicDocumentOutputModal from './BasicDocumentOutputModal.vue'

// Replaces file preparation with a fixed file, so the test depends only on the branch and its
// number.
vi.mock('../fax-files', () => ({ prepareFaxFile: async () => new File(['x'], '신분증.png') }))

/**
 * Searches the whole document, not just the mounted wrapper. If the button isn't there yet, the
 * click throws, and `vi.waitFor` tries again.
 */
const button = (text: string) =>
  [...document.querySelectorAll('button')].find((one) => one.textContent?.includes(text))!

test('a fax goes to the present number of the branch, and nowhere if the branch was deleted', async () => {
  Object.assign($globalState, { company_fax: '0310000000', popbill_id: 'hanbit' })
  const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  const alert = vi.spyOn($dialog, 'alert').mockResolvedValue()
  const images = [{ key: 'a', fileName: '신분증.png', url: '/files/a' }]
  // The handler below reads this variable at each request, so assigning a new list changes what
  // the server answers from then on.
  let branches = [{ num: 1, name: '강화지사', fax: '032-111-1111' }] as InsurerBranch[]
  const asked = fakeServer({
    'GET /getOrderImage/:orderId': () => ({ data: { images } }),
    'GET /getBranch': () => ({ data: branches }),
    'POST /popbill/fax/sendFax': () => ({ receiptNum: '1' }),
  })
  const faxes = () => asked.filter(([on]) => on === 'POST /popbill/fax/sendFax')
  mount(BasicDocumentOutputModal, { props: { patients: [{ orderId: 7, name: '김하늘' }] } })
  await flushPromises()
  const search = document.querySelector<HTMLInputElement>('[role=searchbox]')!
  search.value = '강화'
  search.dispatchEvent(new Event('input'))
  search.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  await vi.waitFor(() => button('강화지사').click())

  // The number changes after the branch was chosen. The test passes only if sending uses the new
  // number, not the one from the search.
  branches = [{ ...branches[0], fax: '032-222-2222' }]
  await flushPromises()
  button('팩스 발송').click()
  await vi.waitFor(() => expect(faxes()).toHaveLength(1))
  expect(confirm.mock.lastCall![0].text).toContain('032-222-2222')
  // `rcvs` is inside a JSON string in the form, and the number is sent without its hyphens.
  expect(JSON.parse(String(faxes()[0][1].form)).rcvs).toMatchObject([{ rcv: '0322222222' }])
  await vi.waitFor(() => expect(alert.mock.lastCall?.[1]).toBe('팩스 발송 완료'))

  branches = []
  await flushPromises()
  document.querySelector<HTMLInputElement>('.file input')!.click()
  await flushPromises()
  button('팩스 발송').click()
  await vi.waitFor(() => expect(alert.mock.lastCall?.[2]).toContain('삭제되었습니다'))
  // Still the one fax from the first attempt, so the second attempt sent nothing.
  expect(faxes()).toHaveLength(1)
})
