/*
 * Imports past events of concentrators and can preview the result. Both routes pass their rows
 * through storeEvent, so the preview makes the same checks and changes as the upload, but inside a
 * rehearsal. storeEvent returns a reason when it stores nothing; the preview sorts rows into lists
 * by it, and the upload skips or refuses the row.
 */
import { readSentRows, type ReadRow } from '@bridge/imports/read-rows'
import { HISTORY_SHEET } from '@bridge/imports/columns'
import { importRows, refuse, type Call, type Records, type Route, type Row, type Scope } from '../engine'
import { addHistory, unitOf, type DeviceEvent } from '../effects'

type Fields = ReadRow<typeof HISTORY_SHEET>['fields']

/** Finds the device by number, else by a unique name. */
function findUnit(records: Records, { oxyNumber, oxyName }: Fields): { unit?: Row; matchMethod?: string } {
  const numbered = oxyNumber && unitOf(records, oxyNumber)
  if (numbered) return { unit: numbered, matchMethod: '제품관리번호' }
  const named = oxyName ? records.list('oxygen_devices', { oxy_name: oxyName }) : []
  // A number that matches no device falls back to the name. Two devices with the same name count
  // as no match, because the event could belong to either.
  return named.length === 1 ? { unit: named[0], matchMethod: '제품명' } : {}
}

const scheduleFault = ({ historyCategory, scheduleStart }: Fields) =>
  historyCategory && !scheduleStart ? '유형이 있으면 일정시작일이 필요합니다.' : ''

const NOT_REGISTERED = '등록되지 않은 산소발생기입니다.'
const KNOWN = '이미 등록된 이력입니다.'

function isKnown(records: Records, unit: Row, fields: Fields): boolean {
  const { historyType: history_type, customerName = '', notes = '', registDate = '' } = fields
  // Compares only the beginning of the time, so 2024-03-05 matches "2024-03-05 09:10". Without a
  // date, an equal event of any day counts as known.
  return records
    .list('oxygen_history', { oxy_number: unit.oxy_number, history_type, customer_name: customerName, notes })
    .some(({ created_at }) => String(created_at).startsWith(registDate))
}

interface Outcome {
  matchMethod?: string
  /** Why nothing is stored. */
  reason?: string
}

/** Adds an event to the device's history, and an interruption to its calendar. The preview rolls it back. */
function storeEvent(scope: Scope, fields: Fields): Outcome {
  const { records } = scope
  const fault = scheduleFault(fields)
  const { unit, matchMethod } = findUnit(records, fields)
  // Checked before the device, so a row with both faults reports the missing start date.
  if (fault) return { reason: fault }
  if (!unit) return { reason: NOT_REGISTERED }
  if (isKnown(records, unit, fields)) return { reason: KNOWN }
  const { historyType, historyCategory, customerName, notes, registDate, scheduleStart, scheduleEnd } = fields
  const about = { customer: customerName, notes, day: registDate }
  const { num } = addHistory(scope, unit.oxy_number, historyType as DeviceEvent, about)
  if (historyCategory) {
    // The category is not among the values given to addHistory, so it is added to the new entry
    // afterwards.
    records.change('oxygen_history', num, { category: historyCategory })
    records.add('oxygen_schedules', {
      oxy_number: unit.oxy_number,
      schedule_type: historyCategory,
      notes,
      start_date: scheduleStart,
      end_date: scheduleEnd,
    })
  }
  return { matchMethod }
}

function preview(call: Call): Row {
  const lists = { matchedRows: [] as Row[], unmatchedRows: [] as Row[], invalidRows: [] as Row[] }
  const names = Object.entries(HISTORY_SHEET.fields)
  // One rehearsal covers the whole list, so each row is checked against what the rows before it
  // have stored.
  call.records.rehearse(() => {
    for (const { fields, cells, fault } of readSentRows(HISTORY_SHEET, call.sent.rows ?? [])) {
      const texts = Object.fromEntries(names.map(([name, { headers }]) => [name, cells[headers[0]]]))
      // A row that could not be read properly never reaches storeEvent.
      const { matchMethod, reason } = fault ? { reason: fault } : storeEvent(call, fields)
      if (!reason) lists.matchedRows.push({ ...texts, ...fields, matchMethod })
      else lists[reason === NOT_REGISTERED ? 'unmatchedRows' : 'invalidRows'].push({ ...texts, reason })
    }
  })
  return { data: lists }
}

function upload(call: Call): Row {
  const data = importRows(call, HISTORY_SHEET, (fields) => {
    const { reason } = storeEvent(call, fields)
    // A known event is no error, so a file can be uploaded again after some of its rows were
    // corrected.
    if (reason === KNOWN) return 'skipped'
    return reason ? refuse(400, reason) : 'inserted'
  })
  return { data }
}

export const unitHistoryRoutes: Route[] = [
  { on: 'POST /previewOxygenHistory', required: ['rows[]'], run: preview },
  { on: 'POST /migrateOxygenHistory', run: upload },
]
