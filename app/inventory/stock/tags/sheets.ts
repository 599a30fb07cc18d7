/*
 * Builds whole HTML documents of tags from plain data, without touching a page. Each document
 * builder turns its tags into card markup and hands it, with its own page style, to `sheetsHtml`,
 * which divides the cards into sheets and adds the shared style. Item texts and image URLs are
 * escaped where the cards are made, because `sheetsHtml` inserts what it gets unchanged.
 * `locationPayload` stands apart: it makes the text that goes into a location's QR code, not the
 * image.
 */
import { escapeHtml } from '@/core'

/** Images are URLs, "" for none. */
export interface PriceTag {
  title: string
  option: string
  price: string
  /**
   * The image of the QR code, not the text encoded in it.
   */
  code: string
  picture: string
}
export interface LocationTag {
  location: string
  /**
   * An image URL too, but drawn without a check for blank, so it must be filled in.
   */
  code: string
}

/**
 * The documents load no font themselves, so the later names apply wherever Pretendard is not
 * available.
 */
const FONT = `font-family: Pretendard, 'Malgun Gothic', sans-serif`

/**
 * Seventeen tags at ten per sheet give two slices, the second with seven; no tags give an empty
 * body. `perSheet` has to agree with the grid in `style`: the saved tags have eight rows of two
 * columns for their sixteen cards. `title` and `style` are not escaped, so pass fixed text only.
 */
function sheetsHtml(title: string, tags: readonly string[], perSheet: number, style: string): string {
  const sheets = Array.from({ length: Math.ceil(tags.length / perSheet) }, (_, sheet) =>
    tags.slice(sheet * perSheet, (sheet + 1) * perSheet).join(''),
  )
  // The page break stands between sheets, so no blank page follows the last one. The builder's
  // style comes after the shared rules and can therefore override them, as the location labels do
  // with the columns.
  return `<!doctype html><html lang="ko"><head><meta charset="utf-8"><title>${title}</title><style>
    * { box-sizing: border-box; print-color-adjust: exact }
    body { margin: 0; ${FONT}; word-break: keep-all }
    .sheet { display: grid; grid-template-columns: 1fr 1fr }
    .sheet + .sheet { break-before: page }
    ${style}</style></head><body>${sheets.map((sheet) => `<section class="sheet">${sheet}</section>`).join('')}</body></html>`
}

/**
 * A blank option, code or picture leaves out its whole element, because `'' && …` yields the empty
 * text. This avoids broken images and empty gaps.
 */
const priceCard = ({ title, option, price, code, picture }: PriceTag) => `<div class="price-card">
  <div class="product-info">
    <div class="product-title">${escapeHtml(title)}</div>
    ${option && `<div class="product-option">${escapeHtml(option)}</div>`}
    <div class="product-price">${escapeHtml(price)}</div>
  </div>
  ${code && `<img class="qr-code" src="${escapeHtml(code)}" alt="">`}
  ${picture && `<img class="product-image" src="${escapeHtml(picture)}" alt="">`}
</div>`

/**
 * Cuts text after a number of lines, which each rule sets with its own `-webkit-line-clamp`; the
 * clamp has no effect without this display and orientation. Breaking anywhere keeps a long word
 * without spaces inside the card.
 */
const LONG_TEXT =
  'display: -webkit-box; -webkit-box-orient: vertical; overflow: hidden; overflow-wrap: anywhere'

/** Cards of 80 × 45 mm to cut out, ten per sheet. Five rows fill the exact height of a sheet. */
export const printedPriceTags = (tags: readonly PriceTag[]): string =>
  sheetsHtml(
    '가격표 인쇄',
    tags.map(priceCard),
    10,
    `@page { size: A4; margin: 15mm }
    .sheet { gap: 8mm; padding: 5mm 5mm 0 }
    .price-card { position: relative; width: 80mm; height: 45mm; padding: 10px; border: 2px solid #0f4c5c; border-radius: 4px; overflow: hidden }
    .product-info { height: 100%; padding: 0 25mm 10mm 0 }
    .product-title { margin-bottom: 8px; font-size: 16px; font-weight: bold; line-height: 1.2; -webkit-line-clamp: 3; ${LONG_TEXT} }
    .product-option { margin: 8px 0 10px; color: #0f4c5c; font-size: 14px; font-weight: 500; line-height: 1.2; -webkit-line-clamp: 2; ${LONG_TEXT} }
    .product-price { color: #333; font-size: 16px; font-weight: bold }
    .qr-code, .product-image { position: absolute; right: 10px; width: 18mm; height: 18mm; object-fit: contain }
    .qr-code { top: 10px }
    .product-image { bottom: 10px }`,
  )

/** Cards to view on screen or to send, sixteen per page. */
export const savedPriceTags = (tags: readonly PriceTag[]): string =>
  sheetsHtml(
    '가격표',
    tags.map(priceCard),
    16,
    `@page { size: A4; margin: 0 }
    .sheet { grid-template-rows: repeat(8, 1fr); gap: 4mm; height: 296.9mm; padding: 10mm }
    .price-card { display: flex; align-items: center; gap: 10px; min-height: 0; padding: 6px; border: 2px solid #0f4c5c; border-radius: 4px; overflow: hidden }
    .product-info { flex: 1; min-width: 0 }
    .product-title { font-size: 13px; font-weight: bold; line-height: 1.3; -webkit-line-clamp: 2; ${LONG_TEXT} }
    .product-option { margin: 4px 0; color: #0f4c5c; font-size: 11px; line-height: 1.2; -webkit-line-clamp: 2; ${LONG_TEXT} }
    .product-price { margin-top: 4px; color: #0f4c5c; font-size: 14px; font-weight: 800 }
    .qr-code { width: 75px; height: 75px }
    .product-image { width: 80px; height: 80px; object-fit: contain }`,
  )

/** Width for the name beside its QR code, in pixels. */
const NAME_WIDTH = 126
/** Long names get a smaller font, so that they don't overlap the QR code. */
function nameSize(location: string): number {
  // Estimates the width in ems: 1 for a Korean letter, 0.68 for most ASCII signs and 0.4 for
  // narrow ones. "창고-123" gives 2 + 0.4 + 3 × 0.68 = 4.44, and 126 / 4.44 rounds down to 28
  // pixels.
  const ems = [...location].reduce(
    (sum, letter) => sum + (/[ -~]/.test(letter) ? (/[-.: ]/.test(letter) ? 0.4 : 0.68) : 1),
    0,
  )
  // Short names stop at 50: "A-1" has 1.76 ems and would otherwise get 71. The limit also catches
  // an empty name, where the division gives Infinity.
  return Math.min(50, Math.floor(NAME_WIDTH / ems))
}

/** Labels of 80 × 45 mm for shelves and bins, ten per sheet. */
export const printedLocationTags = (tags: readonly LocationTag[]): string =>
  sheetsHtml(
    '위치 QR 코드 인쇄',
    tags.map(
      ({ location, code }) => `<div class="location-qr-tag">
        <div class="location-name" style="font-size: ${nameSize(location)}px">${escapeHtml(location)}</div>
        <div class="qr-code-area"><img class="location-qr-code" src="${escapeHtml(code)}" alt=""></div>
      </div>`,
    ),
    10,
    `@page { size: A4; margin: 5mm }
    body { width: 200mm }
    .sheet { grid-template-columns: 95mm 95mm; justify-content: center; align-content: start; gap: 3mm; min-height: 280mm; padding: 2mm }
    .location-qr-tag { position: relative; display: grid; place-items: center; width: 80mm; height: 45mm; margin-bottom: 2mm; padding: 15px; border: 2px solid #0f4c5c; border-radius: 8px; overflow: hidden }
    .location-name { font-weight: bold; line-height: 1.2; white-space: nowrap }
    .qr-code-area { position: absolute; top: 17px; right: 17px; width: 16mm; height: 16mm; border: 1px solid #ddd; border-radius: 4px; background: #fff }
    .location-qr-code { display: block; width: 100%; height: 100%; object-fit: contain }`,
  )

/** Content of a location's QR code. As encoded JSON, it can't be confused with a barcode. */
export function locationPayload(location: string): string {
  // `btoa` throws on characters above 255, such as Korean letters, so the JSON is first turned
  // into UTF-8 bytes. A reader has to undo the steps in reverse: base64, UTF-8, JSON.
  const bytes = new TextEncoder().encode(JSON.stringify({ location }))
  return btoa(String.fromCharCode(...bytes))
}
