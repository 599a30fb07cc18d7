import type { StoredLine } from '@bridge/server'
import { percentOf } from '@/core'
import { diabetesTotalsOf } from '@/claims'
import { deviceKindOf, isConcentrator } from '@/core/order/oxygen-items'
import { namesOfStored } from '@/core/order/line-sources'
import {
  invoiceTariff,
  isShortUse,
  OXYGEN_DEFAULT_RENT,
  oxygenRent,
  paysNoShare,
  type OxygenKind,
} from '@/core/order/insured-share'
import { distribute, enterAmount, splitTax, sumOf, type Amounts } from '../issuing'
import type { ClaimFacts } from './claim-facts'

/** A line of a tax invoice. Dates are "YYYY-MM-DD", amounts are whole won, and `unitCost` includes the tax. */
export interface InvoiceLine {
  id: number
  kind: OxygenKind | null
  date: string
  itemName: string
  spec: string
  quantity: number
  unitCost: number
  supply: number
  tax: number
  remark: string
  /** Added by the user, not from the order. */
  isAdded?: boolean
}

export const KIND_LABEL = { home: '가정용', mobile: '휴대용' }
const KINDS_OF: Record<string, OxygenKind[]> = {
  가정용: ['home'],
  휴대용: ['mobile'],
  동시접수: ['home', 'mobile'],
}
export const kindsOf = (receiptType: string): OxygenKind[] => KINDS_OF[receiptType] ?? []

/** "plain" is a concentrator without a place of use. */
export function oxygenKindOf(product: StoredLine): OxygenKind | 'plain' | null {
  const item = namesOfStored(product)
  if (!isConcentrator(item)) return null
  return ({ 가정용: 'home', 휴대용: 'mobile', '': 'plain' } as const)[deviceKindOf(item)]
}
const listOf = (value: unknown): string[] =>
  (Array.isArray(value) ? value : String(value ?? '').split(',')).map((entry) => String(entry ?? '').trim())
export const barcodeOf = ({ options, bcode }: StoredLine): string =>
  listOf(options?.bcode).find(Boolean) ?? (bcode ?? '').trim()

interface Sale {
  product: StoredLine
  kind: OxygenKind | null
  isOxygen: boolean
  /** Missing in the order, but used according to the claim. */
  isFilledIn?: boolean
}

/** Determines the products of a claim's documents, and their prices. */
export type SaleFacts = Pick<
  ClaimFacts,
  'claimType' | 'receiptType' | 'patientType' | 'products' | 'devices' | 'use'
>

/** The products on the claim's documents, including devices that are missing in the order. */
export function salesOf({ claimType, receiptType, products, devices }: SaleFacts): Sale[] {
  const kinds = claimType === 'oxygen' ? kindsOf(receiptType) : []
  const held = new Set(products.filter(({ quantity }) => quantity >= 0).map(oxygenKindOf))
  // A concentrator without a place of use counts as the device that the order otherwise lacks.
  const plainKind = kinds.find((kind) => !held.has(kind)) ?? kinds[0] ?? null
  function saleOf(product: StoredLine): Sale {
    const kind = oxygenKindOf(product)
    return { product, kind: kind === 'plain' ? plainKind : kind, isOxygen: kind !== null }
  }
  const sales = products.filter(({ quantity }) => quantity >= 0).map(saleOf)
  if (!kinds.length) return sales
  const wanted = sales.filter(({ kind }) => !kind || kinds.includes(kind))
  for (const kind of kinds.filter((one) => !wanted.some((sale) => sale.kind === one))) {
    const collected = products.find((product) => product.quantity < 0 && oxygenKindOf(product) === kind)
    const product: StoredLine = {
      id: 0,
      name1: '산소발생기',
      name2: KIND_LABEL[kind],
      quantity: 1,
      selected_target: '대여',
      rentprice: collected?.rentprice || OXYGEN_DEFAULT_RENT[kind],
      bcode: devices[kind],
    }
    const firstMobile = wanted.findIndex((sale) => sale.kind === 'mobile')
    const at = kind === 'home' && firstMobile >= 0 ? firstMobile : wanted.length
    wanted.splice(at, 0, { product, kind, isOxygen: true, isFilledIn: true })
  }
  return wanted
}

export const quantityOf = ({ quantity }: StoredLine) => (quantity > 0 ? quantity : 1)
const priceOf = ({ selected_target, rentprice, buyprice }: StoredLine) =>
  Number((selected_target === '대여' ? rentprice : buyprice) ?? 0)
const isShort = ({ use }: SaleFacts, kind: OxygenKind | null) =>
  kind === 'mobile' && isShortUse(use.mobile.start, use.mobile.end)

/** The product of an assistive claim: the only one, or the only one of the claimed model. */
function claimedSale(sales: readonly Sale[], { claimType, modelName }: ClaimFacts): Sale | undefined {
  if (claimType !== 'assistance') return
  const plain = (name: string | null | undefined) => (name ?? '').replace(/\s/g, '').toLowerCase()
  const isClaimed = ({ product }: Sale) => !!modelName && plain(product.name3) === plain(modelName)
  const claimed = sales.length === 1 ? sales : sales.filter(isClaimed)
  return claimed.length === 1 ? claimed[0] : undefined
}

/** Monthly price of one piece. Oxygen devices without a price cost the default rent. */
export function rentOf({ product, kind }: Sale, facts: SaleFacts): number {
  if (isShort(facts, kind)) return oxygenRent('mobile', true)
  return priceOf(product) || (kind ? OXYGEN_DEFAULT_RENT[kind] : 0)
}

export function unitCostOf(sale: Sale, facts: SaleFacts): number {
  const { kind, isOxygen } = sale
  const isWhole = !isOxygen || paysNoShare(facts.patientType)
  if (kind && isWhole) return invoiceTariff(kind, facts.patientType, isShort(facts, kind))
  return percentOf(rentOf(sale, facts), isWhole ? 100 : 90)
}

function itemNameOf({ product, kind, isOxygen }: Sale, { use }: ClaimFacts): string {
  if (!isOxygen) return product.name3 || product.name2 || ''
  if (!kind) return '산소발생기 임대료'
  const { start, end } = use[kind]
  return `${KIND_LABEL[kind]} 산소발생기 임대료${start && end ? ` (${start} ~ ${end})` : ''}`
}

const first = (...days: string[]) => days.find(Boolean) ?? ''

function dateOf({ kind }: Sale, facts: ClaimFacts): string {
  const { use, oxygenEnd, rentalEnd, purchaseDate, orderDate, taxInvoiceDate, claimType } = facts
  if (kind) return first(use[kind].end, oxygenEnd, rentalEnd, taxInvoiceDate, orderDate)
  const bought = claimType === 'oxygen' ? [] : [purchaseDate, orderDate]
  return first(...bought, taxInvoiceDate, rentalEnd, orderDate)
}

const totalOf = ({ supply, tax }: InvoiceLine) => supply + tax

let lastId = 0
export function computeAmounts(line: InvoiceLine, taxType: string): void {
  const { supply, tax } = splitTax(Math.round(line.quantity * line.unitCost), taxType)
  Object.assign(line, { supply, tax })
}
/** Keeps the total. */
export function applyTaxType(line: InvoiceLine, taxType: string): void {
  const { supply, tax } = splitTax(totalOf(line), taxType)
  Object.assign(line, { supply, tax })
}
export function createLine(fields: Partial<InvoiceLine>, taxType = '과세'): InvoiceLine {
  const line = {
    id: ++lastId,
    kind: null,
    date: '',
    itemName: '',
    spec: '',
    quantity: 1,
    unitCost: 0,
    supply: 0,
    tax: 0,
    remark: '',
    ...fields,
  }
  computeAmounts(line, taxType)
  return line
}

export function createInvoiceLines(facts: ClaimFacts, today: string): InvoiceLine[] {
  const sales = salesOf(facts)
  if (!sales.length) {
    if (!facts.taxInvoiceAmount) return []
    const itemName = facts.claimType === 'oxygen' ? '산소치료' : '당뇨소모성재료'
    const date = writeDateOf(facts, today)
    return [createLine({ date, itemName, unitCost: facts.taxInvoiceAmount })]
  }
  const claimed = claimedSale(sales, facts)
  return sales.map((sale) =>
    createLine({
      kind: sale.kind,
      date: dateOf(sale, facts) || today,
      itemName: itemNameOf(sale, facts),
      spec: sale.isOxygen ? barcodeOf(sale.product) : '',
      quantity: quantityOf(sale.product),
      unitCost: (sale === claimed && facts.claimAmount) || unitCostOf(sale, facts),
    }),
  )
}

/** The last day of the claimed use, or the day of purchase. */
export function writeDateOf(facts: ClaimFacts, today: string): string {
  const { claimType, receiptType, use, purchaseDate, orderDate, taxInvoiceDate } = facts
  if (claimType !== 'oxygen') return first(purchaseDate, orderDate, taxInvoiceDate, today)
  const ends = kindsOf(receiptType).map((kind) => use[kind].end)
  return ends.sort().at(-1) || today
}

const CGM = /연속혈당|센서/
export const isSensor = ({ name0, name1, name2, name3, name4, name }: StoredLine) =>
  CGM.test([name0, name1, name2, name3, name4, name].join(' '))

/** The patient's share. */
export function receiptAmounts(facts: ClaimFacts): Amounts {
  const { claimType, personalAmount, supportCap, patientType } = facts
  if (claimType === 'assistance' && personalAmount > 0) return splitTax(personalAmount)
  const sales = salesOf(facts)
  if (supportCap !== null && !sales.some(({ product }) => isSensor(product))) {
    const total = sales.reduce((sum, { product }) => sum + priceOf(product) * quantityOf(product), 0)
    const insurerPercent = paysNoShare(patientType) ? 100 : undefined
    return splitTax(diabetesTotalsOf(total, supportCap, insurerPercent).totalPatient)
  }
  const shares = sales.map((sale) => {
    const { product, isOxygen } = sale
    const share = isOxygen ? 10 : claimType === 'diabetes' ? (isSensor(product) ? 30 : 10) : 100
    return splitTax(percentOf(rentOf(sale, facts) * quantityOf(product), share))
  })
  return sumOf(shares)
}

export function receiptItemName(facts: ClaimFacts): string {
  const names = salesOf(facts).map(({ product }) => product.name3 || product.name2 || '')
  return names.filter(Boolean).join(', ')
}

/** Distributes an entered sum over the lines, so that they add up to it. */
export function enterSum(lines: InvoiceLine[], what: keyof Amounts, entered: number, taxType: string): void {
  const shares = distribute(entered, lines.map(totalOf))
  lines.forEach((line, at) => {
    const amounts = { supply: line.supply, tax: line.tax, total: totalOf(line) }
    enterAmount(amounts, what, shares[at], taxType)
    const { supply, tax, total } = amounts
    Object.assign(line, { supply, tax, unitCost: Math.round(total / (line.quantity || 1)) })
  })
}
