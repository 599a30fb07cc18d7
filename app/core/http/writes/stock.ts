/*
 * Sets how to proceed when the response to a request about products, categories, sets or the floor
 * plan is lost. Most entries are fixed rules. Adding a product, a category or a set has a function
 * instead, which reads the current list, compares it with what was sent and returns the equal
 * records. Products give just their number, while categories and sets also carry a rebuilt reply.
 */
import { sendRequest } from '../send-request'
import { matches } from './compare-records'
import type { RetryPolicies } from './retry-policy'

const silent = { silent: true }

/** Stock, categories, sets, catalogues and the floor plan. */
export const stockWrites = {
  'POST /getProducts': 'read',
  'POST /productPriceUpdate': 'idempotent',
  'POST /productTargetUpdate': 'idempotent',
  'POST /ProductCodeMapping': 'read',
  'POST /ColorTableGet': 'read',
  'POST /getNoninsuredProducts': 'read',
  'POST /orderupproductload': 'read',
  'POST /getProductsDetail': 'read',
  'POST /searchProductByBarcode': 'read',

  'POST /updateProducts/:num': 'idempotent',
  'POST /updateProductQuantities': 'idempotent',
  'POST /updateProductsBatch': 'idempotent',
  'POST /productCodeInsert': 'idempotent',
  'POST /productCodeDelete': 'delete',
  'POST /deleteProducts': 'delete',
  'POST /deleteProductImage': 'delete',

  'POST /registerProducts': async (item) => {
    // Only these nine fields identify the product; others in the request do not affect the result.
    // The list is searched by `name3`, turned into text, and the comparison then decides.
    const { name0, name1, name2, name3, name4, code, company, bcode, price } = item
    const search = { page: 0, search: String(name3) }
    const { contentsList } = await sendRequest('POST /getProducts', search, silent)
    const isIt = matches({ name0, name1, name2, name3, name4, code, company, bcode, price })
    return contentsList.filter(isIt).map(({ num }) => num)
  },
  /** Existing items are skipped, but the response counts them, so the user must check. */
  'POST /registerNhisProducts': 'manual',
  'POST /registerDiabetesNhisProducts': 'manual',

  'POST /createCategory': async ({ category1_name, category2_name }) => {
    // Both names must fit exactly, the second within the first. The key is the number of the
    // second category, so a first category that exists without it gives no result, and one without
    // subcategories counts as having none.
    const { data } = await sendRequest('GET /getAllCategories', {}, silent)
    return data
      .filter(({ name }) => name === category1_name)
      .flatMap(({ num, subcategories = [] }) =>
        subcategories
          .filter(({ name }) => name === category2_name)
          .map((second) => ({ key: second.num, reply: { category1Id: num, category2Id: second.num } })),
      )
  },
  // Colleagues edit it, too, so callers use `saveCompared`.
  'POST /saveDrawing': 'manual',
  'POST /uploadDrawingBackground': 'idempotent',
  'POST /deleteDrawingBackground': 'delete',

  'POST /createSet': async ({ name, categories }) => {
    const { data } = await sendRequest('GET /getSets', {}, silent)
    // The lengths are compared first, since `every` looks only at the sent categories and would
    // accept a stored set with more. That check also fails for a set without categories before
    // `stored[at]` is read. Order matters: A, B does not equal B, A.
    const isIt = ({ categories: stored }: (typeof data)[number]) =>
      stored?.length === categories.length && categories.every((item, at) => matches(item)(stored[at]))
    // The name must be identical, and the stored set itself becomes the reply.
    return data
      .filter((set) => set.name === name && isIt(set))
      .map((set) => ({ key: set.id, reply: { data: set } }))
  },
} satisfies RetryPolicies
