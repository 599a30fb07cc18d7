import type { StockItemForm } from '@bridge/server'
import { joinLocation, totalOf, type ItemTarget, type ItemUnit } from '../stock-item'

/** An item as it is entered. */
export interface NewProduct {
  name2: string
  name3: string
  name4: string
  code: string
  company: string
  target: ItemTarget
  type: ItemUnit
  color: string
  size: string
  note: string
  quantity: number | null
  pieces_per_box: number | null
  piece_quantity: number | null
  location1: string
  location2: string
  tax: string
  price: number | null
  price2: number | null
  price3: number | null
  bcode: string
  icode: string
  hashtags: string[]
}

export const newProduct = (): NewProduct => ({
  name2: '',
  name3: '',
  name4: '',
  code: '',
  company: '',
  target: '구입',
  type: '낱개',
  color: '',
  size: '',
  note: '',
  quantity: 1,
  pieces_per_box: null,
  piece_quantity: null,
  location1: '',
  location2: '',
  tax: '과세',
  price: null,
  price2: null,
  price3: null,
  bcode: '',
  icode: '',
  hashtags: [],
})

/** The two categories of an item; a missing one has neither number nor name. */
interface ChosenCategories {
  first?: { num: number; name: string }
  second?: { num: number; name: string }
}

/** Only these have a kind, home or portable, from which their rent follows. */
export const isOxygenProduct = ({ first, second }: ChosenCategories): boolean =>
  first?.name === '호흡(석션용품)' && second?.name === '산소발생기'

/** The first thing that keeps an item from being registered; empty when there is none. */
export function faultOf(product: NewProduct, categories: ChosenCategories): string {
  if (!categories.first) return '카테고리1을 선택해주세요.'
  if (!categories.second) return '카테고리2를 선택해주세요.'
  const required: [label: string, value: unknown][] = [
    ['품목명', product.name3.trim()],
    ['수량', product.quantity],
    ['대상', product.target],
    ['과세구분', product.tax],
    // The rent rule of a concentrator hangs on its kind, and no other screen can add it.
    ['구분', !isOxygenProduct(categories) || product.name2],
    ['박스당 개수', product.type !== '박스' || product.pieces_per_box],
  ]
  const missing = required.find(([, value]) => !value)
  if (missing) return `${missing[0]}을(를) 입력해주세요.`
  return Number(product.quantity) < 0 ? '수량은 0보다 커야 합니다.' : ''
}

/** A file, or a picture of the web that the server fetches. */
export type Picture = { file: File } | { url: string; title: string }

/** What the server gets. What is not known goes as an empty text. */
export function registrationOf(
  { location1, location2, hashtags, ...product }: NewProduct,
  { first, second }: ChosenCategories,
  picture: Picture | null,
): StockItemForm {
  const boxes = product.type === '박스' ? {} : { pieces_per_box: null, piece_quantity: null }
  const item = {
    name0: first?.name,
    name1: second?.name,
    category1_id: first?.num,
    category2_id: second?.num,
    ...product,
    ...boxes,
    all_quantity: totalOf(product),
    location: joinLocation(location1, location2),
  }
  return {
    ...Object.fromEntries(Object.entries(item).map(([name, value]) => [name, value ?? ''])),
    ...(picture &&
      ('file' in picture ? { image: picture.file } : { imageUrl: picture.url, imageTitle: picture.title })),
    // One text in a list: that is how the server takes keywords from this form.
    ...(hashtags.length && { hashtags: JSON.stringify([hashtags.join(',')]) }),
  }
}

/** Such an item would go into rental orders for nothing. */
export const lacksRent = ({ target, price2 }: NewProduct): boolean =>
  target !== '구입' && !(Number(price2) > 0)
