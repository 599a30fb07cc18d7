import { isDiabetesLine, tradeOf } from './line-kinds'
import { numberOf, textOf, type OrderLineDraft } from './order-record'

const saysOneOf = (line: OrderLineDraft, ...words: string[]) =>
  words.some((word) => textOf(line.name).includes(word))

/** An order line as the claim calculator takes it. */
export const toCalculatorLine = (line: OrderLineDraft) => ({
  id: line.num || line.b_product_id || 0,
  name: line.name2 || line.name || '품목명 없음',
  category: textOf(line.name1),
  name4: textOf(line.name4),
  price: numberOf(line.unitprice) || numberOf(line.buyprice) || numberOf(line.price),
  quantity: numberOf(line.quantity),
  target: tradeOf(line) || '구입',
  company: textOf(line.company),
  code: textOf(line.code),
  bcode: textOf(line.bcode),
  type: line.type || '낱개',
  pieces_per_box: line.pieces_per_box || 1,
  isDiabetes: isDiabetesLine(line),
  isOxygen: line.name1 === '산소발생기' || saysOneOf(line, '산소'),
  isAssistance: line.name1 === '보조기기' || saysOneOf(line, '보조기기', '지팡이', '목발', '워커'),
})
