import { expect, test } from 'vitest'
import { itemOfStock, namesOfStored } from './line-sources'
import {
  deviceKindsOf,
  isConcentrator,
  isOxygenItem,
  isRespiratoryItem,
  oxygenDevicesOf,
} from './oxygen-items'

const [HOME, PORTABLE] = ['가정용', '휴대용']

test.each<[string, Record<string, string>, boolean, string[]]>([
  ['its category', { name1: '산소발생기', name2: '가정용', name3: 'HC-500' }, true, [HOME]],
  ['its category, without a kind', { name1: '산소발생기', name3: 'HC-500' }, true, []],
  ['its first category', { name0: '산소발생기', name2: '휴대용' }, true, [PORTABLE]],
  ['its kind', { name2: '산소발생기', name3: 'HC-500' }, true, []],
  ['its kind and place', { name2: '휴대용 산소발생기', name3: 'P2' }, true, [PORTABLE]],
  ['its name', { name3: '산소발생기 5L' }, true, []],
  ['its name, under another category', { name0: '의료소모품', name3: '산소발생기 5L' }, true, []],
  ['a name with its kind', { name1: '산소발생기', name3: '산소발생기가정용' }, true, [HOME]],
  ['an English name', { name1: '산소발생기', name2: '5L', name3: 'OxyGo Portable' }, true, [PORTABLE]],
  [
    'the kind rather than the name',
    { name1: '산소발생기', name2: '가정용', name3: '휴대용 5L' },
    true,
    [HOME],
  ],
  ['a name with both kinds', { name3: '산소발생기 휴대용/가정용 겸용' }, true, [HOME, PORTABLE]],
  ['a name that lists what is included', { name3: '산소발생기 (배터리 2개)' }, true, []],
  ['the same without brackets', { name3: '휴대용 산소발생기 P2 전용 가방 포함' }, true, [PORTABLE]],
  ['a part before the device', { name3: '배터리 내장 산소발생기' }, true, []],
  ['a name with a list after it', { name3: '휴대용 산소발생기 P2, 충전기, [배터리 2개]' }, true, [PORTABLE]],
  ['its power source', { name3: '산소발생기 배터리형' }, true, []],
  ['how it is worn', { name3: '산소발생기 벨트형' }, true, []],
  ['a function', { name3: '산소발생기 필터 교체 알림 기능' }, true, []],
  ['who uses it', { name3: '산소발생기 청소년용' }, true, []],
  ['parts sold with it', { name3: '휴대용 산소발생기 P2 배터리 2개 포함' }, true, [PORTABLE]],
  ['a model that sounds like a part', { name1: '산소발생기', name3: '디스커버리 5L' }, true, []],
  ['a name with a blank', { name3: '산소 발생기 5L' }, true, []],
  ['an accessory', { name3: '산소발생기 흡입 필터 10개' }, false, []],
  ['an accessory in another spelling', { name3: '산소발생기 캐눌라, 성인용' }, false, []],
  ['an accessory of one model', { name3: '산소발생기 필터세트 HC-500' }, false, []],
  ['a cable', { name3: '산소발생기 연장선' }, false, []],
  ['a tool in the category', { name1: '산소발생기', name3: '청소솔' }, false, []],
  ['an accessory in the category', { name1: '산소발생기', name2: '필터', name3: 'HC-500 필터' }, false, []],
  ['an accessory of a portable device', { name3: '휴대용 산소발생기 배터리' }, false, [PORTABLE]],
  ['goods for it', { name3: '산소발생기용 증류수' }, false, []],
  ['a category of accessories', { name1: '산소발생기 소모품', name3: 'EverFlo 5L' }, false, []],
  ['an oximeter', { name1: '측정기', name3: '휴대용 산소포화도 측정기' }, false, [PORTABLE]],
  ['an oxygen can', { name1: '산소', name3: '산소캔' }, false, []],
  ['other goods', { name0: '호흡(석션용품)', name3: '석션기' }, false, []],
])('a concentrator and its kinds, known by %s', (_, names, isDevice, kinds) => {
  for (const item of [itemOfStock(names), namesOfStored({ id: 1, quantity: 1, ...names })]) {
    expect([isConcentrator(item), deviceKindsOf(item)]).toEqual([isDevice, kinds])
  }
})

test.each([
  [{ name: '산소발생기 5L' }, true, true],
  [{ name: '산소발생기 필터' }, true, true],
  [{ category: '호흡(석션용품)', name: '석션기' }, true, false],
  [{ kind: '산소 콧줄' }, false, true],
  [{ kind: '산소포화도 측정기' }, false, false],
])('%o can be rented out: %s; makes an oxygen order: %s', (item, isRespiratory, isOxygen) =>
  expect([isRespiratoryItem(item), isOxygenItem(item)]).toEqual([isRespiratory, isOxygen]),
)

test('an oxygen order without a named concentrator has its other oxygen items as devices', () => {
  const [unnamed, tube, device] = ['휴대용 산소공급기', '산소 콧줄', '산소발생기'].map((name) => ({
    item: { name },
  }))
  expect(oxygenDevicesOf([unnamed, tube])).toEqual([unnamed])
  expect(oxygenDevicesOf([unnamed, tube, device])).toEqual([device])
})
