/*
 * Keeps a tree of categories with two levels in one table, where a null `parent` marks the first
 * level, and the product sets beside it. Changes to the tree look up the category first and refuse
 * a missing, empty or taken name or an unknown id before they write. Sets have no code of their
 * own for storing: their routes name a table, and `numberLines` checks and completes the input
 * before it is saved.
 */
import { refuse, type Call, type Records, type Route, type Row } from '../engine'

const refuseTaken = () => refuse(409, '이미 존재하는 카테고리입니다.')

/** Finds a category by name. Names of the second level are unique in the whole tree. */
function findByName(records: Records, level: number, name: unknown): Row | undefined {
  // A missing name becomes an empty text, and outer spaces do not count, so " A " finds "A".
  const text = String(name ?? '').trim()
  // Compares two yes-or-no answers: is the row at the top, and is the top wanted? For level 2 a
  // row with parent 5 gives false === false and matches, while a top row of the same name does
  // not. A level other than 1 means the second.
  return records.list('categories', { name: text }).find((row) => (row.parent === null) === (level === 1))
}

function tree({ records }: Call): Row {
  const all = records.list('categories')
  // A missing parent counts as null, so such a row appears at the top instead of vanishing from
  // the tree.
  const under = (parent: number | null) => all.filter((row) => (row.parent ?? null) === parent)
  const data = under(null).map(({ num, name }) => ({
    num,
    name,
    subcategories: under(num).map((row) => ({ num: row.num, name: row.name })),
  }))
  return { data }
}

/** Adds a category of the second level, and its parent if that is new. */
export function addCategory(records: Records, first: string, second: string): { first: Row; second: Row } {
  // The parent must exist first, because its `num` goes into the new subcategory. A second name
  // that already exists is returned as it is, even if it belongs to another parent.
  const parent = findByName(records, 1, first) ?? records.add('categories', { name: first, parent: null })
  return {
    first: parent,
    second: findByName(records, 2, second) ?? records.add('categories', { name: second, parent: parent.num }),
  }
}

function create({ records, input }: Call): Row {
  const [first, second] = [input.category1_name, input.category2_name].map((name) =>
    String(name ?? '').trim(),
  )
  if (!first || !second) refuse(400, '카테고리 이름을 입력해주세요.')
  // `addCategory` would quietly return the existing subcategory, so a duplicate has to be refused
  // before the call. An existing first name is fine and just gets another child.
  if (findByName(records, 2, second)) refuseTaken()
  const added = addCategory(records, first, second)
  return {
    category1Id: added.first.num,
    category2Id: added.second.num,
    message: '카테고리가 추가되었습니다.',
  }
}

function find({ records, input }: Call): Row {
  return records.get('categories', input.category_id) ?? refuse(404, '카테고리를 찾을 수 없습니다.')
}

/** Items store the names of their categories, so they change, too. */
function rename(call: Call): Row {
  const { records, input } = call
  const category = find(call)
  const name = String(input.new_name ?? '').trim()
  if (!name) refuse(400, '카테고리 이름을 입력해주세요.')
  const same = findByName(records, category.parent === null ? 1 : 2, name)
  // The category may find itself here, which lets a save with an unchanged name pass.
  if (same && same.num !== category.num) refuseTaken()
  records.change('categories', category.num, { name })
  const parent = category.parent === null ? undefined : records.get('categories', category.parent)
  // A subcategory is matched together with its parent's name. Renaming "B" under "A" to "C"
  // changes `name1` of items with "A" and "B"; a top category changes `name0` of its items.
  const [field, where]: [string, Row] = parent
    ? ['name1', { name0: parent.name, name1: category.name }]
    : ['name0', { name0: category.name }]
  for (const { num } of records.list('stock_items', where))
    records.change('stock_items', num, { [field]: name })
  return { message: '카테고리가 수정되었습니다.' }
}

/** Deletes subcategories, too. Items keep the names. */
function remove(call: Call): Row {
  const { num } = find(call)
  call.records.remove('categories', { parent: num })
  call.records.remove('categories', { num })
  return { message: '카테고리가 삭제되었습니다.' }
}

/** Numbers the lines of a set, so that orders can refer to them. */
const numberLines = ({ input }: Call) => {
  if (!String(input.name ?? '').trim()) refuse(400, '세트명을 입력해주세요.')
  const lines: Row[] = input.categories ?? []
  if (!lines.length) refuse(400, '최소 하나의 품목명을 입력해주세요.')
  // Ids are positions counted from 1 and replace an id sent with the line. A quantity that is
  // missing, 0 or unreadable becomes 1, and such a price becomes 0.
  input.categories = lines.map((line, index) => ({
    ...line,
    id: index + 1,
    quantity: Number(line.quantity) || 1,
    price: Number(line.price) || 0,
  }))
}

export const categoryRoutes: Route[] = [
  { on: 'GET /getAllCategories', run: tree },
  {
    on: 'GET /checkCategory',
    // `findByName` compares the level strictly with 1, so a level sent as text has to become a
    // number first.
    run: ({ records, input }) => ({
      exists: Boolean(findByName(records, Number(input.category_level), input.category_name)),
    }),
  },
  { on: 'POST /createCategory', run: create },
  { on: 'PUT /updateCategory', run: rename },
  { on: 'DELETE /deleteCategory', run: remove },
  { on: 'GET /getSets', list: 'product_sets' },
  { on: 'POST /createSet', required: ['categories[]'], create: 'product_sets', before: numberLines },
  { on: 'PUT /updateSet/:id', required: ['categories[]'], update: 'product_sets', before: numberLines },
  { on: 'DELETE /deleteSet/:id', remove: 'product_sets' },
]
