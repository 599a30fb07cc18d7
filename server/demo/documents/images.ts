/*
 * Draws small pictures from plain shapes at fixed coordinates. Later shapes cover earlier ones, so
 * the order of the calls is the stacking order from back to front. Each function returns a single
 * drawing less than 500 wide, which `drawDocument` enlarges to scale 2 when it makes a PNG.
 */
import type { Row } from '../../engine'
import { Drawing, ink } from './drawing'
import { linesOf, residentNumber } from './form'

/** An identity card with an invented number. */
export function identityCard({ name, number, address = '', addressdetail = '' }: Row): Drawing {
  const card = new Drawing(320, 204)
    .area(0, 0, 320, 204, [214, 226, 232], 10)
    .area(6, 6, 308, 192, [244, 248, 246], 8)
  card.area(216, 42, 84, 104, [201, 214, 222], 4)
  // Head and shoulders share the centre of the portrait box, x = 258, and the shoulders end at its
  // lower edge, y = 146.
  card.area(240, 58, 36, 40, [150, 132, 118], 18).area(226, 104, 64, 42, [88, 112, 138], 16)
  card
    .text('주민등록증', 20, 18, { size: 17, bold: true, colour: [40, 70, 90] })
    .text('견본', 300, 20, { size: 9, align: 'right', colour: [170, 60, 60] })
  // '-' takes the place of a number without digits.
  card.text(name, 20, 58, { size: 16, bold: true }).text(residentNumber(number) || '-', 20, 86, { size: 12 })
  // Lines end at x = 204, just before the portrait at 216. A fourth line would start at y = 154
  // and run into the date at 164, so the rest is dropped.
  linesOf(`${address} ${addressdetail}`, 184, 9)
    .slice(0, 3)
    .forEach((line, index) => card.text(line, 20, 112 + index * 14, { size: 9 }))
  return card.text('2018. 5. 21.', 160, 164, { size: 9, align: 'center' }).seal('시장', 268, 172, 13)
}

/** The company's seal. */
export const stamp = ({ firm }: Row): Drawing => new Drawing(72, 72, true).seal(firm.name, 36, 36, 32)

export const signature = ({ name }: Row): Drawing =>
  new Drawing(150, 56, true).text(name, 14, 10, { size: 34, colour: ink }).line([[10, 48], [70, 40], [140, 46]], 1.4, ink, true) // prettier-ignore

/** A photo of an installed concentrator, beside the patient's bed. */
export function installation(): Drawing {
  const room = new Drawing(480, 360)
    .area(0, 0, 480, 266, [229, 226, 214])
    .area(0, 266, 480, 94, [184, 142, 98])
  room
    .area(30, 36, 128, 144, [250, 250, 250])
    .area(39, 45, 50, 126, [186, 220, 236])
    .area(98, 45, 51, 126, [206, 230, 242])
  room.area(26, 214, 132, 54, [214, 122, 96], 10).area(18, 252, 148, 40, [196, 100, 78], 10)
  // Drawn before the machine, whose left edge at 262 then hides the end of the hose at 268.
  room.line([[150, 238], [190, 330], [226, 200], [268, 176]], 5, [170, 216, 204], true) // prettier-ignore
  room.area(262, 88, 144, 204, [198, 214, 216], 18).area(265, 91, 138, 198, [249, 251, 252], 16)
  room
    .area(284, 112, 100, 42, [36, 66, 80], 6)
    .text('2.0 L', 334, 120, { size: 26, align: 'center', colour: [120, 230, 190] })
  room.area(288, 172, 24, 24, [32, 156, 116], 12).area(352, 172, 24, 24, [214, 221, 224], 12)
  for (const y of [216, 229, 242]) room.area(286, y, 96, 3, [204, 212, 214])
  room.area(280, 284, 20, 20, [70, 70, 72], 10).area(366, 284, 20, 20, [70, 70, 72], 10)
  return room
}
