import { careNumber, digitsOf, phoneNumbers, residentNumber } from '@bridge/imports/numbers'
import { wholeNumber } from '@bridge/imports/person'
import type { Row } from '../engine'

/** Puts the numbers of a workbook's row on a card or an order. `tell` names what is replaced or finds no place. */

export type Tell = (text: string) => void

/** All telephones, in the order of their fields. */
export const phonesOf = ({ phone1, phone2, mobile, landline }: Row): string[] =>
  [phone1, phone2, mobile, landline].flatMap(phoneNumbers)

/**
 * A telephone that the card has changes nothing. `phone1` and `phone2` replace the stored ones, but none that the row names; all
 * others fill an empty field.
 */
export function withPhones(card: Row, row: Row, tell: Tell): Row {
  const phones: string[] = [card.phone1 ?? '', card.phone2 ?? '']
  const written = new Set(phonesOf(row))
  const has = (phone: string) => phones.flatMap(phoneNumbers).some((one) => digitsOf(one) === digitsOf(phone))
  const leading = [row.phone1, row.phone2].map((cell) => phoneNumbers(cell)[0])
  for (const phone of written) {
    const first = leading.indexOf(phone)
    const places = first < 0 ? [0, 1].filter((at) => !phones[at]) : [first, 1 - first]
    const place = places.find((at) => !written.has(phoneNumbers(phones[at])[0]))
    if (has(phone)) continue
    if (place === undefined) tell(`연락처 ${phone} 저장 안 함`)
    else if (phones[place]) tell(`연락처${place + 1} ${phones[place]} → ${phone}`)
    if (place !== undefined) phones[place] = phone
  }
  return { phone1: phones[0], phone2: phones[1] }
}

/** The care number, the resident number, and a masked one or a birthday. */
export function numbersOf(...cells: unknown[]) {
  const numbers = cells.flatMap((cell) => String(cell ?? '').split('/')).map((text) => text.trim())
  const [care, resident] = [numbers.find(careNumber), numbers.find(residentNumber)]
  return { care, resident, part: numbers.find((one) => one && !wholeNumber(one)) }
}

/** Benefit clients have their care number as `number`, others their resident number. A complete one is never replaced. */
export function withNumbers({ type, ...card }: Row, cells: unknown[], tell: Tell): Row {
  const { care, resident, part } = numbersOf(...cells)
  const fill = (stored: unknown, ...others: unknown[]) =>
    wholeNumber(stored) ? stored : others.find(Boolean)
  const isBenefit = type === '급여'
  const number = isBenefit
    ? fill(card.number, care, card.number)
    : fill(card.number, resident, card.number, part, care)
  const other = wholeNumber(resident) === wholeNumber(number) ? undefined : resident
  const numbers = {
    number,
    resident: fill(card.resident, other, card.resident, isBenefit && part) || undefined,
  }
  const stored = Object.values(numbers).map(wholeNumber)
  for (const one of [care, resident])
    if (one && !stored.includes(wholeNumber(one))) tell(`번호 ${one} 저장 안 함`)
  return numbers
}
