import { findSupportAmountEntry, normalizeDeviceText } from './claim-amount'

/** Classes of assistive devices with their items, spelled as in the insurer's portal: code, space, name. */
export const DEVICE_ITEMS: Readonly<Record<string, readonly string[]>> = {
  '10 의지(다리의지 소모품 포함)·보조기·맞춤형교정용신발': [
    '1100 손가락의지-미관형',
    '1101 어깨가슴의지-미관형',
    '1102 어깨관절의지-미관형',
    '1105 팔꿈치관절의지-미관형',
    '1109 손목관절의지-미관형',
    '1110 손의지-미관형',
    '1111 어깨가슴의지-기능형',
    '1112 어깨관절의지-기능형',
    '1115 팔꿈치관절의지-기능형',
    '1119 손목관절의지-기능형',
    '1120 손의지-기능형',
    '1121 위팔의지-미관형',
    '1122 아래팔의지-미관형',
    '1123 위팔의지-기능형',
    '1124 아래팔의지-기능형',
    '1201 골반의지',
    '1202 엉덩이관절의지',
    '1203 넓적다리의지-일반형',
    '1204 넓적다리의지-실리콘형',
    '1207 무릎관절의지-일반형',
    '1208 무릎관절의지-실리콘형',
    '1213 종아리의지-일반형',
    '1214 종아리의지-실리콘형',
    '1215 발목의지-일반형',
    '1216 발목의지-실리콘형',
    '1217 발의지-일반형',
    '1218 발의지-실리콘형',
    '1301 어깨보조기',
    '1302 팔꿈치-손목-손보조기(일반형)',
    '1303 팔꿈치-손목-손보조기(각도조절형)',
    '1304 손목-손보조기',
    '1305 손가락보조기',
    '1401 목보조기(필라델피아)',
    '1402 목보조기(토머스소프트칼라)',
    '1403 목보조기(Cervical Jacket)',
    '1404 등-허리보조기(나이트테일러식)',
    '1405 등-허리-엉치보조기(윌리엄식)',
    '1406 등-허리-엉치보조기(TSLO식 재킷)',
    '1407 허리보조기(코르셋)',
    '1501 골반보조기',
    '1601 엉덩-무릎-발목-발보조기(한쪽)',
    '1602 무릎-발목-발보조기(한쪽)',
    '1603 엉덩-무릎-발목-발보조기(양쪽)',
    '1604 무릎보조기(관절운동제한장치부착)',
    '1605 무릎보조기(레녹스힐)',
    '1606 무릎보조기(인대손상용)',
    '1607 발목-발보조기(체중부하식)',
    '1608 발목-발보조기(일체형, 플라스틱형)',
    '1610 발목-발보조기(크렌자크식, 금속형)',
    '1613 발목-발보조기(관절형, 플라스틱형)',
    '1614 발목-발보조기(크렌자크식, 플라스틱형)',
    '1615 발목-발보조기(관절형, 금속형)',
    '1616 발보조기(양쪽)',
    '1706 맞춤형 교정용 신발(19세 이상)',
    '1707 맞춤형 교정용 신발(18세 이하)',
    '1901 넓적다리의지 소켓-일반형',
    '1902 넓적다리의지 소켓-실리콘형',
    '1903 종아리의지 소켓-일반형',
    '1904 종아리의지 소켓-실리콘형',
    '1905 넓적다리의지 실리콘라이너',
    '1906 종아리의지 실리콘라이너',
    '1907 발목의지 실리콘라이너',
    '1908 발목 의지 소켓-실리콘형',
    '1910 무릎관절 의지 소킷-일반형',
    '1911 무릎관절 의지 소켓-실리콘형',
    '1912 무릎관절 의지 실리콘라이너',
  ],
  '20 자세보조용구': ['1810 자세보조용구-앉기형', '1811 자세보조용구-서기형(기립훈련기)'],
  '30 전동휠체어·의료용스쿠터·이동식전동리프트·수동휠체어': [
    '1704 전동휠체어 가군',
    '1705 의료용 스쿠터',
    '1710 이동식전동리프트',
    '1711 전동휠체어 나군',
    '1823 수동휠체어-활동형',
    '1824 수동휠체어-틸딩형',
    '1825 수동휠체어-리클라이닝형',
  ],
  '40 보청기': ['3101 보청기'],
  '50 후기적합관리-n차': [
    '3111 보청기후기적합-1년차',
    '3112 보청기후기적합-2년차',
    '3113 보청기후기적합-3년차',
    '3114 보청기후기적합-4년차',
  ],
  '60 수동휠체어(일반),욕창예방메트리스·방석,전·후방보행차': [
    '1708 전방보행차',
    '1709 후방보행차',
    '1820 욕창예방방석',
    '1821 욕창예방매트리스',
    '1822 수동휠체어-일반형',
  ],
  '70 의안,저시력보조안경,콘택트렌즈,개인용음성증폭기': [
    '2101 저시력보조안경',
    '2102 콘택트렌즈',
    '2105 의안',
    '4102 개인용음성증폭기',
  ],
  '80 돋보기, 망원경': [],
  '90 지팡이,흰지팡이,목발,배터리': ['1701 지팡이', '1702 목발', '1703 전동휠체어 및 의료용 스쿠터용 전지'],
}
export const DEVICE_CLASSES = Object.keys(DEVICE_ITEMS)

/** The battery of a powered device is recorded with the claim. */
export const hasBattery = (item: string): boolean => /전동휠체어|스쿠터/.test(item)
export const isHearingAid = (deviceClass: string): boolean => deviceClass === '40 보청기'
/** The insurer approves these devices before the purchase. The claim needs the approval's document number. */
export const needsApproval = (deviceClass: string): boolean => /^[23]0/.test(deviceClass)

const wordsOf = (text: string) =>
  text
    .split(/[\s\-·()（），,]+/)
    .map(normalizeDeviceText)
    .filter(Boolean)
const devices = Object.entries(DEVICE_ITEMS).flatMap(([deviceClass, items]) =>
  items.map((item) => ({ deviceClass, item, words: wordsOf(item).slice(1) })),
)
const battery = devices.find(({ item }) => item.endsWith('전지'))

/** "무릎 보조기" has "무릎보조기". But "흰지팡이" has no "지팡이", and "전동휠체어용" no "전동휠체어". */
function hasWord(text: readonly string[], word: string): boolean {
  return text.some((_, at) => {
    const rest = text.slice(at).join('')
    return rest.startsWith(word) && rest[word.length] !== '용'
  })
}

/** The device with the longest name whose words all occur, unless the product's own name contradicts it. */
function findNamed(product: string, category: readonly string[]) {
  const text = [product, ...category].flatMap(wordsOf)
  const [named] = devices
    .filter(({ words }) => words.every((word) => hasWord(text, word.replace(/형$|^의료용$/, ''))))
    .sort((one, other) => other.item.length - one.item.length)
  if (/전지|배터리/.test(product))
    return hasBattery(product) && (!named || named === battery) ? battery : undefined
  const limit = findSupportAmountEntry(product)
  return !limit || limit === findSupportAmountEntry(named?.item) ? named : undefined
}

/**
 * Finds a device by the two names of a product's category and the product's own name. `item` is "" if only the class is certain. A
 * wrong device would change the claimed amount.
 */
export function matchDeviceFromProductName(
  first: string,
  second: string,
  product = '',
): { deviceClass: string; item: string } | null {
  const named = findNamed(product, [first, second])
  if (named) return { deviceClass: named.deviceClass, item: named.item }
  const names = [first, second].map(normalizeDeviceText)
  const [deviceClass, ...others] = DEVICE_CLASSES.filter((one) =>
    wordsOf(one).some((word) => names.includes(word)),
  )
  return deviceClass && !others.length ? { deviceClass, item: '' } : null
}
