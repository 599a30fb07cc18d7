import { tradeOf } from '../shared/line-kinds'
import { numberOf, OWN_STOCK_MIN_ID, textOf, type OrderLineDraft } from '../shared/order-record'
import { setQuantity } from '../shared/quantities'

/** A line as the product picker, an earlier order or a client's registered products hand it over. */
type PickedLine = Partial<OrderLineDraft>

/** A rental, or an item that is only for rent. */
export const isRentalBound = (line: PickedLine): boolean =>
  Boolean(line.rental_id) ||
  line.target === '대여' ||
  (line.target === '구입 또는 대여' && line.selected_target === '대여')

export const isSaleBound = (line: PickedLine): boolean =>
  line.target === '구입' || (line.target === '구입 또는 대여' && line.selected_target === '구입')

/** Why an item cannot be ordered as it was chosen; empty when it can. */
export function tradeFaultOf(line: PickedLine): string {
  if (isRentalBound(line) && line.selected_target === '구입') return '선택하신 제품은 대여 전용 상품입니다.'
  if (isSaleBound(line) && line.selected_target === '대여') return '선택하신 제품은 구입 전용 상품입니다.'
  return ''
}

/** One order is either a sale or a rental. */
export function mixesTrades(line: PickedLine, lines: PickedLine[]): boolean {
  const has = (trade: string) => lines.some((other) => tradeOf(other) === trade)
  return (isRentalBound(line) && has('구입')) || (isSaleBound(line) && has('대여'))
}

export function toFormLine(picked: PickedLine): OrderLineDraft {
  const quantity = (picked.isSetItem && numberOf(picked.quantity)) || 1
  const buyprice = numberOf(picked.buyprice) || (picked.isSetItem ? numberOf(picked.price) : 0)
  const rentprice = numberOf(picked.rentprice)
  const isOwnStock = numberOf(picked.num) >= OWN_STOCK_MIN_ID
  const line: OrderLineDraft = {
    ...picked,
    quantity,
    barcodes: picked.barcodes?.length ? [...picked.barcodes] : [isOwnStock ? textOf(picked.bcode) : ''],
    notes: [''],
    sizes: picked.sizeOptions?.slice(0, 1) ?? [],
    colors: picked.colorOptions?.slice(0, 1) ?? [],
    selected: false,
    isEditingPrice: false,
    selected_target: picked.selected_target || picked.target,
    buyprice,
    rentprice,
    setBuyprice: buyprice * quantity,
    setRentprice: rentprice * quantity,
    originalBuyPrice: buyprice,
    originalRentPrice: rentprice,
    originalUnitPrice: buyprice,
    rental_id: isRentalBound(picked) ? (picked.rental_id ?? null) : null,
    code: textOf(picked.code),
    bcode: textOf(picked.bcode),
    set_name: textOf(picked.set_name),
    pitem: textOf(picked.pitem),
    pname: textOf(picked.pname),
    pcode: textOf(picked.pcode),
    name0: textOf(picked.name0),
    name1: textOf(picked.name1),
    b_product_id: picked.b_product_id || 0,
    piece_quantity: picked.piece_quantity || 0,
    product_set_id: picked.product_set_id || null,
    isSetItem: Boolean(picked.isSetItem),
  }
  // Some items of a set come several at a time, each unit with entries of its own.
  if (quantity > 1) setQuantity(line, quantity)
  return line
}
