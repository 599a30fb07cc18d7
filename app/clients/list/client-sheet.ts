/*
 * Turns clients and their oxygen data into the table for the workbook. Duplicates are removed
 * first, because the later name check depends on each person being listed once. Orders and
 * prescriptions are then indexed by number and by name, and each client looks up its entries there
 * and receives one or more rows. The lookups compare only the digits of numbers and ignore spaces
 * in names, so the same person is found in either spelling.
 */
import { withoutSpaces } from '@bridge/imports/person'
import type { ClientPrescriptionInfo, ClientRecord, OxygenPrescriptionEntry } from '@bridge/server'
import { $format, type ExportTable } from '@/core'
import { groupBy } from '@/core/group-by'
import { digitsOf } from '@/core/text/digits'
import { formatNumber, isBenefitClient, ORDINARY, phonesOf } from '../client'

/**
 * Undefined stands for a client without any entry; the oxygen columns then stay blank.
 */
type Entry = OxygenPrescriptionEntry | undefined

/** "가정 3차 / 휴대 5차" */
function cycles(entry: Entry): string {
  const parts = [
    ['가정', entry?.home_count],
    ['휴대', entry?.mobile_count],
  ] as const
  // A missing or zero count is left out, so an entry with neither gives an empty text.
  return parts
    .filter(([, count]) => !!count)
    .map(([label, count]) => {
      // "3회" becomes "3차"; a text without digits is shown as it is, trimmed.
      const digits = digitsOf(count)
      return `${label} ${digits ? `${digits}차` : String(count).trim()}`
    })
    .join(' / ')
}

/** All columns, in the order of the sheet. */
export const CLIENT_EXPORT_COLUMNS: {
  key: string
  header: string
  width?: number
  value: (client: ClientRecord, entry: Entry) => string | null | undefined
}[] = [
  { key: 'name', header: '환자명', value: ({ name }) => name },
  {
    key: 'subType',
    header: '자격유형',
    value: (client) => (isBenefitClient(client) ? client.target : client.sub_type || ORDINARY),
  },
  { key: 'number', header: '주민등록번호', value: ({ number }) => formatNumber(number) },
  { key: 'phone', header: '연락처', value: (client) => phonesOf(client).join(' / ') },
  {
    key: 'issueDate',
    header: '처방전 발행일자',
    value: (_, entry) => $format.dateString(entry?.oxygen_date),
  },
  { key: 'startDate', header: '처방전 시작일', value: (_, entry) => $format.dateString(entry?.start_date) },
  { key: 'endDate', header: '처방전 종료일', value: (_, entry) => $format.dateString(entry?.end_date) },
  { key: 'billingCount', header: '청구 차수', width: 24, value: (_, entry) => cycles(entry) },
  {
    key: 'homeOxygenNumber',
    header: '가정용 산소번호',
    width: 20,
    value: (_, entry) => entry?.home_oxygen_number,
  },
  {
    key: 'mobileOxygenNumber',
    header: '휴대용 산소번호',
    width: 20,
    value: (_, entry) => entry?.mobile_oxygen_number,
  },
  { key: 'remark', header: '비고', value: ({ remark }) => remark },
]

/** The digits of resident and care number. */
const numbersOf = ({ resident, number }: ClientRecord) => [resident, number].map(digitsOf).filter(Boolean)

/** Removes duplicates. Clients without a number are never duplicates. */
function eachOnce(clients: readonly ClientRecord[]): ClientRecord[] {
  const known = new Set<string>()
  // Keeps the first of several. The name is part of the key, so two names with the same number
  // both remain.
  return clients.filter((client) => {
    const [number] = numbersOf(client)
    const key = `${client.name.trim()}|${number}`
    // `add` returns the set, which is truthy and so keeps the client.
    if (!number || !known.has(key)) return known.add(key)
    return false
  })
}

/**
 * The clients with their oxygen data: a row for each running order, else one with the last prescription, red after a
 * collection. Entries are matched by number. A name matches only if it is unique and its number belongs to no other client.
 */
export function clientSheet(
  listed: readonly ClientRecord[],
  info: ClientPrescriptionInfo,
  chosen: readonly string[],
): ExportTable & { clients: number } {
  const clients = eachOnce(listed)
  // A number in this set has an owner in the list, so an entry with it must not go to someone else
  // by name.
  const taken = new Set(clients.flatMap(numbersOf))
  const namesakes = groupBy(clients, ({ name }) => withoutSpaces(name))
  // Clients with a blank name would otherwise be matched with blank entries.
  namesakes.delete('')

  // Builds both indexes once per list and returns the lookup, so the entries are not searched
  // again for each client. A missing list acts as an empty one.
  function finder(entries: readonly OxygenPrescriptionEntry[] = []) {
    const numbered = groupBy(entries, ({ number }) => digitsOf(number))
    const named = groupBy(
      entries.filter(({ number }) => digitsOf(number)),
      ({ name }) => withoutSpaces(name),
    )
    return (client: ClientRecord): OxygenPrescriptionEntry[] => {
      // The first number with entries decides; the name is tried only if neither number has any.
      for (const number of numbersOf(client)) if (numbered.has(number)) return numbered.get(number)!
      const name = withoutSpaces(client.name)
      const found = named.get(name) ?? []
      const numbers = new Set(found.map(({ number }) => digitsOf(number)))
      // Example: the only 김하늘 is listed as L1000000001, and an order for "김 하늘" has a resident
      // number that no client has. One client and one free number make the match certain. A second
      // number among the entries would rule it out.
      const isSure = namesakes.get(name)?.length === 1 && numbers.size === 1 && !taken.has([...numbers][0])
      return isSure ? found : []
    }
  }
  const ordersOf = finder(info.activeOrders)
  const prescriptionsOf = finder(info.prescriptions)

  const returned = new Set((info.returnedNumbers ?? []).map(digitsOf).filter(Boolean))
  const returnedNames = groupBy(info.returnedClients ?? [], ({ name }) => withoutSpaces(name))
  const runningNames = new Set((info.activeOrders ?? []).map(({ name }) => withoutSpaces(name)))
  // A number is enough. By name, there must be exactly one client and one collection, and no
  // running order under that name.
  function isReturned(client: ClientRecord): boolean {
    if (numbersOf(client).some((number) => returned.has(number))) return true
    const name = withoutSpaces(client.name)
    const isOne = namesakes.get(name)?.length === 1 && returnedNames.get(name)?.length === 1
    return isOne && !runningNames.has(name)
  }

  // Filtering the full list, not the chosen keys, preserves the order of the sheet.
  const columns = CLIENT_EXPORT_COLUMNS.filter(({ key }) => chosen.includes(key))
  const rows: string[][] = []
  const redRows: number[] = []
  const add = (client: ClientRecord, entry: Entry) =>
    rows.push(columns.map(({ value }) => value(client, entry) ?? ''))
  for (const client of clients) {
    const orders = ordersOf(client)
    // Must precede `add`: the current length is the index that the client's row is about to get.
    if (!orders.length && isReturned(client)) redRows.push(rows.length)
    // Several orders give several rows. Without orders, the last prescription in the given order
    // is used, or a row without oxygen data.
    if (orders.length) orders.forEach((order) => add(client, order))
    else add(client, prescriptionsOf(client).at(-1))
  }
  // Counts people after duplicates are removed, not rows.
  return { name: '고객 목록', columns, rows, redRows, clients: clients.length }
}
