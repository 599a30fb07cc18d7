import { DEVICE_SHEET, STOCK_SHEET } from '@bridge/imports/sheets'
import { firstRows, importRows, refuse, type Call, type Route, type Row } from '../engine'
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

const NOT_REGISTERED =
  '등록되지 않은 산소발생기입니다. 이관 관리 > 공단 산소 이관의 "제품 가져오기"나 청구 관리 > 산소 일정 관리 > 재고현황의 "등록"으로 먼저 등록해주세요.'

/** Rented concentrators need a registered number, or two patients can rent the same one. */
const isUnregistered = ({ records }: Call, { name0, name1, name3, target, bcode }: Row): boolean =>
  /산소\s*발생기/.test([name0, name1, name3].join()) && /대여/.test(target) && !unitOf(records, bcode)

/** Adds the quantities to the stock. The first row of an item fills and corrects its other values. */
function upload(call: Call): Row {
  const { records } = call
  const rows = firstRows(STOCK_SHEET)
  const data = importRows(call, STOCK_SHEET, ({ quantity = 0, ...fields }, { rowIndex }, tell) => {
    const before = known(call, fields)
    if (isUnregistered(call, { ...before, ...fields })) refuse(400, NOT_REGISTERED)
    if (fields.name0 && fields.name1) addCategory(records, fields.name0, fields.name1)
    const { num } = before ?? records.add('stock_items', fields)
    const first = rows.add(num, { rowIndex, fields })
    const changes: Row = before && !first ? { ...fields, ...(before.note && { note: before.note }) } : {}
    if (first?.others) tell(`${first.rowIndex}행의 값을 씁니다: ${first.others}`)
    else if (before?.note && fields.note && before.note !== fields.note)
      tell(`비고 "${fields.note}" 저장 안 함`)
    // A concentrator is one piece, even if several lists contain it.
    const added = before && unitOf(records, before.bcode) ? 0 : quantity
    changes.quantity = Number(before?.quantity ?? 0) + added
    changeItem(call, num, changes, { reason: '재고 이관' }, !before)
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
