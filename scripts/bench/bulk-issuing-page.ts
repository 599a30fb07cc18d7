/*
 * Times the dialog for bulk issuing with 1,000 made-up claims, inside a page without the rest of
 * the program. The claims are built once at load, and each call of `timeWindow` mounts a new app
 * on the same element, measures three actions in turn and unmounts it. The function is put on
 * `window`, since the bundled script keeps its own names private.
 */
import { createApp, h, nextTick, type Component } from 'vue'
import { globalObjectPlugin } from '../../app/core/page/plugin'
import BulkModal from '../../app/documents/bulk/BulkModal.vue'
import type { BulkIssuanceRow } from '../../app/documents/screens'
import { installTheme } from '../../app/shell/theme'

/** Page for `bulk-issuing.mjs`. */
installTheme()
const NONE =
  'taxInvoice taxInvoiceAmount taxInvoiceDate taxInvoice2 taxInvoiceAmount2 taxInvoiceDate2 cashReceipt cashReceipt2 cashReceiptAmount cashReceiptDate'
const none = Object.fromEntries(NONE.split(' ').map((field) => [field, '']))
/**
 * The remainders spread names and types over the rows: 6 gives `이구름6`, customer type `일반` and
 * receipt type `가정용`.
 */
const claims = Array.from({ length: 1000 }, (_, at) => ({
  ...(none as unknown as BulkIssuanceRow),
  claimType: 'oxygen',
  orderId: at + 1,
  num: at + 1,
  phone: '01000000000',
  name: `${'김이박최정'[at % 5]}${'하늘 바다 구름 나무'.split(' ')[at % 4]}${at}`,
  residentNumber: '5201011234567',
  customerType: ['일반', '차상위', '기초'][at % 3],
  receiptType: ['가정용', '휴대용', '동시접수'][at % 3],
  homeCount: '3차',
  homeOxygenNumber: 'H-1',
  homeStartDate: '2026-01-01',
  homeEndDate: '2026-01-31',
  mobileCount: '3차',
  mobileOxygenNumber: 'M-1',
  mobileStartDate: '2026-01-01',
  mobileEndDate: '2026-01-31',
}))
const room = document.body.appendChild(document.createElement('div'))

/** Milliseconds to open the dialog, to change a filter and to select all rows. */
async function timeWindow() {
  async function time(change: () => void) {
    const start = performance.now()
    change()
    // Vue updates the document by the next tick, and reading `offsetHeight` forces the layout, so
    // both count. The wait for painting comes after the clock stops and only separates the
    // actions.
    await nextTick()
    void document.body.offsetHeight
    const took = performance.now() - start
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
    return took
  }
  const app = createApp({ render: () => h(BulkModal as Component, { show: true, rows: claims }) })
  app.use(globalObjectPlugin)
  const all = <Found extends HTMLElement>(selector: string) => [...document.querySelectorAll<Found>(selector)]
  const times = {
    open: await time(() => app.mount(room)),
    filter: await time(() => {
      const [, field] = all<HTMLSelectElement>('.FilterBar select')
      field.value = '1'
      field.dispatchEvent(new Event('change'))
    }),
    tick: await time(() => {
      // Undoes the filter of the previous step before selecting, so this time covers both the new
      // list and the selection.
      const [, field] = all<HTMLSelectElement>('.FilterBar select')
      field.value = '0'
      field.dispatchEvent(new Event('change'))
      all('.FilterBar button')
        .find((button) => button.textContent!.includes('전체 선택'))!
        .click()
    }),
  }
  // Guards the measurement: if the filter or the button did nothing, the short times would be
  // worthless.
  if (!document.body.textContent!.includes('1,000건 발행')) throw new Error('Not all rows are selected')
  app.unmount()
  return times
}

Object.assign(window, { timeWindow })
