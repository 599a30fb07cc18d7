import { DEVICE_SHEET, STOCK_SHEET } from '@bridge/imports/sheets'
import { firstRows, importRows, type Call, type Route, type Row } from '../engine'
import { changeItem, registerUnit, unitOf } from '../effects'
import { addCategory } from '../stock/categories'

/** Fields that distinguish items with the same name or code. */
const LOOKS = ['name4', 'size', 'color']

/** Finds the item by barcode, else by code or name with model, size and colour. */
function known({ records }: Call, row: Row): Row | undefined {
  const { bcode, code, name3 } = row
  if (bcode) return records.first('stock_items', { bcode })
  const items = records.list('stock_items', code ? { code } : { name3 })
  const alike = items.filter((item) => LOOKS.every((name) => (item[name] || '') === (row[name] ?? '')))
  if (alike.length || !code) return alike.find((item) => !item.bcode) ?? alike[0]
  // If only one item has the code, the row may omit model, size and colour.
  const fitting = items.filter((item) => LOOKS.every((name) => !row[name] || item[name] === row[name]))
  return fitting.length === 1 ? fitting[0] : undefined
}

/** Adds the quantities to the stock. */
function upload(call: Call): Row {
  const { records } = call
  const rows = firstRows(STOCK_SHEET)
  const data = importRows(call, STOCK_SHEET, ({ quantity = 0, ...fields }, { rowIndex }, tell) => {
    if (fields.name0 && fields.name1) addCategory(records, fields.name0, fields.name1)
    const before = known(call, fields)
    const { num } = before ?? records.add('stock_items', fields)
    const first = rows.add(num, { rowIndex, fields })
    if (first?.others) tell(`${first.rowIndex}행의 값을 씁니다: ${first.others}`)
    // A concentrator is one piece, even if several lists contain it.
    const added = before && unitOf(records, before.bcode) ? 0 : quantity
    const stock = Number(before?.quantity ?? 0) + added
    changeItem(
      call,
      num,
      { ...(before && !first && fields), quantity: stock },
      { reason: '재고 이관' },
      !before,
    )
    return before ? 'updated' : 'inserted'
  })
  return { data }
}

function uploadUnits(call: Call): Row {
  const data = importRows(call, DEVICE_SHEET, ({ number = '', name = '', kind }) =>
    registerUnit(call, { number, name, kind: kind === '휴대용' ? kind : '가정용' }).unit
      ? 'inserted'
      : 'skipped',
  )
  return { data }
}

export const stockImportRoutes: Route[] = [
  { on: 'POST /uploadStockExcel', run: upload },
  { on: 'POST /uploadOxygenExcel', run: uploadUnits },
]
