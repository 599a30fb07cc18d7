import { nextTick, shallowReactive, watch } from 'vue'
import { ask, onReactivated } from '@/core'
import { useList, type List, type ListOptions, type ListRequest } from '@/shell/ui'
import { INSPECTION_STATUSES, latestFirst, RETRIEVAL_STATUSES, retrievalsOf, targetsOf } from './inspections'
import { recipientOf } from './recipients'
import { terminatedPeople } from './terminated'
import { customersOf, rentedUnits, stockUnits, type Unit } from './units'

/** The filters in a card's header. An empty `kind` matches all. */
interface CardFilter {
  kind: string
  statuses: string[]
}
export type CareList<Row extends object> = List<Row, CardFilter>

/** A list of records from the server, without paging. */
const useRecords = <Row extends { num: number }>(
  read: (request: ListRequest) => Promise<{ data: Row[] }>,
): List<Row> => useList<Row>({ key: 'num', read: async (_, request) => (await read(request)).data })

/** The lists are reloading because the user has returned to the page: the cards keep their page numbers. */
let isReturning = false

/** Searches, sorts and pages the records in the browser. Rows in `pinned` are shown whatever their status. */
function cardOf<Row extends object>(
  from: List,
  options: ListOptions<Row, CardFilter>,
  statuses: readonly string[] = [],
  pinned?: Set<number>,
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
      return chosen.length === statuses.length || chosen.includes(status) || !!pinned?.has(num)
    },
    ...options,
  })
  watch(
    () => from.loading,
    () => isReturning || (list.page = 1),
  )
  watch([() => from.loading, () => list.queryCount], () => pinned?.clear())
  return list
}

/** Units without a date count as the oldest. */
const byDay = { key: 'regDate', dir: 'desc', by: ({ regDate }: Unit) => regDate || '0' } as const

/** The records from the server, and the lists of the eight cards computed from them. */
export function useCareBoard() {
  const devices = useRecords((request) => ask('GET /getOxygenList', {}, request))
  const terminated = useRecords((request) => ask('GET /getTerminatedOxygenList', {}, request))
  const targets = useRecords((request) => ask('GET /getInspectionList', {}, request))
  const retrievals = useRecords((request) => ask('GET /getRetrievalInspections', {}, request))
  const discounts = useRecords((request) => ask('GET /getElectricDiscounts', { search: '' }, request))
  const recipients = useRecords((request) => ask('GET /getBasicRecipients', { search: '' }, request))

  /** Rows whose status was just changed. They stay visible until the next query. */
  const pinned = shallowReactive(new Set<number>())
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
      pinned,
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
    pinned,
    whenLoaded: async () => {
      if (isLoading()) await new Promise((done) => watch(isLoading, done, { once: true }))
    },
    /** For use after a change to an order: its units may have been returned or swapped. */
    reloadRentals: reload,
  }
}
export type CareBoard = ReturnType<typeof useCareBoard>
