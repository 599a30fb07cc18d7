import { isDiabetesLine, wordsOf } from './line-kinds'
import { numberOf, textOf, wholeNumber, type OrderLineDraft } from './order-record'

export interface DailyCounts {
  days: number
  bloodTests: number
  injections: number
}

export interface AllowedQuantity {
  productName: string
  allowableQty: number
  currentQty: number
  isBox: boolean
  /** Which daily count the allowance hangs on. */
  countType: 'blood' | 'insulin' | null
  countMissing: boolean
  line: OrderLineDraft
}

export const productNameOf = (line: Partial<OrderLineDraft>): string =>
  line.name3 || line.name2 || line.name || '품목명 없음'

function countTypeOf(line: OrderLineDraft): AllowedQuantity['countType'] {
  const kind = textOf(line.name1)
  if (textOf(line.name0).startsWith('당뇨용품')) {
    if (kind.includes('인슐린')) return 'insulin'
    if (kind.includes('시험지')) return 'blood'
  }
  const words = wordsOf(line)
  if (/혈당|검사지|시험지|스트립|채혈침/.test(words)) return 'blood'
  return /주사침|주사바늘|주사기/.test(words) ? 'insulin' : null
}

/** How many of each diabetes line the prescription covers, in boxes where it is sold in boxes. */
export function allowedQuantities(lines: OrderLineDraft[], counts: DailyCounts): AllowedQuantity[] {
  if (counts.days <= 0) return []
  const perDay = { blood: counts.bloodTests, insulin: counts.injections }
  return lines.filter(isDiabetesLine).map((line) => {
    const countType = countTypeOf(line)
    const daily = countType ? perDay[countType] : 1
    const perBox = line.type === '박스' ? wholeNumber(line.pieces_per_box) : 0
    return {
      productName: productNameOf(line),
      allowableQty: Math.floor((counts.days * Math.max(0, daily)) / (perBox > 0 ? perBox : 1)),
      currentQty: numberOf(line.quantity),
      isBox: perBox > 0,
      countType,
      countMissing: countType !== null && daily <= 0,
      line,
    }
  })
}
