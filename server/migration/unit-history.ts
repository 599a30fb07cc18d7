import { HISTORY_COLUMNS } from '@bridge/imports/columns'
import { dayOfText } from '@bridge/imports/day'
import { fieldsUnder, uploadedRows, type Call, type Route, type Row } from '../engine'
import { addHistory, unitOf, type DeviceEvent } from '../effects'

const events = ['대여', '회수', '교체', '청구', '점검', '중지', '재개', '해제', '등록']
const interruptions = ['입원', '사망', '기타']

interface Judged {
  entry: Row
  /** The unit that the row is about. */
  unit?: Row
  fault?: string
}

function faultOf({ historyType, historyCategory }: Row, day: string | null, start: string | null) {
  if (!events.includes(historyType)) return `구분은 ${events.slice(0, 8).join(', ')} 중 하나여야 합니다.`
  if (!day) return '등록일이 없거나 날짜가 아닙니다.'
  if (!historyCategory) return undefined
  if (!interruptions.includes(historyCategory)) return '유형은 입원, 사망, 기타 중 하나여야 합니다.'
  return start ? undefined : '유형이 있으면 일정시작일이 필요합니다.'
}

/** Finds the unit of a row by its number, else by a name that only one unit has, and checks the rest. */
function judge({ records }: Call, cells: Row): Judged {
  const entry = fieldsUnder(HISTORY_COLUMNS, cells)
  const named = entry.oxyName ? records.list('oxygen_devices', { oxy_name: entry.oxyName }) : []
  const numbered = unitOf(records, entry.oxyNumber)
  const unit = numbered ?? (named.length === 1 ? named[0] : undefined)
  const day = dayOfText(entry.registDate)
  const start = dayOfText(entry.scheduleStart)
  const fault = faultOf(entry, day, start)
  if (fault) return { entry: { ...entry, reason: fault }, fault }
  if (!unit) return { entry: { ...entry, reason: '등록되지 않은 산소발생기입니다.' } }
  const { historyType: history_type, customerName: customer_name, notes } = entry
  const sameDay = records
    .list('oxygen_history', { oxy_number: unit.oxy_number, history_type })
    .filter(({ created_at }) => String(created_at).startsWith(day!))
  if (sameDay.some((event) => event.customer_name === customer_name && event.notes === notes)) {
    const known = '이미 등록된 이력입니다.'
    return { entry: { ...entry, reason: known }, fault: known }
  }
  const matchMethod = numbered ? '제품관리번호' : '제품명'
  return { entry: { ...entry, registDate: day, scheduleStart: start ?? '', matchMethod }, unit }
}

function preview(call: Call): Row {
  const judged = ((call.sent.rows ?? []) as Row[]).map((row) => judge(call, row))
  const entries = (fits: (row: Judged) => unknown) => judged.filter(fits).map(({ entry }) => entry)
  return {
    data: {
      matchedRows: entries(({ unit }) => unit),
      unmatchedRows: entries(({ unit, fault }) => !unit && !fault),
      invalidRows: entries(({ fault }) => fault),
    },
  }
}

/** Writes the events into the units' histories, interruptions also into their calendars. */
function upload(call: Call): Row {
  const failedRows: Row[] = []
  let rowsProcessed = 0
  for (const { rowIndex, ...cells } of uploadedRows(call, Object.keys(HISTORY_COLUMNS))) {
    const { entry, unit } = judge(call, cells)
    if (!unit) {
      failedRows.push({ rowIndex, error: entry.reason, data: cells })
      continue
    }
    const { historyType, historyCategory, customerName, notes, registDate, scheduleStart, scheduleEnd } =
      entry
    const about = { customer: customerName, notes, day: registDate }
    const { num } = addHistory(call, unit.oxy_number, historyType as DeviceEvent, about)
    if (historyCategory) {
      call.records.change('oxygen_history', num, { category: historyCategory })
      call.records.add('oxygen_schedules', {
        oxy_number: unit.oxy_number,
        schedule_type: historyCategory,
        notes,
        start_date: scheduleStart,
        end_date: dayOfText(scheduleEnd),
      })
    }
    rowsProcessed++
  }
  return { data: { rowsProcessed, rowsFailed: failedRows.length, failedRows } }
}

export const unitHistoryRoutes: Route[] = [
  { on: 'POST /previewOxygenHistory', required: ['rows[]'], run: preview },
  { on: 'POST /migrateOxygenHistory', run: upload },
]
