/*
 * Builds the application, contract and residence form for the electricity discount from one order.
 * `createElectricityPapers` reduces the order to its concentrators, has `factsOf` format it once
 * and passes the same facts to all three. `fillModelNames` can run afterwards and completes the
 * contract in place.
 */
import { $globalState, ask, todayInKorea } from '@/core'
import { dottedDay } from '@/shell/papers'
import { createStandardContract, joinBankLine, readBankLine } from '../contracts/standard/standard-contract'
import { concentratorsOf } from '@/core/order/oxygen-items'
import { OXYGEN_DEFAULT_RENT } from '@/core/order/insured-share'
import { factsOf, type OrderFacts } from '../contracts/order-facts'
import type { PaperOrder } from '../screens'

/** Documents for the electricity discount of oxygen patients. Dates are "YYYY-MM-DD". */
export type ElectricityPapers = ReturnType<typeof createElectricityPapers>
export type Application = ReturnType<typeof createApplication>
export type Residence = ReturnType<typeof createResidence>

/**
 * Starting values of the form. Only life support is preset among the grounds for a discount; the
 * rest is left to the user.
 */
const createApplication = ({ customer }: OrderFacts) => ({
  customerNumber: '0',
  contractKind: '-',
  applicant: { name: customer.name, number: customer.number, phone: customer.phone },
  target: { name: '', number: customer.number },
  place: customer.address,
  date: todayInKorea(),
  disability: { isChosen: false, kind: '', degree: '' },
  isVeteran: false,
  basic: { isChosen: false, living: false, medical: false, housing: false, education: false },
  nearBasic: { isChosen: false, law: '' },
  isWelfareFacility: false,
  hasThreeChildren: false,
  isLargeFamily: false,
  hasLifeSupport: true,
  hasNewborn: false,
  administration: { office: '', clerk: '', signature: '' },
  agrees: { privacy: 'yes', sensitive: 'yes', representative: '' },
  representative: { name: '-', phone: '-', relation: '-' },
  representativeName: '',
  representativeSignature: '',
  targetName: '',
  sharedPapers: [customer.name, '', '', '', ''],
  signature: '',
})

/**
 * The applicant is a copy, so edits here do not change the facts that the papers share.
 */
const createResidence = ({ customer }: OrderFacts) => ({
  isWelfare: false,
  isLifeSupport: false,
  customerNumber: '0',
  place: '',
  applicant: { ...customer },
  date: todayInKorea(),
  inspector: '',
  inspectedOn: '',
  notes: '',
  signature: '',
})

/** The contract lists at most one home and one portable device. If none is known, it has an empty row to fill in. */
function createContract(facts: OrderFacts, prescription: { start: string; end: string }) {
  const { start, end } = prescription
  // If any device has a number, those without one are ignored, even when that leaves a kind
  // unlisted.
  const units = facts.devices.filter(({ number }) => number)
  // Home comes first whatever the order of the lines. A kind without a device yields `[]`, which
  // `flatMap` drops.
  const found = (['home', 'mobile'] as const).flatMap(
    (kind) => (units.length ? units : facts.devices).find((one) => one.kind === kind) ?? [],
  )
  const unknown = { kind: 'home', model: '', number: '', period: '' } as const
  // The prescription replaces the rental period only if both of its days are known. The amount is
  // the default rent of the kind, not the price in the order.
  const devices = (found.length ? found : [unknown]).map((device) => ({
    ...device,
    period: start && end ? `${dottedDay(start)} ~ ${dottedDay(end)}` : device.period,
    amount: OXYGEN_DEFAULT_RENT[device.kind].toLocaleString('ko-KR'),
  }))
  // The line last entered by hand wins over the settings. If the settings have no account, the
  // line stays empty instead of showing just the company's name.
  return createStandardContract({
    date: facts.start || todayInKorea(),
    devices,
    bank: readBankLine() || (facts.bankLine && joinBankLine(facts.bankLine, $globalState.company)),
    customer: { ...facts.customer, relation: '본인' },
  })
}

export function createElectricityPapers(order: PaperOrder, prescription: { start: string; end: string }) {
  // Other products must go before `factsOf`, which would list them as devices if the order had no
  // concentrator.
  const facts = factsOf({ ...order, lines: concentratorsOf(order.lines) })
  return {
    application: createApplication(facts),
    contract: createContract(facts, prescription),
    residence: createResidence(facts),
  }
}

/** Requests missing model names from the server, by device number. */
export async function fillModelNames({ contract }: ElectricityPapers): Promise<void> {
  // The requests run one after another, and each has its own `try`, so a failed one does not keep
  // the later devices from getting their names.
  for (const device of contract.devices) {
    if (device.model || !device.number) continue
    try {
      const { data } = await ask('GET /getOxygenNameByNumber', { oxyNumber: device.number }, { silent: true })
      // Checked again after the wait, so a model typed in the meantime is kept.
      device.model ||= data?.oxyName ?? ''
    } catch (error) {
      console.error('장비명 조회 실패:', (error as Error).message)
    }
  }
}
