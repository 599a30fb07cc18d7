import { textOf } from './order-record'

/** Sensor products with the number of days for which one is worn. A short name matches the first product that contains it. */
export const cgmProducts = [
  { name: 'Dexcom G5/G4 PLATINUM Sensor', days: 7 },
  { name: 'Guardian Sensor 3', days: 7 },
  { name: 'Guardian Sensor 4', days: 7 },
  { name: 'G6 sensor Applicator', days: 10 },
  { name: 'Dexcom G7', days: 10 },
  { name: 'FreeStyle Libre', days: 14 },
  { name: 'FreeStyle Libre 2', days: 14 },
  { name: 'GS1 (SIBIONICS)', days: 15 },
  { name: 'CareSens Air', days: 15 },
  { name: '바로젠 Fit', days: 15 },
  { name: 'GX-01S (피코링)', days: 15 },
] as const

/** Names used by sellers, in the same order. */
const SENSOR_WORDS = [
  ['dexcom g5', 'dexcom g4', 'platinum', '덱스콤 g5', '덱스콤 g4', '덱스콤g5', '덱스콤g4'],
  ['guardian sensor 3', 'guardian 3', '가디언 센서 3', '가디언센서3', '가디언 3', '가디언3'],
  ['guardian sensor 4', 'guardian 4', '가디언 센서 4', '가디언센서4', '가디언 4', '가디언4'],
  ['g6', 'dexcom g6', '덱스콤 g6', '덱스콤g6'],
  ['g7', 'dexcom g7', '덱스콤 g7', '덱스콤g7'],
  ['freestyle libre', 'libre', '프리스타일 리브레', '리브레'],
  ['freestyle libre 2', 'libre 2', '프리스타일 리브레 2', '리브레 2', '리브레2'],
  ['gs1', 'sibionics', '시비오닉스'],
  ['caresens air', 'caresens', 'care sens', '케어센스 에어', '케어센스', '케어센스에어'],
  ['barozen', '바로젠 fit', '바로젠fit', '바로젠'],
  ['gx-01s', 'gx01s', 'picoring', '피코링'],
]

/** Other products of the same brands: "케어센스 N 혈당검사지". */
const NO_SENSOR = /검사지|시험지|스트립|채혈|주사|바늘|(?<!연속)혈당측정기/

/** The longest name counts, so that "리브레 2" is not "리브레". A needle "31G6mm" is not a "G6". */
export function sensorProductIn(text: string): string | null {
  if (NO_SENSOR.test(text)) return null
  const lower = text.toLowerCase()
  const isNamed = (word: string) => new RegExp(`(?<![a-z0-9])${word}`).test(lower)
  const lengths = SENSOR_WORDS.map((words) =>
    Math.max(0, ...words.filter(isNamed).map(({ length }) => length)),
  )
  const longest = Math.max(...lengths)
  return longest ? cgmProducts[lengths.indexOf(longest)].name : null
}

export const sensorDaysOf = (product: string): number =>
  cgmProducts.find(({ name }) => name === product)?.days ?? 0

/** The first sensor product whose name contains one of a line's names, or is contained in one. */
export function matchSensorProduct(...names: unknown[]): string | null {
  const words = names.map((name) => textOf(name).toLowerCase()).filter(Boolean)
  const found = cgmProducts.find(({ name }) => {
    const product = name.toLowerCase()
    return words.some((word) => product.includes(word) || word.includes(product))
  })
  return found?.name ?? null
}
