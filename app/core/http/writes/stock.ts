import { ask } from '../ask'
import { says } from './alike'
import type { Writes } from './line'

const silent = { silent: true }

/** The own stock with its categories and sets, and the catalogues beside it. */
export const stockWrites = {
  'POST /getProducts': 'reads',
  'POST /productPriceUpdate': 'again',
  'POST /productTargetUpdate': 'again',
  'POST /ProductCodeMapping': 'reads',
  'POST /ColorTableGet': 'reads',
  'POST /getNoninsuredProducts': 'reads',
  'POST /orderupproductload': 'reads',
  'POST /getProductsDetail': 'reads',
  'POST /searchProductByBarcode': 'reads',

  'POST /updateProducts/:num': 'again',
  'POST /updateProductQuantities': 'again',
  'POST /updateProductsBatch': 'again',
  'POST /productCodeInsert': 'again',
  'POST /productCodeDelete': 'removes',
  'POST /deleteProducts': 'removes',
  'POST /deleteProductImage': 'removes',

  'POST /registerProducts': async (item) => {
    const { name0, name1, name2, name3, name4, code, company, bcode, price } = item
    const search = { page: 0, search: String(name3) }
    const { contentsList } = await ask('POST /getProducts', search, silent)
    const isIt = says({ name0, name1, name2, name3, name4, code, company, bcode, price })
    return contentsList.filter(isIt).map(({ num }) => num)
  },
  /** What the stock has already is left alone, but the reply counts it: the user looks. */
  'POST /registerNhisProducts': 'tell',
  'POST /registerDiabetesNhisProducts': 'tell',

  'POST /createCategory': async ({ category1_name, category2_name }) => {
    const { data } = await ask('GET /getAllCategories', {}, silent)
    return data
      .filter(({ name }) => name === category1_name)
      .flatMap(({ num, subcategories = [] }) =>
        subcategories
          .filter(({ name }) => name === category2_name)
          .map((second) => ({ key: second.num, reply: { category1Id: num, category2Id: second.num } })),
      )
  },
  // Colleagues change it, too: it is stored by `storeCompared`.
  'POST /saveDrawing': 'tell',
  'POST /uploadDrawingBackground': 'again',
  'POST /deleteDrawingBackground': 'removes',

  'POST /createSet': async ({ name, categories }) => {
    const { data } = await ask('GET /getSets', {}, silent)
    const isIt = ({ categories: stored }: (typeof data)[number]) =>
      stored.length === categories.length && categories.every((item, at) => says(item)(stored[at]))
    return data
      .filter((set) => set.name === name && isIt(set))
      .map((set) => ({ key: set.id, reply: { data: set } }))
  },
} satisfies Writes
