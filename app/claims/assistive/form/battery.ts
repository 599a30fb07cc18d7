/*
 * Keeps the battery record of one order and merges the user's input with what the server holds.
 * Loading and saving share read(), which compares three versions: the last known record, the input
 * and the current record. Saving then creates the record or changes it, depending on the id that
 * read() found.
 */
import type { Battery } from '@bridge/server'
import { reactive } from 'vue'
import { ask, failureReason, mergeEdits, saveCompared } from '@/core'
import { dayOf } from '@/core/text/days'

export const BATTERY_LABELS = {
  ampere: '암페어',
  barcode: '바코드',
  manufactureNo: '제조번호',
  replacementDate: '교체날짜',
  memo: '메모',
}
type BatteryFields = Record<keyof typeof BATTERY_LABELS, string>

/**
 * Missing values become "", so an absent record equals an empty form and does not count as
 * touched.
 */
const fieldsOf = (battery?: Battery | null): BatteryFields => ({
  ampere: battery?.ampere ?? '',
  barcode: battery?.barcode ?? '',
  manufactureNo: battery?.manufacture_no ?? '',
  replacementDate: dayOf(battery?.replacement_date),
  memo: battery?.memo ?? '',
})

/** The battery record of an order. Reloading keeps unsaved input. */
export function batteryRecord(orderId: number) {
  // Null means that no record is known, and makes save() create one.
  let id: number | null = null
  let stored = fieldsOf()
  const record = reactive({
    phase: 'unread' as 'unread' | 'loading' | 'ready' | 'failed',
    error: '',
    fields: fieldsOf(),
    isTouched: () => JSON.stringify(record.fields) !== JSON.stringify(stored),
    load,
    save,
  })

  async function read() {
    const { data } = await ask('GET /battery/:orderId', { orderId }, { silent: true })
    const now = fieldsOf(data)
    // If the stored ampere was 50Ah, the server now has 80Ah and the user typed only a memo, the
    // result has 80Ah and the memo. A field changed differently on both sides is a conflict.
    const { merged, conflicts, base } = mergeEdits(stored, record.fields, now)
    const labelled = conflicts.map((name) => ({
      label: `배터리 ${BATTERY_LABELS[name]}`,
      theirs: now[name],
      mine: merged[name],
    }))
    Object.assign(record.fields, merged)
    stored = base
    id = data?.id ?? null
    record.phase = 'ready'
    return { conflicts: labelled, isNew: id === null }
  }

  async function load(): Promise<void> {
    if (record.phase === 'loading') return
    // A record that is ready stays so while it is reloaded, and a failure then does not take the
    // fields away.
    if (record.phase !== 'ready') record.phase = 'loading'
    try {
      await read()
    } catch (error) {
      console.error('배터리 정보 조회 오류:', (error as Error).message)
      record.error = failureReason(error, '')
      if (record.phase === 'loading') record.phase = 'failed'
    }
  }

  /**
   * Reads the record first, so that an order never gets a second one and changes by others stay. False if the user cancels
   * because of a conflict.
   */
  async function save(owner: {
    patientName: string
    ssn: string
    recipientType: string
    disabilityName: string
    phone: string
    address: string
  }): Promise<boolean> {
    return saveCompared(read, async (_, request) => {
      // A copy, because the user can go on typing during the request. Such later input still
      // differs from the stored state and stays unsaved.
      const typed = { ...record.fields }
      const sent = { ...typed, replacementDate: typed.replacementDate || null }
      // The owner's data is sent only on creation. Keeping the new id at once makes the next save
      // a change.
      if (id === null)
        id = (await ask('POST /battery', { orderId, ...owner, ...sent }, { silent: true })).data.id
      else await ask('PUT /battery/:id', { id, ...sent }, request)
      stored = typed
      return true
    })
  }

  return record
}
