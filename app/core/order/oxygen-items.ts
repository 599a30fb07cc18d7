import type { Item } from './line'

/** Decides for all screens which lines of an order are rented concentrators, and of which kind. */

/** What is known of an item. */
export type ItemNames = Partial<Pick<Item, 'category' | 'subcategory' | 'kind' | 'name' | 'model'>>
export type DeviceKind = '가정용' | '휴대용'

/** An oximeter only measures. */
const OXYGEN = /산소(?!\s*포화)|oxygen/i

/** The form for new items demands a kind for everything in this category. */
const isRegistered = ({ category = '', subcategory = '', kind = '' }: ItemNames) =>
  [category, subcategory].some((name) => /^산소\s*발생기$/.test(name)) &&
  [subcategory, kind].some((name) => /^(가정용|휴대용)$/.test(name))

/** Companies can name their categories differently. A broad category such as 산소·호흡 doesn't count. */
const isNamed = ({ category = '', subcategory, kind, name }: ItemNames) =>
  /산소\s*발생기/.test(category) ||
  [subcategory || category, kind, name].some((text) => OXYGEN.test(text ?? ''))

/**
 * The rented concentrators of an order, including collected ones. Names count only if no line is registered as a home or portable
 * device, so that goods rented with a device don't count.
 */
export function concentratorsOf<Line extends { item: ItemNames; trade?: string | null }>(
  lines: readonly Line[],
): Line[] {
  const rented = lines.filter(({ trade }) => trade === '대여')
  const registered = rented.filter(({ item }) => isRegistered(item))
  return registered.length ? registered : rented.filter(({ item }) => isNamed(item))
}

export const hasConcentrator = (lines: Parameters<typeof concentratorsOf>[0]): boolean =>
  concentratorsOf(lines).length > 0

/** "" if unknown. The kind as registered comes before the names. */
export function deviceKindOf({ kind, subcategory, name, model, category }: ItemNames): DeviceKind | '' {
  const texts = [kind, subcategory, name, model, category].map((text) => text ?? '')
  const said = texts.find((text) => /가정|휴대|home|portable/i.test(text)) ?? ''
  return /가정|home/i.test(said) ? '가정용' : said && '휴대용'
}
