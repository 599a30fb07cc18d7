import { nextTick, shallowReactive, watch } from 'vue'
import { ask, onReactivated } from '@/core'
import { useList, type List, type ListOptions, type ListRequest } from '@/shell/ui'
import { INSPECTION_STATUSES, latestFirst, RETRIEVAL_STATUSES, retrievalsOf, targetsOf } from './inspections'
import { recipientOf } from './recipients'
import { terminatedPeople } from './terminated'
import { customersOf, rentedUnits, stockUnits, type Unit } from './units'

/** What the head of a card asks for; "" is every kind. */
interface CardFilter {
  kind: string
  statuses: string[]
}
export type CareList<Row extends object> = List<Row, CardFilter>

/** Everything of one kind that the company has. */
const records = <Row extends { num: number }>(
  read: (request: ListRequest) => Promise<{ data: Row[] }>,
): List<Row> => useList<Row>({ key: 'num', read: async (_, request) => (await read(request)).data })

/** The lists are read because the page was left for a while: every card stays where it was. */
let isReturning = false

/** Numbers of rows whose state was changed here: they stay in sight until something else is asked for. */
type Staying = Set<number>

/** A card shows ten rows at a time, searched and sorted here. */
function cardOf<Row extends object>(
  from: List,
  options: ListOptions<Row, CardFilter>,
  statuses: readonly string[] = [],
  staying?: Staying,
): CareList<Row> {
  const list = useList<Row, CardFilter>({
    size: 10,
    from,
    filter: { kind: '', statuses: [...statuses] },
    where(row, { kind, statuses: chosen }) {
      const {
        num = 0,
        rentalType,
        status = '',
      } = row as { num?: number; rentalType?: string; status?: string }
      if (kind && rentalType !== kind) return false
      return chosen.length === statuses.length || chosen.includes(status) || !!staying?.has(num)
    },
    ...options,
  })
  watch(
    () => from.loading,
    () => isReturning || (list.page = 1),
  )
  watch([() => from.loading, () => list.queryCount], () => staying?.clear())
  return list
}

/** Units without a day are the oldest. */
const byDay = { key: 'regDate', dir: 'desc', by: ({ regDate }: Unit) => regDate || '0' } as const

/** What the page has read, and the eight lists that it makes of it. */
export function useCareBoard() {
  const devices = records((request) => ask('GET /getOxygenList', {}, request))
  const terminated = records((request) => ask('GET /getTerminatedOxygenList', {}, request))
  const targets = records((request) => ask('GET /getInspectionList', {}, request))
  const retrievals = records((request) => ask('GET /getRetrievalInspections', {}, request))
  const discounts = records((request) => ask('GET /getElectricDiscounts', { search: '' }, request))
  const recipients = records((request) => ask('GET /getBasicRecipients', { search: '' }, request))

  const staying: Staying = shallowReactive(new Set())
  const lists = {
    customer: cardOf(devices, {
      key: 'key',
      rows: () => customersOf(devices.all),
      searchIn: ({ name, oxyNumber, oxyName }) => [name, oxyNumber, oxyName],
    }),
    terminated: cardOf(terminated, {
      key: 'key',
      rows: () => terminatedPeople(terminated.all),
      searchIn: ({ name, ssn, phone, oxyNumber, oxyName, address }) => [
        name,
        ssn,
        phone,
        oxyNumber,
        oxyName,
        address,
      ],
    }),
    retrievalInspection: cardOf(
      retrievals,
      {
        key: 'num',
        rows: () => latestFirst(retrievalsOf(retrievals.all), ({ returnDate }) => returnDate),
        searchIn: ({ productName, productBarcode, inspector }) => [productName, productBarcode, inspector],
      },
      RETRIEVAL_STATUSES,
    ),
    product: cardOf(devices, {
      key: 'num',
      rows: () => rentedUnits(devices.all),
      searchIn: ({ productName, barcode, renter }) => [productName, barcode, renter],
      sort: byDay,
    }),
    inventory: cardOf(devices, {
      key: 'num',
      rows: () => stockUnits(devices.all),
      searchIn: ({ productName, barcode, rentalType }) => [productName, barcode, rentalType],
      sort: byDay,
    }),
    filter: cardOf(
      targets,
      {
        key: 'num',
        rows: () => latestFirst(targetsOf(targets.all), ({ replaceDate }) => replaceDate),
        searchIn: ({ name, barcodes, productNames, address }) => [
          name,
          ...barcodes,
          ...productNames,
          address,
        ],
      },
      INSPECTION_STATUSES,
      staying,
    ),
    electricDiscount: cardOf(discounts, {
      key: 'num',
      rows: () => discounts.all,
      searchIn: ({ product_name, oxy_number, patient_name }) => [product_name, oxy_number, patient_name],
    }),
    basicRecipient: cardOf(recipients, {
      key: 'num',
      rows: () => recipients.all.map(recipientOf),
      searchIn: (row) => [
        row.name,
        row.oxyNumber,
        row.productName,
        row.guaranteeInstitution,
        row.medicalAidInstitution,
        row.medicalInstitutionCode,
      ],
      sort: { key: 'name', dir: 'asc' },
    }),
  }

  const sources = [devices, terminated, targets, retrievals, discounts, recipients]
  const isLoading = () => sources.some(({ loading }) => loading)

  const reload = () => Promise.all(sources.map((list) => list.reload()))
  onReactivated(async () => {
    isReturning = true
    await reload()
    await nextTick()
    isReturning = false
  })

  return {
    devices,
    targets,
    retrievals,
    discounts,
    recipients,
    lists,
    staying,
    /** What is made of all lists waits until they are there. */
    loaded: async () => {
      if (isLoading()) await new Promise((done) => watch(isLoading, done, { once: true }))
    },
    /** Something was done with an order: its units may have come back, or be others. */
    reloadRentals: reload,
  }
}
export type CareBoard = ReturnType<typeof useCareBoard>
