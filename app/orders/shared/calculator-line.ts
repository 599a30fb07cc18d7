import { isAssistiveLine, isDiabetesLine, isOxygenLine, itemNameOf, tradeOf } from './line-kinds'
import { numberOf, textOf, type OrderLineDraft } from './order-record'

/** An order line as the claim calculator takes it. */
export const toCalculatorLine = (line: OrderLineDraft) => ({
  id: line.num || line.b_product_id || 0,
  name: itemNameOf(line) || '품목명 없음',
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
  isOxygen: isOxygenLine(line),
  isAssistance: isAssistiveLine(line),
})
