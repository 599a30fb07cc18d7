import { digitsOf, type Row, type Tables } from '../engine'
import { orderFlags, orderKind } from '../effects/order-kind'
import { lineAmount, lineName } from './summary'

/**
 * Period for the rental list: that of the rental, or of the prescription of a diabetes order. Orders of assistive
 * devices have one day.
 */
function periodOf(order: Row): Row {
  const { hasRentalProduct, hasOxygenGenerator } = orderFlags(order)
  const first = order.orderdate ?? ''
  if (orderKind(order) === 'assistance') return { period_start: first, period_end: first }
  const isRental = hasRentalProduct || hasOxygenGenerator
  const [start, end] = isRental
    ? [order.rental_start ?? order.oxygen_start, order.rental_end ?? order.oxygen_end]
    : [order.diabetes_start, order.diabetes_end]
  return { period_start: start ?? first, period_end: end ?? '9999-12-31' }
}

/** All texts that the search of lists covers. */
const searched = ({ name, number, phone1, phone2, centername, manager, product_names, bcode }: Row) =>
  [name, number, digitsOf(number), phone1, phone2, centername, manager, product_names, bcode].join('\n')

export const orderTables: Tables = {
  /**
   * Orders contain the fields of their customer. `rental_type` is "", "o" (oxygen), "d" (diabetes) or "a" (assistive
   * devices); `delivery_status` 1 delivered, 2 waiting, 3 being collected, 4 collected, 5 in delivery, 6 cancelled;
   * `rental_status` 0 rented, 2 stopped or collected, 3 cancelled. Orders with `deleted_at` are in the trash, those
   * with `return_date` are collected as a whole. For the summary of their lines see `summaryOf`.
   */
  orders: {
    key: 'num',
    // Screens look a number up among returns and after-service orders first, so all three share one sequence.
    sequence: 'orders',
    columns: {
      orderdate: 'text',
      deleted_at: 'text',
      is_canceled: 'integer',
      kind: 'text',
      name: 'text',
      number: 'text',
      digits: 'text',
      phone1: 'text',
      phone2: 'text',
      address: 'text',
      manager: 'text',
      centername: 'text',
      comment: 'text',
      product_names: 'text',
      bcode: 'text',
      searched: 'text',
      total_quantity: 'integer',
      total_amount: 'integer',
      rental_type: 'text',
      rental_id: 'integer',
      rental_status: 'integer',
      delivery_status: 'integer',
      delivery_method: 'integer',
      claim_display_status: 'text',
      shop_order_number: 'text',
      order_key: 'text',
      logistics_order_number: 'text',
      oxygen_end: 'text',
      period_start: 'text',
      period_end: 'text',
      auto_send: 'integer',
    },
    indexes: [
      'companykey, deleted_at, orderdate',
      'companykey, deleted_at, kind, orderdate',
      'companykey, digits',
      'companykey, name',
      'companykey, order_key',
      // Covers the queries of the statistics.
      'companykey, deleted_at, orderdate, is_canceled, centername, name, digits, phone1, total_amount',
      'companykey, deleted_at, rental_status, rental_id',
    ],
    defaults: {
      rental_type: '',
      rental_status: 0,
      delivery_status: 2,
      delivery_method: 0,
      status: 1,
      claim_display_status: '미청구',
      auto_send: 0,
      is_canceled: 0,
    },
    derived: (row) => {
      const { hasRentalProduct, hasOxygenGenerator } = orderFlags(row)
      return {
        digits: digitsOf(row.number),
        searched: searched(row),
        kind: orderKind(row),
        // An order holds one rental at most, so the two share their number.
        rental_id: hasRentalProduct || hasOxygenGenerator ? row.num : null,
        ...periodOf(row),
      }
    },
  },
  /**
   * A line refers to its item by `b_product_id` (own stock), `product_id` (insured list), `catalogNum` (shop catalogue)
   * or `product_set_id`. Collected lines have a negative quantity and refer to their partial collection by
   * `collection`.
   */
  order_lines: {
    columns: {
      order_id: 'orders',
      b_product_id: 'integer',
      product_id: 'integer',
      quantity: 'integer',
      company: 'text',
      name: 'text',
      item_name: 'text',
      amount: 'integer',
    },
    indexes: ['order_id', 'b_product_id', 'company'],
    derived: (row) => ({ item_name: lineName(row), amount: lineAmount(row) }),
    names: 'as sent',
  },
  order_payments: {
    columns: { order_id: 'orders', payment_date: 'text', payment_amount: 'integer', payment_status: 'text' },
    indexes: ['order_id'],
  },
  order_memos: { key: 'num', columns: { order_id: 'orders' }, indexes: ['order_id'] },
  /** Notices to colleagues about a memo. */
  order_feedbacks: {
    columns: { order_id: 'orders', comment_id: 'order_memos', read_status: 'integer' },
    names: 'camel',
    defaults: { read_status: 0 },
  },
  /** Goods that a customer sends back. Screens treat a return as an order with its own number. */
  sale_returns: {
    key: 'return_id',
    sequence: 'orders',
    columns: {
      return_order_id: 'integer',
      original_order_id: 'orders',
      return_status: 'integer',
      return_date: 'text',
      deleted_at: 'text',
    },
    indexes: ['original_order_id'],
    defaults: { return_status: 0, return_type: 0 },
    derived: (row) => ({ return_order_id: row.return_id }),
  },
  /** Devices that come in for repair. */
  after_service_orders: {
    key: 'as_id',
    sequence: 'orders',
    columns: {
      as_order_id: 'integer',
      order_id: 'orders',
      as_status: 'integer',
      as_date: 'text',
      deleted_at: 'text',
    },
    indexes: ['order_id'],
    defaults: { as_status: 0 },
    derived: (row) => ({ as_order_id: row.as_id }),
  },
  /** Devices that were collected while their order continues. */
  partial_collections: { key: 'num', columns: { order_id: 'orders' }, indexes: ['order_id'] },
}
