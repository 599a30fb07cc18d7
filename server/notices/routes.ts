/*
 * Finds orders whose oxygen prescription is about to end, texts the patients and keeps a notice of
 * each message. The stored notices prevent a second message for the same window, and the stored
 * check day lets a late check widen its windows by the days it missed. The log reads the same
 * notices back, and the last route sets the two order fields that decide whether and with what
 * text a patient is told.
 */
import { dayText, type Call, type Route, type Row, type Tables } from '../engine'
import { sendOut } from '../relays/journal'

export const noticeTables: Tables = {
  /** Messages to patients whose oxygen prescription expires. */
  prescription_notices: {
    key: 'num',
    columns: { order_id: 'orders', noti_type: 'text', oxygen_end: 'text', status: 'text' },
    indexes: ['order_id'],
  },
  /** The day of each company's last check. */
  prescription_checks: { columns: { day: 'text' } },
}

/**
 * Ascending order matters: after a long gap the windows overlap, and an order then gets the
 * nearest one. With 10 missed days, an order with 5 days left fits both 7 and 14 and is told under
 * 7.
 */
const daysBefore = [1, 7, 14, 30]
const defaultText = '[{company}] {name}님, 처방전 만료 {days}일 전입니다. 처방전 재발급 후 전달 부탁드립니다.'

/**
 * Sends the messages that became due since the last check, one for each patient. Patients whose device is being collected
 * need no prescription.
 */
function check(call: Call): Row {
  const { records, allRecords, company } = call
  const companyName = allRecords.get('companies', company)?.name ?? ''
  const totals = { totalTargets: 0, successCount: 0, failCount: 0 }
  const today = dayText()
  const daysUntil = (day: string) => (Date.parse(day) - Date.parse(today)) / 86_400_000
  const [last] = records.list('prescription_checks')
  // A check yesterday or today gives 0, one four days ago gives 3.
  const missedDays = last ? Math.max(0, -daysUntil(last.day) - 1) : 0
  const told = new Set<number>()
  for (const days of daysBefore) {
    const due = records.list('orders', {
      auto_send: 1,
      oxygen_end: { from: dayText(undefined, Math.max(0, days - missedDays)), to: dayText(undefined, days) },
      delivery_status: [1, 2, 5],
      deleted_at: null,
    })
    for (const order of due) {
      const { oxygen_end } = order
      const notice = { order_id: order.num, oxygen_end, noti_type: `${days}일 전` }
      // The expiry date is part of the lookup, so a renewed prescription starts a new series of
      // messages.
      if (told.has(order.num) || records.first('prescription_notices', notice)) continue
      told.add(order.num)
      const values: Row = { name: order.name, company: companyName, days: daysUntil(oxygen_end) }
      const text = String(order.auto_send_message || defaultText)
      // One pass with a function inserts the values literally, even if a name contains a dollar
      // sign or a placeholder.
      const message = text.replace(/\{(name|company|days)\}/g, (_, name) => String(values[name]))
      // A notice is stored without a phone number too, so the same window isn't counted again at
      // the next check.
      records.add('prescription_notices', {
        ...notice,
        patient_name: order.name,
        phone: order.phone1,
        message,
        status: order.phone1 ? 'success' : 'failed',
      })
      if (order.phone1)
        sendOut(call, 'sms', { receiver: order.phone1, receiver_name: order.name, text: message })
      totals.totalTargets++
      totals[order.phone1 ? 'successCount' : 'failCount']++
    }
  }
  records.save('prescription_checks', {}, { day: today })
  return { data: totals }
}

function log({ records, input }: Call): Row {
  // Missing, zero or non-numeric input means 7 days.
  const since = dayText(new Date(), -Math.min(Number(input.days) || 7, 3650))
  return { data: records.list('prescription_notices', { created_at: { from: since } }, { sort: 'num desc' }) }
}

export const noticeRoutes: Route[] = [
  { on: 'POST /notification/check-prescription', run: check },
  { on: 'GET /notification/prescription-logs', run: log },
  {
    on: 'POST /notification/toggle-auto-send',
    update: 'orders',
    key: 'order_id',
    only: ['auto_send', 'auto_send_message'],
  },
]
