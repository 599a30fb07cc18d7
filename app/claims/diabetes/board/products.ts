/*
 * Sorts listed items into kinds by the words in their names, and matches items against a search
 * text. The list of kinds also feeds the key type, so an entry added to it widens `ProductKind`
 * without another edit.
 */
import { searchText } from '@/core/text/text'
import type { ListedItem } from '@bridge/server'

/** Kinds of consumables, with the words that identify them. The first match counts. */
export const DIABETES_PRODUCT_KINDS = [
  {
    key: 'cgm',
    label: '연속혈당측정용 전극(센서)',
    short: 'CGM',
    words: ['연속혈당', '전극', '센서'],
  },
  {
    key: 'needle',
    label: '인슐린 주사바늘',
    short: '주사바늘',
    words: ['인슐린주사바늘', '펜니들', '주사바늘', '주사침'],
  },
  { key: 'lancet', label: '채혈침', short: '채혈침', words: ['채혈침', '란셋', '란세트', '채혈'] },
  {
    key: 'strip',
    label: '혈당측정검사지',
    short: '검사지',
    words: ['혈당측정검사지', '혈당검사지', '혈당시험지', '검사지', '시험지', '스트립'],
  },
] as const
export type ProductKind = (typeof DIABETES_PRODUCT_KINDS)[number]['key'] | 'etc'

export function kindOfProduct({ name1, name3 }: Pick<ListedItem, 'name1' | 'name3'>): ProductKind {
  // The comma stops a word from matching across the end of one name and the start of the next.
  // With "센서" in name1 and "채혈침" in name3 the result is `cgm`, as that kind is listed first.
  const names = `${searchText(name1)},${searchText(name3)}`
  return DIABETES_PRODUCT_KINDS.find(({ words }) => words.some((word) => names.includes(word)))?.key ?? 'etc'
}

export const matchesProduct = (item: ListedItem, search: string): boolean =>
  [item.name3, item.name1, item.company, item.icode].some((text) =>
    searchText(text).includes(searchText(search)),
  )
