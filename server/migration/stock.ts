import { amountIn } from '@bridge/imports/amount'
import { STOCK_COLUMNS } from '@bridge/imports/columns'
import { fieldsUnder, filled, uploadedRows, type Call, type Route, type Row } from '../engine'
import { changeItem, registerUnit } from '../effects'
import { addCategory } from '../stock/categories'

const amounts = ['price', 'price2', 'price3', 'quantity', 'safety']

/** A row is an item that is there already when its barcode is, else its code, else its name with the model. */
function known({ records }: Call, { bcode, code, name3, name4 }: Row): Row | undefined {
  if (bcode) return records.first('stock_items', { bcode })
  if (code) return records.first('stock_items', { code })
  return records.list('stock_items', { name3 }).find((item) => (item.name4 || '') === (name4 ?? ''))
}

function upload(call: Call): Row {
  const { records } = call
  const counts = { rowsInserted: 0, rowsUpdated: 0 }
  const failedRows: Row[] = []
  for (const { rowIndex, ...cells } of uploadedRows(call, Object.keys(STOCK_COLUMNS))) {
    const item: Row = filled(fieldsUnder(STOCK_COLUMNS, cells))
    const wrong = amounts.find((name) => item[name] && Number.isNaN(amountIn(item[name])))
    if (!item.name3 || wrong) {
      const header = Object.keys(STOCK_COLUMNS).find((name) => STOCK_COLUMNS[name] === wrong)
      const error = item.name3 ? `'${header}' 값이 숫자가 아닙니다.` : '품목명이 없습니다.'
      failedRows.push({ rowIndex, error, data: cells })
      continue
    }
    for (const name of amounts) if (item[name]) item[name] = amountIn(item[name])
    if (item.name0 && item.name1) addCategory(records, item.name0, item.name1)
    const before = known(call, item)
    const { quantity, ...fields } = item
    const { num } = before ?? records.add('stock_items', fields)
    const stock = Number(before?.quantity ?? 0) + (quantity ?? 0)
    changeItem(call, num, { ...(before && fields), quantity: stock }, { reason: '재고 이관' }, !before)
    counts[before ? 'rowsUpdated' : 'rowsInserted']++
  }
  const rowsProcessed = counts.rowsInserted + counts.rowsUpdated
  return { data: { rowsProcessed, ...counts, rowsFailed: failedRows.length, failedRows } }
}

/** A list of concentrators alone: number, name and kind. */
function uploadUnits(call: Call): Row {
  const counts = { rowsInserted: 0, rowsSkipped: 0 }
  const failedRows: Row[] = []
  for (const { rowIndex, ...row } of uploadedRows(call, ['제품관리번호', '관리번호', '제품명', '구분'])) {
    const number = String(row['제품관리번호'] ?? row['관리번호'] ?? '').trim()
    const name = String(row['제품명'] ?? '').trim()
    if (!number || !name) {
      failedRows.push({ rowIndex, error: '관리번호와 제품명은 필수 입력항목입니다.', data: row })
      continue
    }
    const kind = String(row['구분'] ?? '').includes('휴대') ? '휴대용' : '가정용'
    counts[registerUnit(call, { number, name, kind }).unit ? 'rowsInserted' : 'rowsSkipped']++
  }
  return {
    data: { rowsProcessed: counts.rowsInserted, ...counts, rowsFailed: failedRows.length, failedRows },
  }
}

export const stockImportRoutes: Route[] = [
  { on: 'POST /uploadStockExcel', run: upload },
  { on: 'POST /uploadOxygenExcel', run: uploadUnits },
]
