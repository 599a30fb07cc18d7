/*
 * Turns a stock item into the texts and picture of a price tag. The code stays empty, and a card
 * omits it, until the caller fills it in.
 */
import type { ListedItem } from '@bridge/server'
import { $apiUrls, $format } from '@/core'
import { parseWon } from '../../catalogue/stock-item'
import type { PriceTag } from './sheets'

/**
 * Without a stored URL, the address is built from the item's code, or from `num` if that is blank.
 * Encoding keeps a slash or space in a code from changing the path.
 */
function pictureOf({ imageUrl, image_url, code, num }: ListedItem): string {
  return imageUrl || image_url || `${$apiUrls.s3Bucket}/Product-image/${encodeURIComponent(code || num)}.jpg`
}

/** The price tag without its QR code. Items without a sale price show their rent. */
export function priceTagOf(item: ListedItem): PriceTag {
  // The first value under `options` goes before the item's own field. Blank parts are filtered
  // out, so a lone colour gets no slash.
  const { name3, price, price2, color, size, options } = item
  const sale = parseWon(price)
  return {
    title: name3 ?? '',
    option: [options?.color?.[0] || color, options?.size?.[0] || size].filter(Boolean).join(' / '),
    price: $format.won(sale > 0 ? sale : parseWon(price2)),
    code: '',
    picture: pictureOf(item),
  }
}
