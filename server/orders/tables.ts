import type { Tables } from '../engine'
import { digitsOf } from '../clients/tables'

export const orderTables: Tables = {
  /**
   * Orders hold their customer by value. `rental_type` is "", "o" (oxygen), "d" (diabetes) or "a" (assistive devices);
   * `delivery_status` 1 delivered, 2 waiting, 3 being collected, 4 collected, 5 on its way, 6 cancelled.
   * An order with `deleted_at` lies in the trash.
   */
  orders: {
    key: 'num',
    // Screens look a number up among returns and after-service orders first, so all three share one sequence.
    sequence: 'orders',
    columns: {
      orderdate: 'text',
      name: 'text',
      number: 'text',
      digits: 'text',
      phone1: 'text',
      manager: 'text',
      centername: 'text',
      rental_type: 'text',
      rental_id: 'integer',
      rental_status: 'integer',
      delivery_status: 'integer',
      delivery_method: 'integer',
      claim_display_status: 'text',
      shop_order_number: 'text',
      oxygen_end: 'text',
      auto_send: 'integer',
      is_canceled: 'integer',
      deleted_at: 'text',
    },
    indexes: ['companykey, orderdate', 'companykey, digits', 'companykey, name'],
    defaults: {
      rental_type: '',
      rental_status: 0,
      delivery_status: 2,
      delivery_method: 0,
      claim_display_status: '미청구',
      auto_send: 0,
      is_canceled: 0,
    },
    derived: (row) => ({ digits: digitsOf(row.number) }),
  },
  /** A line names its item by `b_product_id` (own stock), `product_id` (insured list) or `catalogNum` (shop catalogue). */
  order_lines: {
    columns: { order_id: 'integer', b_product_id: 'integer', product_id: 'integer', quantity: 'integer' },
    indexes: ['order_id', 'b_product_id'],
    names: 'as sent',
  },
  order_payments: { columns: { order_id: 'integer' }, indexes: ['order_id'] },
  order_memos: { key: 'num', columns: { order_id: 'integer' }, indexes: ['order_id'] },
  /** Notices to colleagues about a memo. */
  order_feedbacks: {
    columns: { order_id: 'integer', comment_id: 'integer', read_status: 'integer' },
    names: 'camel',
    defaults: { read_status: 0 },
  },
  sale_returns: {
    key: 'return_id',
    sequence: 'orders',
    columns: {
      return_order_id: 'integer',
      original_order_id: 'integer',
      return_status: 'integer',
      return_date: 'text',
    },
  },
  after_service_orders: {
    key: 'as_id',
    sequence: 'orders',
    columns: { as_order_id: 'integer', order_id: 'integer', as_status: 'integer', as_date: 'text' },
  },
  /** Devices that were collected one by one from an order that goes on. */
  partial_collections: { key: 'num', columns: { order_id: 'integer' }, indexes: ['order_id'] },
}
