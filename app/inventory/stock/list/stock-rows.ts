import type { ListedItem } from '@bridge/server'
import {
  barcodeOf,
  colourOf,
  itemNameOf,
  bypassCache,
  ownPictureOf,
  pieceCountOf,
  sizeOf,
  parseWon,
} from '../../catalogue/stock-item'

/** Stock compared with the safety stock, most urgent first. */
const STOCK_STATUSES = ['품절', '부족', '안전', '충분'] as const
type StockStatus = (typeof STOCK_STATUSES)[number]

function stockStatusOf(current: number, safety: number): StockStatus {
  if (current <= 0) return '품절'
  if (current < safety) return '부족'
  return current === safety ? '안전' : '충분'
}

/** An item in the stock list. */
export interface StockRow {
  num: number
  category: string
  name: string
  /** The model. */
  spec: string
  code: string
  target: string
  barcode: string
  /** The sale price, or the monthly rent if there is none. */
  price: number
  isRentalPrice: boolean
  color: string
  size: string
  /** In pieces. */
  current: number
  note: string
  safety: number
  status: StockStatus
  /** The URL of its image. */
  image: string
  item: ListedItem
}

/** `time`: when images were last reloaded. */
export function stockRowOf(item: ListedItem, time = 0): StockRow {
  const [sale, rent] = [parseWon(item.price), parseWon(item.price2)]
  const current = pieceCountOf(item)
  const safety = Math.trunc(Number(item.safety)) || 0
  return {
    num: item.num,
    category: item.name0 ?? '',
    name: itemNameOf(item),
    spec: item.name4 ?? '',
    code: item.code ?? '',
    target: item.target ?? '',
    barcode: barcodeOf(item),
    price: sale > 0 ? sale : rent,
    isRentalPrice: sale <= 0 && rent > 0,
    color: colourOf(item),
    size: sizeOf(item),
    current,
    note: item.note ?? '',
    safety,
    status: stockStatusOf(current, safety),
    image: bypassCache(ownPictureOf(item), time),
    item,
  }
}

/** The order of categories. Each line has words to find in their names. */
const CATEGORY_WORDS = [
  ['보행보조복지용구'],
  ['욕창관련용품'],
  ['간병배변목욕'],
  ['환자주변재활'],
  ['당뇨용품'],
  ['의료소모품'],
  ['한방찜질용품'],
  ['안마지압용품'],
  ['물리치료용품'],
  ['병원용품'],
  ['보호대'],
  ['건강측정'],
  ['기타용품'],
  ['호흡', '석션'],
  ['보조기기'],
]
function categoryRank(name: string): number {
  if (!name) return 100
  const at = CATEGORY_WORDS.findIndex((words) => words.some((word) => name.includes(word)))
  return at < 0 ? 99 : at + 1
}

const LETTER_SIZES = [['S', 'SS'], ['M'], ['L'], ['XL'], ['XXL', '2XL'], ['XXXL', '3XL']]
const WORD_SIZES = ['소', '중', '대', '중대형', '대형', '특대', '특대형']
/** Sorts S, M, L before 소, 중, 대 before numbers before everything else. */
function sizeRank(size: string): number {
  if (!size) return 1000
  const letters = LETTER_SIZES.findIndex((names) => names.includes(size.toUpperCase()))
  if (letters >= 0) return letters + 1
  const words = WORD_SIZES.indexOf(size)
  if (words >= 0) return words + 11
  const [digits] = /^\d+/.exec(size) ?? []
  return digits ? 100 + Number(digits) : 999
}

/** Items of one category and model. */
export interface StockGroup {
  key: string
  items: StockRow[]
  /** Total pieces. */
  total: number
}

const { compare } = new Intl.Collator('ko-KR')
const urgency = ({ status }: StockRow) => STOCK_STATUSES.indexOf(status)
const titleOf = ({ items: [first] }: StockGroup) => (first.spec || first.name).toLowerCase()

/** Groups the rows of a page. Groups are sorted by category and model, their items by size, then by urgency. */
export function stockGroupsOf(rows: readonly StockRow[]): StockGroup[] {
  const groups = new Map<string, StockGroup>()
  for (const row of [...rows].sort((one, other) => urgency(one) - urgency(other))) {
    const title = row.spec || row.name
    if (!title) continue
    const key = `${row.category}_${title}`
    const group = groups.get(key) ?? { key, items: [], total: 0 }
    group.items.push(row)
    group.total += row.current
    groups.set(key, group)
  }
  return [...groups.values()]
    .sort(
      (one, other) =>
        categoryRank(one.items[0].category) - categoryRank(other.items[0].category) ||
        compare(titleOf(one), titleOf(other)),
    )
    .map((group) => ({
      ...group,
      items: group.items.sort((one, other) => sizeRank(one.size) - sizeRank(other.size)),
    }))
}
