/*
 * Turns a customer's need into a plan for an order. `planOrder` picks a planner, which settles the
 * order's fields and returns two callbacks with them. `lines` runs when the order is placed and
 * looks up the goods, and `then` receives the stored order to add claims, rent payments or
 * returns. `addUnits` and `addInsurerProducts` supply the concentrators and the device list. The
 * planners find goods by model code in `company.goods`, so every code listed here must exist
 * there.
 */
import type { Row } from '../engine'
import { registerUnit } from '../effects'
import { addDeviceClaim, type AssistiveDevice } from './device-claims'
import { addDiabetesClaims } from './diabetes-claims'
import type { Customer, Need } from './clients'
import { ask, type Company } from './company'
import { dayAfter, monthsOn } from './days'
import { storeImage } from './goods'
import { lineOf, type OrderPlan } from './orders'
import { scheduleTherapy } from './oxygen-therapy'
import { addRentPayments, schedulePartialReturn } from './rentals'
import { catalogueLine, insuredLine } from './shops'

/**
 * A planner stores nothing itself. Whatever depends on the stock belongs in `lines`, because other
 * orders may be placed between planning and that day.
 */
type Planner = (company: Company, customer: Customer, day: string) => OrderPlan

/** Adds concentrators: enough for all customers, and some spare ones. */
export function addUnits({ scope, customers }: Company): void {
  const patients = customers.filter(({ need }) => need === 'oxygen').length
  // For 10 oxygen patients this gives 31 home units (11 + 20) and 13 portable ones (5 + 8).
  const stock = [
    ['가정용', 'H', '숨결 가정용 산소발생기 HC-500', Math.ceil(patients * 1.05) + 20],
    ['휴대용', 'P', '숨결 휴대용 산소발생기 P2', Math.ceil(patients * 0.45) + 8],
  ] as const
  for (const [kind, letter, name, count] of stock) {
    for (let index = 1; index <= count; index++) {
      const number = `OXY-${letter}-${String(index).padStart(4, '0')}`
      registerUnit(scope, { number, name, kind })
      // The unit must be registered first, since its stock item is looked up by the same number.
      // Only the first 100 units of each kind get an image.
      if (index <= 100) storeImage(scope, scope.records.first('stock_items', { bcode: number })!.num, name)
    }
  }
}

const oxygen: Planner = (company, customer, day) => {
  const { random } = company
  // Some customers have rented a concentrator elsewhere with the same prescription.
  return planTherapy(company, customer, day, random.isTrue(0.4) ? monthsOn(day, -random.between(1, 11)) : day)
}

/** Rental of a home unit, a portable one or both, as available on that day. The prescription began on `start`. */
export function planTherapy(company: Company, customer: Customer, day: string, start: string): OrderPlan {
  // `receipt` is drawn once here, so that the fields, the lines and the therapy agree on the kind
  // of rental.
  const { scope, random } = company
  const kinds = { 가정용: ['1'], 휴대용: ['0'], 동시접수: ['1', '0'] }
  const receipt = random.weighted({ 가정용: 62, 동시접수: 30, 휴대용: 8 })
  // The end depends on the prescription, not on the rental: if it began 4 months before `day`,
  // about 8 months of rental remain.
  const end = dayAfter(monthsOn(start, 12), -1)
  return {
    isRental: true,
    fields: {
      rental_type: 'o',
      oxygen_type: receipt === '동시접수' ? '가정용/휴대용' : receipt,
      rental_start: day,
      rental_end: end,
      oxygen_start: start,
      oxygen_end: end,
      oxygen_first_start: start,
    },
    lines: () =>
      kinds[receipt].flatMap((oxy_rental_type) => {
        // Searched when the order is placed, so a unit rented out in the meantime is not chosen. A
        // kind with no free unit adds no line, which can leave the order with fewer lines than
        // `receipt` suggests, or none.
        const free = scope.records.first('oxygen_devices', { oxy_status: '0', oxy_rental_type })
        const item = free && scope.records.first('stock_items', { bcode: free.oxy_number })
        return item ? [lineOf(item, { rent: true })] : []
      }),
    then: (order) => {
      scheduleTherapy(company, customer, order, receipt)
      if (random.isTrue(0.25)) schedulePartialReturn(company, order)
    },
  }
}

/**
 * Each entry is copied whole into the claim info. The two type fields word the same diagnosis
 * differently and have to be changed together.
 */
const diagnoses = {
  first: {
    diabetesType: '제1형당뇨',
    calcDiabetesType: '제1형',
    diseaseCode: 'E109',
    diseaseName: '합병증을 동반하지 않은 1형 당뇨병',
  },
  second: {
    diabetesType: '제2형당뇨',
    calcDiabetesType: '제2형',
    diseaseCode: 'E119',
    diseaseName: '합병증을 동반하지 않은 2형 당뇨병',
  },
  expecting: {
    diabetesType: '임신성당뇨',
    calcDiabetesType: '임신중',
    diseaseCode: 'O244',
    diseaseName: '임신 중 생긴 당뇨병',
  },
}

const diabetes: Planner = (company, customer, day) => {
  // The customer's resident number steers the diagnosis: its first digits are the birth year, and
  // a 3 or 4 after the hyphen means born in 2000 or later.
  const { random, goods } = company
  // Young women may have gestational diabetes.
  const isExpecting = /^9[2-9]\d{4}-2/.test(customer.client.number)
  // Type 1 begins early in life, type 2 late.
  const isFirstType =
    !isExpecting && random.isTrue(/^\d{6}-[34]|^[89]/.test(customer.client.number) ? 0.85 : 0.1)
  // Only type 1 can lead to sensors, so the other diagnoses get test strips.
  const useCGM = isFirstType && random.isTrue(0.8)
  // The repeated 90 makes that period three times as likely as 30 or 60.
  const paymentDays = random.pick([30, 60, 90, 90, 90])
  const counts = { bloodSugarCount: random.pick([2, 3, 4]), insulinInjectionCount: random.pick([1, 2, 3, 4]) }
  // Rounds up so that the supply lasts the whole period: 4 injections a day for 90 days are 360,
  // which takes 4 boxes of 100.
  const boxes = (perDay: number, perBox: number) => Math.max(1, Math.ceil((perDay * paymentDays) / perBox))
  const sensor = random.pick(['CA-15', 'FL-14'])
  // The digits in the sensor's code are the days one sensor covers. 90 days give 6 sensors with
  // either model, and 30 days give 2. A code without digits there would break the division.
  const lines: [string, number][] = useCGM
    ? [
        // As many as the insurer pays for.
        [sensor, Math.floor(paymentDays / Number(sensor.slice(3)))],
        ['PN-324', boxes(counts.insulinInjectionCount, 100)],
      ]
    : [
        random.isTrue(0.6)
          ? ['HG-50', boxes(counts.bloodSugarCount, 50)]
          : ['GU-100', boxes(counts.bloodSugarCount, 100)],
        ...(random.isTrue(0.7) ? [['SL-30', boxes(counts.bloodSugarCount, 100)] as [string, number]] : []),
        [random.isTrue(0.8) ? 'PN-324' : 'IS-05', boxes(counts.insulinInjectionCount, 100)],
      ]
  // The first day counts, so a period of 30 days ends 29 days after `day`.
  return {
    fields: {
      rental_type: 'd',
      diabetes_start: day,
      diabetes_end: dayAfter(day, paymentDays - 1),
      diabetes_claim_info: {
        prescriptionDate: dayAfter(day, -random.between(0, 6)),
        purchaseDate: day,
        useStartDate: day,
        ...(isExpecting
          ? { ...diagnoses.expecting, expectedDeliveryDate: dayAfter(day, random.between(30, 150)) }
          : diagnoses[isFirstType ? 'first' : 'second']),
        insulinType: '투여',
        calcInsulinUsage: '투여',
        doctorLicense: random.digits(5),
        specialistLicense: random.digits(4),
        paymentDays,
        ...counts,
        useCGM,
        cgmProduct: useCGM ? goods.get(sensor)!.name3.replace(' 센서', '') : '',
      },
    },
    lines: () => lines.map(([model, quantity]) => lineOf(goods.get(model)!, { quantity })),
    then: (order) => addDiabetesClaims(company, customer, order),
  }
}

const wheelchairs = '30 전동휠체어·의료용스쿠터·이동식전동리프트·수동휠체어'
const walkingAids = '60 수동휠체어(일반),욕창예방메트리스·방석,전·후방보행차'
/**
 * `item` must begin with four digits and a space, because `addInsurerProducts` cuts it at that
 * point. The order of the rows matters too, as the position becomes part of the item code.
 */
const devices: [model: string, group: string, item: string, disability: string, support: number][] = [
  ['BG-E1', wheelchairs, '1704 전동휠체어 가군', '지체장애', 2_360_000],
  ['BG-S4', wheelchairs, '1705 의료용 스쿠터', '지체장애', 1_920_000],
  ['NW-A7', wheelchairs, '1823 수동휠체어-활동형', '지체장애', 1_000_000],
  ['NW-R3', wheelchairs, '1825 수동휠체어-리클라이닝형', '뇌병변장애', 800_000],
  ['NW-20', walkingAids, '1822 수동휠체어-일반형', '뇌병변장애', 480_000],
  ['GD-H1', '40 보청기', '3101 보청기', '청각장애', 1_310_000],
  ['DM-A', walkingAids, '1821 욕창예방매트리스', '뇌병변장애', 400_000],
  ['PG-C1', walkingAids, '1820 욕창예방방석', '지체장애', 250_000],
  [
    'BG-B50',
    '90 지팡이,흰지팡이,목발,배터리',
    '1703 전동휠체어 및 의료용 스쿠터용 전지',
    '지체장애',
    320_000,
  ],
]

/** Adds the insurer's list of devices, as read from its site. */
export function addInsurerProducts(company: Company): void {
  const products = devices.map(([model, , item, , support], index) => {
    const { price, company: maker } = company.goods.get(model)!
    // The listed price never exceeds the support: a price of 500,000 with a support of 480,000 is
    // listed as 480,000.
    const noticePrice = Math.min(price, support)
    // The first row gives `M17040001`: the four digits of the item, then the position counted from
    // 1.
    const itemCode = `M${item.slice(0, 4)}${String(index + 1).padStart(4, '0')}`
    return {
      itemName: item.slice(5),
      itemCode,
      modelName: model,
      noticePrice,
      company: maker,
      country: '대한민국',
    }
  })
  ask(company, 'POST /saveNhisProductList', { products })
}

const assistive: Planner = (company, customer) => {
  // The whole row is passed on to the claim, so the claim and the order line describe the same
  // device.
  const [model, group, item, disability, support] = company.random.pick(devices)
  const product = company.goods.get(model)!
  const device: AssistiveDevice = { model, group, item, disability, support, maker: product.company }
  return {
    fields: { rental_type: 'a' },
    lines: () => [lineOf(product)],
    then: (order) => addDeviceClaim(company, customer, order, device),
  }
}

/**
 * These are rented out, so each needs a rental price: `lineOf` reads it from `price2`.
 */
const onLoan = ['DB-3M', 'DB-2M', 'DM-A', 'NW-20', 'NB-B5', 'DD-R12']
const careGoods = [
  'DH-W2',
  'DH-F1',
  'NT-4',
  'NB-T1',
  'NB-C2',
  'DD-H1',
  'DD-H9',
  'DD-M1',
  'DD-S1',
  'PG-P3',
  'BS-U1',
  'DD-R3',
]
const shopGoods = [
  'SG-C2',
  'SG-H1',
  'SG-F5',
  'GM-P1',
  'GM-B2',
  'GM-B9-XL-2',
  'BS-D1',
  'HS-N1',
  'MS-500',
  'DH-F1',
  'HG-M2',
]

/** Some items of a range, cheap ones in larger quantities. */
function basket({ random, goods }: Company, range: string[]): Row[] {
  // The set drops repeated models, so three draws may give only two lines, but never none. The
  // drawn count is a key of the weights, which `Array.from` converts to a number.
  const models = new Set(
    Array.from({ length: random.weighted({ 1: 60, 2: 28, 3: 12 }) as unknown as number }, () =>
      random.pick(range),
    ),
  )
  return [...models].map((model) => {
    const item = goods.get(model)!
    // Below 30,000 the quantity is 1 to 5, from 30,000 on it is 1.
    return lineOf(item, { quantity: item.price < 30_000 ? random.between(1, 5) : 1 })
  })
}

const care: Planner = (company, _, day) => {
  const { scope, random, goods } = company
  // The checks follow one another: 8% of the orders are insured goods, then half of the rest, 46%,
  // are purchases, and the remaining 46% are rentals.
  if (random.isTrue(0.08)) return { fields: {}, lines: () => [insuredLine(scope, random)] }
  if (random.isTrue(0.5)) return { fields: {}, lines: () => basket(company, careGoods) }
  // The second draw may repeat the first model, and the set then leaves a single line.
  const models = new Set([random.pick(onLoan), ...(random.isTrue(0.3) ? [random.pick(onLoan)] : [])])
  // Most rentals are monthly, some last a year.
  const rental_end = random.isTrue(0.65) ? dayAfter(day, 29) : dayAfter(monthsOn(day, 12), -1)
  return {
    isRental: true,
    fields: { rental_start: day, rental_end },
    lines: () => [...models].map((model) => lineOf(goods.get(model)!, { rent: true })),
    then: (order) => {
      addRentPayments(company, order)
      if (random.isTrue(0.5)) schedulePartialReturn(company, order)
    },
  }
}

/** The lines of a product set. */
function setLines({ scope, random }: Company): Row[] {
  // Needs at least one stored set on the day of the order. Names, quantities and prices come from
  // the set, and the lines refer to it instead of a stock item.
  const set = random.pick(scope.records.list('product_sets'))
  return set.categories.map(({ id, quantity, price }: Row) => ({
    product_set_id: set.id,
    set_item_id: String(id),
    isSetItem: true,
    quantity,
    selected_target: '구입',
    buyprice: price,
    rentprice: null,
    price,
    options: { bcode: [''], color: [''], size: [''], note: [''], icode: [null] },
  }))
}

/** Most goods come from the own stock, some from a supplier's shop. */
const sale: Planner = (company) => {
  const { scope, random } = company
  if (random.isTrue(0.06)) return { fields: {}, lines: () => setLines(company) }
  // Applies to the 94% that are not sets, so about 17% of all sales come from a supplier's shop.
  const isFromShop = random.isTrue(0.18)
  return {
    fields: {},
    lines: () => (isFromShop ? [catalogueLine(scope, random)] : basket(company, shopGoods)),
  }
}

/**
 * The `Record` type makes a new need fail to compile until it has a planner.
 */
const planners: Record<Need, Planner> = { oxygen, diabetes, assistive, care, sale }

/** Plans an order: the first one for the customer's main need, later ones also for other things. */
export function planOrder(company: Company, customer: Customer, day: string, isFirst: boolean): OrderPlan {
  // Only these two needs repeat. A later order of an oxygen or assistive customer is an ordinary
  // sale, so it starts no second therapy or device claim.
  const comesAgain = customer.need === 'diabetes' || customer.need === 'care'
  const need = isFirst || comesAgain ? customer.need : 'sale'
  return planners[need](company, customer, day)
}
