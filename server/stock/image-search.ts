/*
 * Splits the query into words, finds products by name, and returns a page of their images, those
 * matching more words first.
 */
import type { Call, Route, Row } from '../engine'

/** The external image search can't be reached from here. Finds images of the company's own products instead. */
function search({ records, files, input }: Call): Row {
  // Words of a single character are dropped, and without a longer word there are no results.
  const words = String(input.query ?? '')
    .toLowerCase()
    .split(/\s+/)
    .filter((word) => word.length > 1)
  const items = words.length ? records.list('stock_items', { name3: { contains: words } }) : []
  const names = new Map<string, string>(items.map((item) => [String(item.num), item.name3]))
  // Keyed by product name, so products of the same name share one picture.
  const found = new Map(files.list('product', [...names.keys()]).map((one) => [names.get(one.owner)!, one]))
  const hits = (name: string) => words.filter((word) => name.toLowerCase().includes(word)).length
  // `start` counts from 1: a start of 21 with 20 per page takes the entries at index 20 to 39.
  const start = Math.max(Number(input.start) || 1, 1) - 1
  const pictures = [...found]
    .sort(([one], [other]) => hits(other) - hits(one))
    .slice(start, start + (Number(input.display) || 20))
  const images = pictures.map(([title, { id, url }]) => ({
    id,
    link: url,
    thumbnail: url,
    title,
    sizewidth: '640',
    sizeheight: '640',
  }))
  return { data: { images } }
}

export const imageSearchRoutes: Route[] = [{ on: 'GET /naver/searchImages', run: search }]
