import type { Call, Route, Row } from '../engine'

/** The outside image search is out of reach here: the company's own product pictures are what can be found. */
function search({ records, files, input }: Call): Row {
  const words = String(input.query ?? '')
    .trim()
    .split(/\s+/)
    .filter(Boolean)
  const items = words.length ? records.list('stock_items', { name3: { contains: words } }) : []
  const names = new Map(items.map((item) => [String(item.num), item.name3]))
  const start = Math.max(Number(input.start) || 1, 1) - 1
  const pictures = files
    .list('product', [...names.keys()])
    .slice(start, start + (Number(input.display) || 20))
  const images = pictures.map(({ id, url, owner }) => ({
    id,
    link: url,
    thumbnail: url,
    title: names.get(owner),
    sizewidth: '640',
    sizeheight: '640',
  }))
  return { data: { images } }
}

export const imageSearchRoutes: Route[] = [{ on: 'GET /naver/searchImages', run: search }]
