/*
 * Checks that a claim survives the way from a stored row to the form and on to the server, and
 * that product names lead to the right device class and item.
 */
import { expect, test } from 'vitest'
import { matchDeviceFromProductName } from './device-items'
import { assistiveClaimOfRow, sentAssistiveClaim } from './record'

const POWERED = '30 전동휠체어·의료용스쿠터·이동식전동리프트·수동휠체어'
const AIDS = '90 지팡이,흰지팡이,목발,배터리'
/**
 * This item belongs to `AIDS`, although its name mentions powered wheelchairs.
 */
const BATTERY = '1703 전동휠체어 및 의료용 스쿠터용 전지'
const MANUAL = '60 수동휠체어(일반),욕창예방메트리스·방석,전·후방보행차'

test('a claim is read as it was sent, including the swapped columns', () => {
  // 15:00 UTC is midnight of the next day in Korea, so the purchase date becomes March 2. Amounts
  // may come with commas or as numbers, and a missing one becomes an empty string.
  const row = {
    number: '6001011234567',
    assistance_device_name: POWERED,
    severe_disability: 1,
    assistance_device_category: '1711 전동휠체어 나군',
    claim_amount: '432,000',
    base_amount: 480_000.0,
    purchase_date: '2026-03-01T15:00:00.000Z',
    device_lr: '좌',
  }
  const claim = assistiveClaimOfRow(row)
  expect(claim).toMatchObject({
    deviceClass: POWERED,
    deviceItem: '1711 전동휠체어 나군',
    severeDisability: true,
    purchaseDate: '2026-03-02',
    claimAmount: '432000',
    baseAmount: '480000',
    noticeAmount: '',
  })
  expect(sentAssistiveClaim(claim)).toMatchObject({
    assistanceDeviceName: POWERED,
    assistanceDeviceCategory: '1711 전동휠체어 나군',
    hearing: null,
    purchaseDate: '2026-03-02',
    prescriptionDate: null,
  })
  // The side of the device was read from the row even though its class is no hearing aid. It is
  // sent once the class is one.
  const aid = { ...claim, deviceClass: '40 보청기', prescInstSame: true }
  expect(sentAssistiveClaim(aid).hearing).toMatchObject({ deviceLR: '좌', prescInstSame: 1 })
})

// Each row holds two category texts, the expected class and item, and optionally a product name.
// An empty item means that just the class is certain, null that no device fits. The product name
// can overrule the category: a scooter filed under powered wheelchairs becomes item 1705.
test.each<[string, string, [string, string] | null, string?]>([
  ['전동휠체어', '보장구', [POWERED, '']],
  ['전동휠체어 가군', '', [POWERED, '1704 전동휠체어 가군']],
  ['보장구', '지팡이', [AIDS, '1701 지팡이']],
  ['보장구', '편한 목발', [AIDS, '1702 목발']],
  ['보청기', '', ['40 보청기', '3101 보청기']],
  ['', '가정용 스쿠터 S1', [POWERED, '1705 의료용 스쿠터']],
  ['보조기기', '수동휠체어', null, '나들이 휠체어'],
  ['보조기기', '수동휠체어', [POWERED, '1823 수동휠체어-활동형'], '나들이 활동형 휠체어'],
  ['보조기기', '수동휠체어', [MANUAL, '1822 수동휠체어-일반형'], '나들이 일반형 휠체어'],
  ['보조기기', '전동휠체어', [POWERED, '1705 의료용 스쿠터'], '바람길 스쿠터'],
  ['보조기기', '전동휠체어', [AIDS, BATTERY], '전동휠체어용 전지 50Ah'],
  ['보조기기', '전동휠체어', [POWERED, '1704 전동휠체어 가군'], '바람길 전동휠체어 가군'],
  ['보조기기', '전동휠체어', [POWERED, ''], '바람길 가군 (배터리 포함)'],
  ['보조기기', '지팡이', [AIDS, ''], '접이식 흰지팡이'],
  ['보조기기', '이동', null, '수동 휠체어'],
  ['보조기기', '전동침대', null, '다온 전동침대 3모터'],
  ['보조기기', '이동변기', null, '늘봄 이동변기'],
  ['보장구', 'X', null],
  ['', '', null],
])('the category "%s", "%s" is the device %j (%s)', (first, second, expected, product) => {
  const found = matchDeviceFromProductName(first, second, product)
  expect(found && [found.deviceClass, found.item]).toEqual(expected)
})
