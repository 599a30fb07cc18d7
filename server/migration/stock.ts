import { DEVICE_SHEET, STOCK_SHEET } from '@bridge/imports/columns'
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

/** The categories that open functions; see `CategoryModal.vue`. */
const KNOWN_CATEGORIES = ['당뇨용품', '호흡(석션용품)', '보조기기']

/** Adds the quantities to the stock. The first row of an item fills and corrects its other values. */
function upload(call: Call): Row {
  const { records } = call
  const rows = firstRows(STOCK_SHEET)
  const newCategories = new Set<string>()
  const raised = new Set<unknown>()
  const data = importRows(call, STOCK_SHEET, ({ quantity = 0, ...fields }, { rowIndex }, tell) => {
    const before = known(call, fields)
    if (isUnregistered(call, { ...before, ...fields })) refuse(400, NOT_REGISTERED)
    if (fields.name0 && fields.name1) addCategory(records, fields.name0, fields.name1)
    const { name0 = '' } = fields
    if (!before && !KNOWN_CATEGORIES.includes(name0) && !records.first('stock_items', { name0 }))
      newCategories.add(name0 || '(없음)')
    const { num } = before ?? records.add('stock_items', fields)
    const first = rows.add(num, { rowIndex, fields })
    const changes: Row = before && !first ? { ...fields, ...(before.note && { note: before.note }) } : {}
    if (first?.others) tell(`${first.rowIndex}행의 값을 씁니다: ${first.others}`)
    else if (before?.note && fields.note && before.note !== fields.note)
      tell(`비고 "${fields.note}" 저장 안 함`)
    // A concentrator is one piece, even if several lists contain it.
    const added = before && unitOf(records, before.bcode) ? 0 : quantity
    changes.quantity = Number(before?.quantity ?? 0) + added
    if (Number(before?.quantity) && added && !first) raised.add(num)
    changeItem(call, num, changes, { reason: '재고 이관' }, !before)
    return before ? 'updated' : 'inserted'
  })
  // A colleague may have uploaded the same file.
  if (raised.size)
    data.remarks.push(
      `재고가 있던 품목 ${raised.size}개에 수량을 더했습니다. 같은 파일이 이미 이관되었다면 재고 목록에서 고쳐주세요.`,
    )
  if (newCategories.size)
    data.remarks.push(
      `당뇨 처방 입력은 카테고리1이 "당뇨용품"인 품목, 보장구 주문은 "보조기기"인 품목에서 열립니다. 새로 생긴 다른 카테고리: ${[...newCategories].join(', ')} (이름 변경: 재고 관리 > 신규 품목 등록 > 카테고리 관리)`,
    )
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
