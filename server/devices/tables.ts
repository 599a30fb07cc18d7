import type { Tables } from '../engine'

export const deviceTables: Tables = {
  /** Oxygen units. Orders, claims, histories and schedules refer to the barcode `oxy_number`. */
  oxygen_devices: {
    key: 'num',
    columns: {
      oxy_number: 'text',
      oxy_name: 'text',
      oxy_status: 'text',
      oxy_rental_type: 'text',
      oxy_rental_name: 'text',
      order_id: 'orders',
      rental_id: 'orders',
    },
    indexes: ['companykey, oxy_number', 'order_id', 'rental_id'],
    defaults: {
      oxy_status: '0',
      oxy_rental_type: '0',
      oxy_rental_name: '매장',
      oxy_rental_status: '0',
      oxy_memo: '',
    },
  },
  oxygen_history: {
    key: 'num',
    // Staff can change the day of an event.
    columns: { oxy_number: 'text', rental_id: 'orders', created_at: 'text' },
    indexes: ['companykey, oxy_number'],
  },
  oxygen_schedules: { key: 'num', columns: { oxy_number: 'text', start_date: 'text' } },
  /** Events of a rental: extensions, payments, and entries made by the server. */
  rental_history: {
    key: 'num',
    columns: { order_id: 'orders', type: 'text', payment_amount: 'integer', payment_status: 'text' },
    indexes: ['order_id'],
  },
  electric_discounts: {
    key: 'num',
    columns: { oxy_number: 'text', patient_name: 'text', order_id: 'orders' },
  },
  basic_recipients: {
    key: 'num',
    columns: { client_id: 'clients', patient_name: 'text', ended: 'integer' },
    defaults: {
      ended: 0,
      guarantee_institution: null,
      medical_aid_institution: null,
      medical_institution_code: null,
      visit_type: null,
      bank_name: null,
      account_number: null,
      account_holder: null,
      account_resident: null,
    },
  },
  /** Institutions that a recipient had before. */
  recipient_institutions: { columns: { recipient_num: 'basic_recipients' }, indexes: ['recipient_num'] },
  inspection_targets: {
    key: 'num',
    columns: { oxy_number: 'text', patient_name: 'text', order_id: 'orders', status: 'text' },
    defaults: { status: '대기' },
  },
  inspection_sheets: { key: 'num', columns: { target_num: 'inspection_targets' } },
  /**
   * Units that came back. `collection` is the partial collection to which a unit belongs, 0 for a whole order, and null
   * for a replaced unit.
   */
  retrieval_inspections: {
    key: 'num',
    columns: { product_barcode: 'text', order_id: 'orders', collection: 'integer' },
  },
  care_cards: { key: 'num', columns: { patient_id: 'orders', device_number: 'text' } },
  patient_signatures: { columns: { patient_name: 'text', resident_number: 'text' } },
}
