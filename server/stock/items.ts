/*
 * Serves the stock items: listing, registering, editing, barcodes and images. Input from forms
 * passes through `fieldsOf`, which turns texts into numbers and drops what does not belong in the
 * item, and `findItem` stops requests for unknown items. Edits of quantities go through
 * `changeItem` together with a reason. A barcode may also be the number of a concentrator's unit,
 * so a new one is checked and the unit renumbered before the item is written. Images are kept in
 * the file store under the item's number.
 */
import { refuse, unwrapped, writableFields, type Call, type Reply, type Route, type Row } from '../engine'
import { renumberUnit } from '../devices/renumbering'
import { changeItem, isConcentrator, registerUnit, removeUnit, unitOf } from '../effects'

/**
 * Fields that `fieldsOf` turns into numbers.
 */
const amounts = [
  ...['quantity', 'pieces_per_box', 'piece_quantity', 'safety'],
  ...['price', 'price2', 'price3'],
]

/** Accepts "소독,멸균", a list of such texts, and that list as JSON. */
function keywords(value: unknown): string[] {
  const text = String(value ?? '')
  // A text that starts with "[" is read as JSON; a real list or a plain text ends up as a flat
  // list either way, and null as an empty one.
  const list = text.startsWith('[') ? JSON.parse(text) : [value ?? []].flat()
  const words = list.flatMap((entry: unknown) => String(entry).split(',')).map((word: string) => word.trim())
  // Removes repeats and empty words, so "소독, 멸균,,소독" gives 소독 and 멸균.
  return [...new Set<string>(words)].filter(Boolean)
}

/** Item fields of a form, which sends numbers as text and "" for an empty price. */
function fieldsOf(call: Call): Row {
  const { price, ...sent } = writableFields(call, 'stock_items')
  // The item form sends the sale price twice, once with its old name.
  const fields: Row = { ...sent, price: call.input.price ?? price }
  // Fields that were not sent stay undefined, so a partial form does not set them to 0. Of those
  // sent, "1,200" becomes 1200, and "" or null becomes 0.
  for (const name of amounts) {
    if (fields[name] !== undefined) fields[name] = Number(String(fields[name] ?? '').replaceAll(',', '')) || 0
  }
  if (fields.hashtags !== undefined) fields.hashtags = keywords(fields.hashtags)
  // Sent along by forms but not to be stored from them. `storeImage` reads the image URL from the
  // raw input, so nothing is lost by dropping it here.
  for (const name of [
    ...['image_url', 'image_title', 'identifier', 'update_existing', 'product_id'],
    ...['category1_id', 'category2_id', 'all_quantity'],
  ]) {
    delete fields[name]
  }
  return fields
}

function findItem({ records }: Call, number: unknown): Row {
  return records.get('stock_items', number) ?? refuse(404, '품목을 찾을 수 없습니다.')
}

/** Stores the image of a form. Images of other sites are not downloaded. */
function storeImage({ files, uploads, input }: Call, item: number): { imageError: boolean } {
  const [picture] = uploads
  // Finds a file of the own store behind the URL, such as the item's present image or that of
  // another product.
  const known = files.get(files.keyIn(input.image_url))
  // Nothing is replaced here, so the old image stays. Only a URL that could not be used counts as
  // an error; a form without an image does not.
  if (!picture && !known) return { imageError: Boolean(input.image_url) }
  // The bytes must be read before the removal below, because the known file may be this item's own
  // image.
  const kept = picture ?? { name: known!.name, type: known!.type, bytes: files.bytes(known!.key) }
  files.removeAll('product', item)
  files.store(kept, { kind: 'product', owner: item })
  return { imageError: false }
}

/** Items with the image URLs and `options` that screens need. */
export function withImages({ files }: Call, items: Row[]): Row[] {
  const pictures = files.list(
    'product',
    items.map((item) => item.num),
  )
  // File owners are texts, hence the conversion of `num` in the lookup below.
  const urls = new Map(pictures.map((file) => [file.owner, file.url]))
  return items.map((item) => {
    const url = urls.get(String(item.num))
    const options = { bcode: [item.bcode], color: [item.color], size: [item.size] }
    // Screens use both spellings of the URL. Without an image neither key is added, since
    // spreading undefined adds nothing.
    return { ...item, options, ...(url && { imageUrl: url, image_url: url }) }
  })
}

function list(call: Call): Row {
  const { records, input } = call
  const size = 20
  // A missing or unreadable page becomes 0, which returns the whole list.
  const page = Math.trunc(Number(input.page)) || 0
  const where = {
    name0: input.category || undefined,
    name1: input.subcategory || undefined,
    location: input.location || undefined,
  }
  const search = { text: input.search, in: ['name3', 'name4', 'code', 'bcode'] }
  const totalItems = records.count('stock_items', where, search)
  // Page 0 means all items.
  const part = page > 0 ? { limit: size, offset: (page - 1) * size } : {}
  const items = records.list('stock_items', where, { search, sort: 'name0, name1, name3, num', ...part })
  // An empty result still has one page; 41 items make 3.
  const totalPages = page > 0 ? Math.max(1, Math.ceil(totalItems / size)) : 1
  // Page links come in blocks of ten: page 23 gives 21 as the first, and the last is 30 or the
  // final page if that is lower.
  const pnStart = Math.floor((Math.max(page, 1) - 1) / 10) * 10 + 1
  return {
    contentsList: withImages(call, items),
    currentPage: page || 1,
    totalPages,
    totalItems,
    pnStart,
    pnEnd: Math.min(pnStart + 9, totalPages),
  }
}

function detail(call: Call): Row {
  // The defaults fill fields that an item has never stored.
  const {
    safety,
    productStatus = 0,
    product_condition = '',
    piece_quantity,
    hashtags = [],
    num,
  } = findItem(call, call.input.b_item_id)
  const released = call.records.list(
    'stock_logs',
    { item: num, change_type: 'stock_out' },
    { sort: 'id desc' },
  )
  return {
    safety,
    productStatus,
    productCondition: product_condition,
    piece_quantity,
    hashtags,
    response: { released, unreleased: [] },
  }
}

/** The first stock of an item is logged as received. A concentrator also gets a unit. */
function register(call: Call): Row {
  const { records } = call
  // The quantity is held back so that the item starts at 0 and `changeItem` can book the first
  // stock as a move.
  const { quantity = 0, ...fields } = fieldsOf(call)
  if (!String(fields.name3 ?? '').trim()) refuse(400, '품목명을 입력해주세요.')
  // Name and barcode are checked before the item is added, so these refusals leave no item behind.
  refuseTakenBarcode(call, fields.bcode)
  const { num } = records.add('stock_items', { ...fields, quantity: 0 })
  changeItem(call, num, { quantity }, { reason: '신규 품목 등록' }, true)
  // Read again, because `changeItem` has altered the row since it was added.
  const item = records.get('stock_items', num)!
  if (item.bcode && isConcentrator(item)) {
    registerUnit(call, { number: item.bcode, name: item.name3, kind: item.name2 })
  }
  return { data: item, ...storeImage(call, num), message: '품목이 등록되었습니다.' }
}

function refuseTakenBarcode({ records }: Call, bcode: unknown, item?: number): void {
  // An empty barcode is never taken. `item` leaves out the item being edited, which would
  // otherwise collide with itself.
  const owner = bcode ? records.first('stock_items', { bcode: String(bcode), num: { not: item } }) : undefined
  if (owner) refuse(409, `이 바코드는 이미 '${owner.name3}' 품목이 쓰고 있습니다.`)
}

/** The barcode of a concentrator is also the number of its unit. */
function renumberUnitOf({ records }: Call, { bcode: from }: Row, to: string): void {
  // Ordinary items have no unit under their barcode and pass without further checks. For the
  // others, an empty or already used number is refused before anything is renumbered.
  if (!unitOf(records, from)) return
  if (!to) refuse(409, '산소발생기의 관리번호는 지울 수 없습니다. 새 번호로 변경해주세요.')
  if (unitOf(records, to)) refuse(409, `이미 등록된 관리번호입니다. (${to})`)
  renumberUnit(records, from, to)
}

function change(call: Call): Row {
  const item = findItem(call, call.input.num)
  const { num } = item
  const fields = fieldsOf(call)
  // An unchanged barcode must skip this block: `renumberUnitOf` would find the item's own unit
  // under the number and refuse it as taken.
  if (fields.bcode !== undefined && fields.bcode !== item.bcode) {
    refuseTakenBarcode(call, fields.bcode, num)
    renumberUnitOf(call, item, fields.bcode)
  }
  changeItem(call, num, fields, { reason: '품목 정보 수정' })
  return { ...storeImage(call, num), message: '품목이 수정되었습니다.' }
}

function setQuantities(call: Call): Row {
  const item = findItem(call, call.input.product_id)
  // Only these four fields are used, whatever else the form sends.
  const { quantity, pieces_per_box, piece_quantity, safety } = fieldsOf(call)
  changeItem(
    call,
    item.num,
    { quantity, pieces_per_box, piece_quantity, safety },
    { reason: '재고 수량 수정' },
  )
  return { message: '저장되었습니다.' }
}

function remove(call: Call): Row {
  // Number and barcode are read first, because the unit and the image are looked up by them once
  // the removal starts.
  const { num, bcode } = findItem(call, call.input.product_id)
  removeUnit(call, bcode)
  call.records.remove('stock_items', { num })
  call.files.removeAll('product', num)
  return { message: '품목이 삭제되었습니다.' }
}

function setBarcode(call: Call): Row {
  const { input, records } = call
  const item = findItem(call, input.b_item_id)
  const bcode = String(input.bcode ?? '').trim()
  if (!bcode) refuse(400, '바코드를 입력해주세요.')
  refuseTakenBarcode(call, bcode, item.num)
  // Replacing a different barcode needs `force`, which may arrive as a boolean, a number or a
  // text. Sending the present barcode again passes without it.
  if (item.bcode && item.bcode !== bcode && ![true, 1, 'true'].includes(input.force)) {
    refuse(409, '이미 바코드가 등록된 품목입니다.')
  }
  // As in `change`, an equal number must not reach the renumbering, or a concentrator would be
  // refused for its own unit.
  if (item.bcode !== bcode) renumberUnitOf(call, item, bcode)
  records.change('stock_items', item.num, { bcode })
  return { message: '바코드가 등록되었습니다.' }
}

function clearBarcode(call: Call): Row {
  const item = findItem(call, call.input.b_item_id)
  // The sent barcode must equal the stored one, so a screen with an outdated barcode cannot clear
  // a newer one.
  if (item.bcode !== String(call.input.bcode ?? '')) refuse(404, '삭제할 바코드가 없습니다.')
  // The empty target makes this refuse if the barcode belongs to a unit; other items go on to be
  // cleared.
  renumberUnitOf(call, item, '')
  call.records.change('stock_items', item.num, { bcode: '' })
  return { message: '바코드가 삭제되었습니다.' }
}

/** Image URL of an item, found by number or code. */
function picture({ records, files, input }: Call): Reply {
  const { product_id, code } = input
  // The number wins over the code. An unknown code or an item without an image ends in an empty
  // URL and not in an error.
  const num = product_id || (code ? records.first('stock_items', { code })?.num : undefined)
  return unwrapped({ url: (num && files.list('product', num)[0]?.url) ?? '' })
}

export const itemRoutes: Route[] = [
  { on: 'POST /getProducts', run: list },
  { on: 'POST /getProductsDetail', run: detail },
  { on: 'POST /registerProducts', run: register, status: 201 },
  { on: 'POST /updateProducts/:num', run: change },
  {
    on: 'POST /updateProductsBatch',
    required: ['products[]'],
    run: ({ records, input }) => {
      for (const { id, location } of (input.products ?? []) as Row[])
        records.change('stock_items', id, { location })
    },
  },
  { on: 'POST /updateProductQuantities', run: setQuantities },
  {
    on: 'POST /productPriceUpdate',
    run: (call) => {
      // Takes the prices and `name2` from the form and ignores the rest, so this route cannot
      // change quantities or barcodes.
      const { price, price2, price3, name2 } = fieldsOf(call)
      call.records.change('stock_items', findItem(call, call.input.b_product_id).num, {
        price,
        price2,
        price3,
        name2,
      })
      return { message: 'price update success' }
    },
  },
  {
    on: 'POST /productTargetUpdate',
    required: ['productIds[]', 'target'],
    run: ({ records, input }) => {
      for (const id of (input.product_ids ?? []) as unknown[]) {
        records.change('stock_items', id, { target: input.target })
      }
      return { message: 'target update success' }
    },
  },
  {
    on: 'POST /stockStatusUpdate',
    run: (call) => {
      const { num } = findItem(call, call.input.b_item_id)
      // A status that is missing or unreadable is stored as 0, the value that `detail` also
      // assumes for items without one.
      call.records.change('stock_items', num, { productStatus: Number(call.input.status) || 0 })
    },
  },
  { on: 'POST /deleteProducts', run: remove },
  {
    on: 'POST /deleteProductImage',
    run: (call) => {
      call.files.removeAll('product', findItem(call, call.input.product_id).num)
      return { message: '이미지가 삭제되었습니다.' }
    },
  },
  {
    on: 'POST /searchProductByBarcode',
    required: ['barcode'],
    // Barcodes are compared as text, so one sent as a number is found, too.
    run: ({ records, input }) => ({
      product:
        records.first('stock_items', { bcode: String(input.barcode ?? '') }) ??
        refuse(404, '등록되지 않은 바코드입니다.'),
    }),
  },
  { on: 'POST /productCodeInsert', run: setBarcode },
  { on: 'POST /productCodeDelete', run: clearBarcode },
  { on: 'GET /productImageUrl', run: picture },
]
