/*
 * Invents the personal details of the demo's people: names, addresses, phone numbers and resident
 * numbers. The values are drawn from the Random that the caller passes in, so the same seed and
 * the same order of calls give the same people. Adding, removing or reordering a draw therefore
 * shifts what is drawn after it. The sex is drawn only when the caller leaves it out, which costs
 * one more draw.
 */
import type { Row } from '../engine'
import type { Random } from './random'

/**
 * inventName picks one character of this string, so repeats act as weights: 김 stands here five
 * times and 강 once.
 */
const surnames =
  '김김김김김이이이이박박박최최정정강조윤장임한오서신권황안송홍유고문양손배백허남심노하곽성차주우구'
/** Given names by generation and sex. */
const givenNames = {
  old: {
    man: '영수 영호 정호 성호 상철 종수 병철 기영 동수 재호 광수 춘식 만수 대식 용길 태식 창호 판석',
    woman:
      '영자 순자 정자 춘자 경자 옥순 복순 말순 영숙 정숙 미숙 경숙 은숙 명희 순희 영희 정희 금례 분남 점순 귀례 옥희',
  },
  young: {
    man: '현우 지훈 민재 서준 도현 준서 시우 하준 지민 유찬 가온',
    woman: '하늘 수빈 예은 서연 지우 하은 유진 은지 혜진 미영 지영 소영 보람 나래 다은',
  },
}

interface Kind {
  isYoung?: boolean
  isWoman?: boolean
}

/** Long names, which test the width of columns, and foreign ones. */
const longNames = [
  '남궁산들바람',
  '황보 아름드리',
  '응우옌 티 탄 흐엉',
  '알렉산드라 파블로브나 김',
  '선우은하수별',
]

/** Real regions. The streets are invented. */
const regions: [postcode: string, address: string][] = [
  ['16201', '경기도 수원시 팔달구'],
  ['16410', '경기도 수원시 권선구'],
  ['16508', '경기도 수원시 영통구'],
  ['18312', '경기도 화성시 봉담읍'],
  ['17011', '경기도 용인시 기흥구'],
  ['15801', '경기도 군포시'],
  ['14002', '경기도 안양시 만안구'],
  ['15307', '경기도 안산시 단원구'],
  ['17703', '경기도 평택시'],
  ['18104', '경기도 오산시'],
  ['07501', '서울특별시 강서구'],
  ['08803', '서울특별시 관악구'],
  ['21505', '인천광역시 남동구'],
  ['35201', '대전광역시 서구'],
  ['31106', '충청남도 천안시 서북구'],
  ['24201', '강원특별자치도 춘천시'],
]
const streets =
  '한빛로 가온길 샘터로 달맞이로 은행나무길 솔바람로 물레방아길 새들로 들꽃길 하늘채로 나루터길 느티로'.split(
    ' ',
  )
const estates = '가온마을 한빛타운 샛별아파트 푸른솔아파트 늘봄빌라 새솔마을 햇살연립'.split(' ')

export function inventAddress(random: Random): Row {
  const [postcode, region] = random.pick(regions)
  const house = random.isTrue(0.3)
    ? `${random.between(1, 180)}-${random.between(1, 30)}`
    : random.between(1, 320)
  const flat = `${random.between(101, 118)}동 ${random.between(1, 20)}0${random.between(1, 6)}호`
  return {
    address_num: postcode,
    address: `${region} ${random.pick(streets)} ${house}`,
    address_detail: random.isTrue(0.7) ? `${random.pick(estates)} ${flat}` : '',
  }
}

/** A number in a range that no operator assigns. */
export const inventPhone = (random: Random) => `0100000${random.digits(4)}`

/** A resident number with a wrong check digit, which belongs to no real person. */
export function inventResidentNumber(
  random: Random,
  oldest: number,
  youngest: number,
  isWoman = random.isTrue(0.5),
): string {
  const two = (number: number) => String(number).padStart(2, '0')
  const year = random.between(oldest, youngest)
  const century = year < 2000 ? 1 : 3
  // Days stop at 28, so that the date exists in every month.
  const born = `${two(year % 100)}${two(random.between(1, 12))}${two(random.between(1, 28))}`
  const digits = `${born}${century + Number(isWoman)}${random.digits(5)}`
  // The weights run from 2 to 9 and then start again at 2. With a sum of 100 the right digit is
  // (11 - 1) % 10 = 0, and adding 1 to 9 modulo 10 can give every digit but that one.
  const sum = [...digits].reduce((total, digit, index) => total + Number(digit) * ((index % 8) + 2), 0)
  const right = (11 - (sum % 11)) % 10
  return `${digits.slice(0, 6)}-${digits.slice(6)}${(right + random.between(1, 9)) % 10}`
}

export function inventName(
  random: Random,
  { isYoung = false, isWoman = random.isTrue(0.5) }: Kind = {},
): string {
  // Long names ignore the sex and the generation asked for.
  if (random.isTrue(0.015)) return random.pick(longNames)
  const names = givenNames[isYoung ? 'young' : 'old'][isWoman ? 'woman' : 'man']
  return random.pick([...surnames]) + random.pick(names.split(' '))
}
