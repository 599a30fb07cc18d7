import type { Item } from './line'

/** Decides for all screens what is a concentrator, and whether it is a home or a portable one. */

/** What is known of an item. `namesOfStored` returns it for a stored line. */
export type ItemNames = Partial<Pick<Item, 'category' | 'subcategory' | 'kind' | 'name' | 'model'>>
export type DeviceKind = '가정용' | '휴대용'

const CONCENTRATOR = /산소\s*발생기/
const ACCESSORY =
  '필터|여과기|[캐케카][뉼눌][라러]|콧줄|가습(용?기|[병통수컵])|물통|호스|튜브|마스크|배터리|밧데리|충전기|[어아][댑답][터타]|케이블|(전원|연장) ?(선|코드)|연[장결]관|커넥터|밸브|청소솔|브러[시쉬]|벨트|스트랩|어깨끈|바퀴|받침대|리모컨|가방|배낭|커버|카트|거치대|측정기|소모품|부품'
/** Size, number or model of an accessory: "10개", "성인용", "HC-500". "5L" is the flow of a device. */
const DETAIL = '(?!\\d+L)\\S*[\\dA-Z]\\S*|\\S*용|성인|소아|[대중소]형?'
const ENDS_WITH_ACCESSORY = new RegExp(`(${ACCESSORY})(세트|팩)?(\\s+(${DETAIL}))*$`, 'i')

/**
 * The last noun counts: "산소발생기 흡입 필터", but not "이중 필터 산소발생기" or "산소발생기 배터리 2개 포함". What is listed after the
 * item does not: "산소발생기 (배터리 2개)", "산소발생기 5L, 충전기". In doubt it is a device, which must not be missing in a claim.
 */
function isAccessory(name = ''): boolean {
  const [last] = name
    .replace(/\(.*?\)|\[.*?\]|[+,].*/g, '')
    .split(CONCENTRATOR)
    .slice(-1)
  // "산소발생기용 증류수"
  return /^용(?!량)/.test(last) || ENDS_WITH_ACCESSORY.test(last.trim())
}

/** In the order in which `deviceKindsOf` relies on them. */
const textsOf = ({ kind = '', subcategory = '', name = '', model = '', category = '' }: ItemNames) => [
  kind,
  subcategory,
  name,
  model,
  category,
]

/** Excludes accessories. */
export const isConcentrator = (item: ItemNames): boolean =>
  !isAccessory(item.name) && textsOf(item).some((text) => CONCENTRATOR.test(text) && !isAccessory(text))

/** Concentrators and goods used with them. Before they are ordered, it is checked whether they are rented out. */
export const isRespiratoryItem = (item: ItemNames): boolean =>
  textsOf(item).some((text) => CONCENTRATOR.test(text) || text.includes('호흡(석션용품)'))

/** Any product for oxygen therapy. An oximeter only measures. */
export const isOxygenItem = ({ subcategory, kind, name }: ItemNames): boolean =>
  [subcategory, kind, name].some((text) => /산소(?!\s*포화)|oxygen/i.test(text ?? ''))

/** The devices of an oxygen order. In old orders they may not be named as concentrators. */
export function oxygenDevicesOf<Line extends { item: ItemNames }>(lines: readonly Line[]): Line[] {
  const concentrators = lines.filter(({ item }) => isConcentrator(item))
  if (concentrators.length) return concentrators
  return lines.filter(({ item }) => isOxygenItem(item) && !isAccessory(item.name))
}

/** Both kinds if one text names both: "가정용/휴대용 겸용". */
export function deviceKindsOf(item: ItemNames): DeviceKind[] {
  const kindsIn = (text: string) => [
    ...(/가정|home/i.test(text) ? (['가정용'] as const) : []),
    ...(/휴대|portable/i.test(text) ? (['휴대용'] as const) : []),
  ]
  return (
    textsOf(item)
      .map(kindsIn)
      .find(({ length }) => length) ?? []
  )
}

/** "" if unknown. */
export const deviceKindOf = (item: ItemNames): DeviceKind | '' => deviceKindsOf(item)[0] ?? ''
