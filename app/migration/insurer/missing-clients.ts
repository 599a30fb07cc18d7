import { comparePeople } from '@bridge/imports/person'
import { $getErrorMessage, ask, emitPageEvent } from '@/core'

const silent = { silent: true }

/** Client fields that the insurer's list lacks. */
const UNKNOWN_FIELDS = {
  cnum: null,
  target: null,
  manager: null,
  phone1: null,
  phone2: null,
  address: null,
  address_detail: null,
  address2: null,
  address_detail2: null,
  guard_name: null,
  guard_target: null,
}
type Row = Record<string, unknown>
const textOf = (row: Row, ...names: string[]) =>
  String(names.map((name) => row[name]).find(Boolean) ?? '').trim()

/**
 * Registers unknown patients as clients, each once in a run. If the search fails or a match is possible, the patient is
 * skipped: the next order adds a missing client, but a duplicate stays.
 */
export function clientRegistrar(isOver: () => boolean) {
  const seen = new Set<string>()

  /** Also searches clients without the number: one of them may be the patient. */
  async function isKnown(name: string, number: string): Promise<boolean> {
    const find = async (number: string) => (await ask('GET /searchRecipients', { name, number }, silent)).data
    const found = (number && (await find(number))) || []
    const clients = found.length ? found : await find('')
    return clients.some((client) => comparePeople({ name, number }, client) !== 'different')
  }
  async function register(name: string, number: string): Promise<boolean> {
    const kind = { type: '비급여', customer_type: '산소', sub_type: '일반' } as const
    try {
      const fields = { ...UNKNOWN_FIELDS, ...kind, name, number: number || null }
      await ask('POST /registerRecipient', fields, silent)
      return true
    } catch (error) {
      return $getErrorMessage(error, '').includes('이미 존재')
    }
  }

  return async (rows: readonly Row[]): Promise<void> => {
    const counts = { registered: 0, failed: 0, skipped: 0 }
    for (const row of rows) {
      const name = textOf(row, 'name', '수진자명')
      const number = textOf(row, 'number', 'residentNumber', '주민번호').replace(/-/g, '')
      const person = `${name} ${number}`
      if (isOver()) return
      if (!name || seen.has(person)) continue
      seen.add(person)
      try {
        if (await isKnown(name, number)) counts.skipped++
        else counts[(await register(name, number)) ? 'registered' : 'failed']++
      } catch (error) {
        console.warn('고객 조회 실패:', (error as Error).message)
        counts.skipped++
      }
    }
    const { registered, failed, skipped } = counts
    if (registered) emitPageEvent('refresh-clients')
    if (registered + failed) {
      console.info(`고객 자동 등록 결과: 등록 ${registered}건, 실패 ${failed}건, 건너뜀 ${skipped}건`)
    }
  }
}
