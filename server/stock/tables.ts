import type { Row, Tables } from '../engine'

const number = (value: unknown) => Number(value) || 0

/** The whole stock in pieces. Boxes with unknown contents count as one piece. */
const piecesOf = ({ type, quantity, pieces_per_box, piece_quantity }: Row) =>
  type === '낱개'
    ? number(quantity)
    : number(quantity) * (number(pieces_per_box) || 1) + number(piece_quantity)

export const stockTables: Tables = {
  /**
   * The company's own items. Number ranges distinguish them from insured products (below 100,000) and shop items (from
   * 10,000,000).
   */
  stock_items: {
    key: 'num',
    first: 1_000_000,
    columns: {
      name0: 'text',
      name1: 'text',
      name2: 'text',
      name3: 'text',
      code: 'text',
      bcode: 'text',
      target: 'text',
      location: 'text',
      quantity: 'integer',
      all_quantity: 'integer',
      safety: 'integer',
    },
    indexes: ['companykey, bcode', 'companykey, name0, name1, name3'],
    defaults: {
      name0: '',
      name1: '',
      name2: '',
      name3: '',
      name4: '',
      code: '',
      bcode: '',
      icode: '',
      company: '',
      target: '구입',
      type: '낱개',
      quantity: 0,
      piece_quantity: 0,
      safety: 0,
      price: 0,
      price2: 0,
      price3: 0,
      color: '',
      size: '',
      tax: '과세',
      location: '',
      note: '',
    },
    renames: { buyprice: 'price', rentprice: 'price2', supplyprice: 'price3' },
    derived: (row) => ({ all_quantity: piecesOf(row) }),
  },
  /** Changes of quantities, in pieces: "stock_in", "stock_out" or "stock_adjustment". */
  stock_logs: { columns: { item: 'stock_items' }, indexes: ['item', 'companykey, created_at'] },
  /** Two levels: categories without `parent` belong to the first. Items store the names, not the numbers. */
  categories: { key: 'num', columns: { name: 'text', parent: 'integer' } },
  product_sets: { columns: { name: 'text' } },
  /** The floor plan of the store, one per company. */
  floor_plans: {},
  colors: { key: 'num', shared: true, columns: { name: 'text' } },
  /** Products with a welfare code that every company may order. */
  insured_products: { shared: true, columns: { pitem: 'text', pname: 'text', pcode: 'text' } },
  /** Items of the supplier shops; `source` is "haimedi", "eroum", "kaha" or "medall". */
  catalogue_items: {
    key: 'num',
    first: 10_000_000,
    shared: true,
    columns: { canonical_id: 'text', source: 'text', category: 'text', name: 'text', barcode: 'text' },
    indexes: ['source, category'],
    defaults: { sub_category: '', shop_price: 0, is_out_of_stock: false },
    derived: (row) => ({ canonical_id: row.canonical_id ?? `${row.source}-${row.num}` }),
  },
  /** Products as the insurer's public site lists them, with their notice prices. */
  insurer_products: {
    columns: { item_name: 'text', item_code: 'text', model_name: 'text', company: 'text' },
    indexes: ['companykey, item_code'],
  },
}
