import { expect, test, vi } from 'vitest'
import { buildTrackingLink, parseCourierAndInvoice, parseEroumCourierInvoice } from './couriers'

vi.mock('../../settings', () => ({
  settings: () => ({ couriers: { cj: 'https://cj.example', hanjin: 'https://hanjin.example' } }),
}))

test.each([
  ['CJ대한통운 (1234-5678-9012)', 'CJ대한통운', '1234-5678-9012', '123456789012'],
  ['한진택배（40123456）', '한진택배', '40123456', '40123456'],
  ['한진택배  4012-3456', '한진택배 4012-3456', '', '40123456'],
  ['직접 수령', '직접 수령', '', ''],
])('courier and invoice number of "%s"', (text, courier, invoiceNo, eroumInvoiceNo) => {
  expect(parseCourierAndInvoice(text)).toEqual({ courier, invoiceNo })
  expect(parseEroumCourierInvoice(text).invoiceNo).toBe(eroumInvoiceNo)
})

test.each([
  ['CJ 대한통운', '1234-5678-9012', /^https:.*wblNo=123456789012$/],
  ['경동택배', '123456789012', /^$/],
  ['toString', '123456789012', /^$/],
  ['한진택배', '', /^$/],
])('%s %s has the tracking link %s', (courier, invoiceNo, link) =>
  expect(buildTrackingLink(courier, invoiceNo)).toMatch(link),
)
