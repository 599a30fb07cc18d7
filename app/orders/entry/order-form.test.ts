// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { $dialog, $globalState, $toast } from '@/core'
import { discardDrafts } from '@/core/page/unsaved'
import { fakeServer } from '@/testing/fake-server'
import { itemOfStock, lineOfItem } from '@/core/order/line-sources'
import type { OrderCopyHandoff } from './copied-order'
import { toOrderRecord } from './order-body'
import { createOrderForm, type OrderForm } from './order-form'
import { findDrafts, keepInMemory, keyOfDraft } from './draft-storage'

/** The form without its components. */
enableAutoUnmount(afterEach)
/**
 * `size` is a single comma-separated string here; the test of a copied line expects it split into
 * ['M', 'L'].
 */
const strips = { num: 1_000_001, name0: '당뇨용품', name3: '검사지', bcode: '880001', price: 9, size: 'M,L' }
const device = {
  num: 1_000_002,
  name1: '산소발생기',
  name3: 'HC-500',
  bcode: 'OXY-001',
  target: '대여',
  price2: 5,
}
const bed = { num: 1_000_003, name3: '침대', bcode: '880003', target: '구입 또는 대여', price: 90, price2: 3 }
const stock = [strips, device, bed]

beforeEach(() => {
  localStorage.clear()
  Object.assign($globalState, { id: 'staff', company_key: 11 })
  // The two functions must undo each other. `btoa` throws on characters beyond Latin-1, so Korean
  // text is percent-encoded first and decoded last.
  window.DesktopBridge = {
    protectSecrets: async (plain: string[]) => plain.map((text) => btoa(encodeURIComponent(text))),
    revealSecrets: async (kept: string[]) => kept.map((text) => decodeURIComponent(atob(text))),
  } as never
  fakeServer({
    'GET /companyMember/:companykey': () => ({ data: [] }),
    'POST /ProductCodeMapping': ({ bcode }) => ({
      data: { products: stock.filter((one) => one.bcode === bcode) },
    }),
    'GET /getRecipientDiabetesProducts/:recipientId': () => ({ data: { products: [] } }),
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn($dialog, 'alert').mockResolvedValue()
})

/**
 * Mounting an empty component gives `createOrderForm` a setup context to bind its watcher to.
 * `mount` runs setup synchronously, so `form` is set before the return, and the automatic unmount
 * after a test stops the watcher.
 */
function open(initialData?: OrderCopyHandoff): OrderForm {
  let form!: OrderForm
  const events = { onOrdered: () => {}, onStored: () => {}, onSaved: () => {} }
  mount(
    defineComponent(() => {
      form = createOrderForm({ initialData, ...events })
      return () => null
    }),
  )
  return form
}
const none = { useCGM: false, diabetesSummary: null, cgmCalculationResult: null, diabetesTotals: null }
const client = (name: string, number: string) => ({ id: number, name, number }) as never

test('another client does not inherit the prescription', async () => {
  const { draft, customer } = open()
  draft.store_products.push(lineOfItem(itemOfStock(strips)))
  await customer.handleClientDetail(client('김하늘', '520314-2000001'))
  Object.assign(draft.diabetesClaimInfo, {
    prescriptionDate: '2026-03-01',
    diseaseCode: 'E11',
    doctorLicense: '7',
  })
  Object.assign(draft.diabetesCalc, { diabetesType: '제2형', insulinCount: 3 })
  // Picking the same client again must keep the prescription: clearing depends on a change of
  // client, not on the pick itself.
  await customer.handleClientDetail(client('김하늘', '520314-2000001'))
  expect(draft.diabetesClaimInfo.diseaseCode).toBe('E11')

  await customer.handleClientDetail(client('이바다', '110101-3000001'))
  const { diabetesClaimInfo } = toOrderRecord(draft, 'd', none)
  expect(diabetesClaimInfo).toMatchObject({
    prescriptionDate: null,
    diseaseCode: '',
    doctorLicense: '',
    diabetesType: '',
    insulinInjectionCount: 0,
    purchaseDate: draft.client_data_obj.orderdate,
  })
  // The number 110101-3 belongs to a birth in 2011, the first client's to one in 1952. An age
  // below 30 shows that it was worked out again for the new client.
  expect(Number(draft.diabetesCalc.patientAge)).toBeLessThan(30)
})

test("a client without a manager does not inherit the last client's", async () => {
  // Set before the form is created, this name is what a client with an empty `manager` falls back
  // to, instead of the manager from the pick before.
  Object.assign($globalState, { manager_name: '한지우' })
  const { draft, customer } = open()
  const managerOf = async (picked: object) => {
    await customer.handleClientDetail({ id: 1, name: '김하늘', number: '1', ...picked } as never)
    return draft.client_data_obj.manager
  }
  expect(await managerOf({ manager: '박도윤' })).toBe('박도윤')
  expect(await managerOf({ id: 2, name: '이바다', number: '2', manager: '' })).toBe('한지우')
})

test("another customer inherits no parts of the last client's address", async () => {
  const { draft, customer } = open()
  const home = { address: '오산시 1', address_num: '18104', address_detail: '110동 603호' }
  const first = { id: 1, name: '김하늘', number: '1', center_name: '가까이요양', ...home }
  await customer.handleClientDetail(first as never)
  // The company has neither a postcode nor a detail address. Both must become empty, or its street
  // would be combined with the client's postcode 18104 and room.
  customer.handleCompanyDetail({ company: '은빛요양원', address2: '수원시 2', phone2: '' } as never)
  expect(draft.postcode_obj).toMatchObject({ postcode1: '', address1: '수원시 2', detailAddress1: '' })

  await customer.handleClientDetail(first as never)
  await customer.handleClientDetail(client('이바다', '2'))
  expect(draft.client_data_obj.centername).toBe('')
})

test('hidden fields of a copied order are stored only for the same customer', () => {
  const order = { name: '김하늘', number: '1', resident: '520314-2000001', delivery_request: '비밀번호 1234' }
  const { draft } = open({ order } as never)
  // Builds the record anew on each call, from the name that the draft has at that moment. The
  // values stay in the draft, so entering the first name again brings them back.
  const hidden = () => {
    const { resident, delivery_request } = toOrderRecord(draft, '', none)
    return [resident, delivery_request]
  }
  draft.client_data_obj.name = '이바다'
  expect(hidden()).toEqual(['', null])
  draft.client_data_obj.name = '김하늘'
  expect(hidden()).toEqual(['520314-2000001', '비밀번호 1234'])
})

test('scans follow the rules of the picker, and only added items are reported', async () => {
  const told = vi.spyOn($toast, 'success').mockReturnValue(undefined as never)
  const warned = vi.spyOn($toast, 'warning').mockReturnValue(undefined as never)
  const { draft, lines } = open()
  // The first scan adds the device and makes the order a rental. Its second scan adds nothing, and
  // the strips are refused. The bed then comes in at its rent of 3 and grows to quantity 2, which
  // makes three success messages for five known codes.
  for (const code of ['OXY-001', 'OXY-001', '880001', '880003', '880003']) await lines.handleScan(code)
  warned.mockClear()
  await lines.handleScan('999999')
  expect(warned).toHaveBeenCalledWith('등록되지 않은 바코드입니다', '999999')
  expect(draft.store_products).toMatchObject([
    { item: { name: 'HC-500' }, trade: '대여', quantity: 1 },
    { item: { name: '침대' }, trade: '대여', price: 3, quantity: 2, units: [{ barcode: '880003' }] },
  ])
  expect(told).toHaveBeenCalledTimes(3)
})

test('an order that is being saved takes no more scans, not even one whose item is still looked up', async () => {
  const refused = vi.spyOn($toast, 'error').mockReturnValue(undefined as never)
  const { draft, lines, submission } = open()
  const early = lines.handleScan('880001')
  // Scans are blocked by any value other than null, so the empty string already counts as saving.
  // `early` began before this and still waits for its product, so the state has to be checked
  // again after the lookup.
  submission.saving = ''
  await Promise.all([early, lines.handleScan('880003')])
  expect([draft.store_products, refused.mock.calls.map(([title]) => title)]).toEqual([
    [],
    ['바코드 스캔 실패', '바코드 스캔 실패'],
  ])
})

test('the size of a copied line can be changed', async () => {
  const products = [{ id: 5, b_product_id: strips.num, quantity: 1, bcode: strips.bcode }]
  const { draft } = open({ order: { name: '김하늘' }, products } as never)
  // The copied product carries no sizes; they come from a lookup that the form does not wait for.
  await flushPromises()
  expect(draft.store_products[0].item.sizes).toEqual(['M', 'L'])
})

test('copying an order does not overwrite an unfinished one', async () => {
  const first = open()
  first.draft.client_data_obj.name = '첫째'
  await first.kept.save()
  const copy = open({ order: { name: '둘째' } } as never)
  await copy.kept.save()
  expect((await findDrafts()).map(({ draft }) => draft.client_data_obj.name)).toEqual(['둘째', '첫째'])
  // Clearing removes the copy's own draft alone; if both forms shared one key, the first order
  // would be gone too.
  copy.kept.clear()
  expect((await findDrafts()).map(({ draft }) => draft.client_data_obj.name)).toEqual(['첫째'])
  // Drafts belong to a company: after the switch from 11 to 1, the remaining one is not found.
  $globalState.company_key = 1
  expect(await findDrafts()).toEqual([])
})

test('a logout deletes the drafts that an expired session left in memory', async () => {
  const { draft } = open()
  // Nothing is saved through the form here, so the single draft found comes from memory.
  keepInMemory({ key: keyOfDraft(draft), draft })
  expect(await findDrafts()).toHaveLength(1)
  discardDrafts()
  expect(await findDrafts()).toEqual([])
})
