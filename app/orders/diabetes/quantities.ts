import type { Item, OrderLine } from '@/core/order/line'
import { isDiabetesItem, isSensor, wordsOf } from '@/core/order/line-kinds'

interface DailyCounts {
  days: number
  bloodTests: number
  injections: number
}

interface AllowedQuantity {
  productName: string
  allowableQty: number
  currentQty: number
  isBox: boolean
  /** The daily count that determines the allowed quantity. */
  countType: 'blood' | 'insulin' | null
  countMissing: boolean
  line: OrderLine
}

function countTypeOf(item: Item): AllowedQuantity['countType'] {
  if (item.category.startsWith('당뇨용품')) {
    if (item.subcategory.includes('인슐린')) return 'insulin'
    if (item.subcategory.includes('시험지')) return 'blood'
  }
  const words = wordsOf(item)
  if (/혈당|검사지|시험지|스트립|채혈침/.test(words)) return 'blood'
  return /주사침|주사바늘|주사기|펜니들/.test(words) ? 'insulin' : null
}

/** Boxes without a number of pieces can't be compared with a daily count. */
export const lacksPieces = ({ item }: OrderLine): boolean => item.isBox && item.pieces <= 1

/** Allowed quantity of each diabetes line under the prescription, in boxes or pieces. Sensors are computed separately. */
export function allowedQuantities(lines: readonly OrderLine[], counts: DailyCounts): AllowedQuantity[] {
  if (counts.days <= 0) return []
  const perDay = { blood: counts.bloodTests, insulin: counts.injections }
  return lines
    .filter((line) => isDiabetesItem(line.item) && !isSensor(line.item) && !lacksPieces(line))
    .map((line) => {
      const { name, isBox, pieces } = line.item
      const countType = countTypeOf(line.item)
      const daily = countType ? perDay[countType] : 1
      return {
        productName: name,
        allowableQty: Math.floor((counts.days * Math.max(0, daily)) / pieces),
        currentQty: line.quantity,
        isBox,
        countType,
        countMissing: countType !== null && daily <= 0,
        line,
      }
    })
}
