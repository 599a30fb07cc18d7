import type { StockItemForm } from '@bridge/server'
import { joinLocation, totalOf, type ItemTarget, type ItemUnit } from '../stock-item'

/** Form fields of a new item. */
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

interface ChosenCategories {
  first?: { num: number; name: string }
  second?: { num: number; name: string }
}

/** Only oxygen concentrators have a kind, home or portable. It sets their rent. */
export const isOxygenProduct = ({ first, second }: ChosenCategories): boolean =>
  first?.name === '호흡(석션용품)' && second?.name === '산소발생기'

/** The message for the first invalid field, "" if all are valid. */
export function errorOf(product: NewProduct, categories: ChosenCategories): string {
  if (!categories.first) return '카테고리1을 선택해주세요.'
  if (!categories.second) return '카테고리2를 선택해주세요.'
  const required: [label: string, value: unknown][] = [
    ['품목명', product.name3.trim()],
    ['수량', product.quantity],
    ['대상', product.target],
    ['과세구분', product.tax],
    // A concentrator's rent depends on its kind, and no other page can add a missing kind.
    ['구분', !isOxygenProduct(categories) || product.name2],
    ['박스당 개수', product.type !== '박스' || product.pieces_per_box],
  ]
  const missing = required.find(([, value]) => !value)
  if (missing) return `${missing[0]}을(를) 입력해주세요.`
  return Number(product.quantity) < 0 ? '수량은 0보다 커야 합니다.' : ''
}

/** A file, or a web image that the server downloads. */
export type Picture = { file: File } | { url: string; title: string }

/** The request fields. Missing values are sent as "". */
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
    // The server expects a list with one comma-separated text.
    ...(hashtags.length && { hashtags: JSON.stringify([hashtags.join(',')]) }),
  }
}

/** Rental orders would contain such an item for 0 won. */
export const lacksRent = ({ target, price2 }: NewProduct): boolean =>
  target !== '구입' && !(Number(price2) > 0)
