/*
 * Gives a demo company its office activity besides orders: consultations, outgoing messages,
 * prescription notices and reminder settings. `scheduleOfficeWork` draws the random values at once
 * and puts most requests on the company's timeline, so a callback only sends what is already
 * decided. The reminder settings are the exception and go out immediately. Customers and
 * institutions must exist before the call, because both are read while scheduling.
 * `removeSomeClients` is a separate step that needs stored orders.
 */
import type { Row } from '../engine'
import { sendOut, type Channel } from '../relays/journal'
import { ask, workingTime, type Company } from './company'
import { dayAfter } from './days'
import { inventAddress, inventName, inventPhone, inventResidentNumber } from './people'

/** Documents that a first consultation may request. */
const documents: Record<string, string[]> = {
  oxygen: ['claimDelegation', 'standardContract', 'claimForm', 'prescription', 'benefitApp', 'id'],
  diabetes: 'taxInvoice lotNumber prescription cashReceipt claimForm tradeStatement benefitApp id'.split(' '),
  assistive: (
    'decision assistiveClaimForm barcodePhoto ridingPhoto assistiveClaimDelegation taxInvoice cashReceipt ' +
    'claimForm id'
  ).split(' '),
}

/** First consultations. The latest ones still lack documents. */
function addConsultations({ customers, ...company }: Company): void {
  const whole = { customers, ...company }
  const { random, timeline } = company
  // Runs from 26 days ago to today in steps of two days, so `customers` needs at least 14 entries.
  // Indexes 12, 8, 4 and 0 reuse the customer's client, the other ten invent a person.
  for (let index = 13; index >= 0; index--) {
    const purchaseType = ['oxygen', 'diabetes', 'assistive'][index % 3]
    const isNew = index % 4 > 0
    const known = customers[index].client
    const { address_num, address, address_detail } = inventAddress(random)
    const person = isNew
      ? {
          patientName: inventName(random),
          patientPhone: inventPhone(random),
          patientAddress: address,
          patientZipCode: address_num,
          patientAddressDetail: address_detail,
          patientResidentNumber: inventResidentNumber(random, 1938, 1970),
        }
      : {
          patientName: known.name,
          patientPhone: known.phone1,
          recipientId: known.id,
          patientResidentNumber: known.number,
        }
    // `place` is the position in the document list. Index 0 lacks the first three documents, index
    // 1 the first two and index 2 only the first. At index 3 the test becomes `place > -1`, so
    // nothing is missing.
    const ready = (place: number) => (index > 3 || place > 2 - index ? 'ready' : 'missing')
    timeline.schedule(
      `${dayAfter(timeline.today, -index * 2)} ${index ? workingTime(random) : '00:01:00'}`,
      () => {
        ask(whole, 'POST /intake/save', {
          isNew,
          purchaseType,
          ...person,
          patientGuardianPhone: '',
          eligibility: ['general', 'basic', 'chasangwi', 'general'][index % 4],
          assistiveProduct:
            purchaseType === 'assistive' ? '전동휠체어,의료용스쿠터,이동식전동리프트,수동휠체어' : null,
          diabetesProduct: purchaseType === 'diabetes' ? ['consumables', 'cgm'][index % 2] : null,
          documents: Object.fromEntries(documents[purchaseType].map((name, place) => [name, ready(place)])),
        })
      },
    )
  }
}

/** Messages of the last weeks, and stored fax numbers. */
function addMessages(company: Company): void {
  const { scope, random, timeline } = company
  const { name } = scope.allRecords.get('companies', scope.company)!
  const numbers = scope.allRecords
    .list('institutions', { companykey: scope.company })
    .filter(({ fax }: Row) => fax)
  const entries = numbers.map(({ company_name, fax }: Row) => ({
    name: company_name.replaceAll(' ', ''),
    fax_number: fax,
  }))
  // `entries` is complete before this is scheduled, so an institution that a timeline event adds
  // later is not among them.
  timeline.schedule(`${dayAfter(timeline.today, -200)} 10:00:00`, () =>
    ask(company, 'POST /bulkAddFaxAddress', { entries }),
  )
  const texts: [Channel, string][] = [
    ['sms', '산소발생기 정기점검 방문 예정입니다.'],
    ['mms', '필터 청소 방법을 사진으로 안내드립니다.'],
    ['notice', '주문하신 상품이 발송되었습니다.'],
    ['fax', '급여대상자 등록신청서'],
  ]
  // Gives 14 messages, from 28 days ago to 2 days ago, and none today.
  for (let days = 28; days > 0; days -= 2) {
    const [channel, text] = random.pick(texts)
    const { client } = random.pick(company.customers)
    const message = { receiver: client.phone1, receiver_name: client.name, text: `[${name}] ${text}` }
    timeline.schedule(`${dayAfter(timeline.today, -days)} ${workingTime(random)}`, () => {
      sendOut(scope, channel, message)
    })
  }
}

/** The daily notices about expiring prescriptions. */
function addNotices(company: Company): void {
  const { timeline } = company
  for (let days = 14; days >= 0; days--) {
    // Today's run has a fixed time just after midnight, one minute after today's consultation,
    // instead of the usual 08:05.
    const time = `${dayAfter(timeline.today, -days)} ${days ? '08:05:00' : '00:02:00'}`
    timeline.schedule(time, () => ask(company, 'POST /notification/check-prescription', {}))
  }
}

/** Turns on automatic reminders for unpaid accounts. */
function setReminders(company: Company): void {
  const times = { enabled: 1, excludeHoliday: 1, maxCount: 5, sendHour: 10, sendMinute: 0 }
  ask(company, 'POST /virtualaccount/remind_config', times)
}

export function scheduleOfficeWork(company: Company): void {
  setReminders(company)
  addConsultations(company)
  addMessages(company)
  addNotices(company)
}

/** Deletes some clients who have orders, so that the bulk matching finds new ones. */
export function removeSomeClients({ scope, customers }: Company): void {
  // An order is found by the client's name, so the result is empty until orders have been placed.
  const buyers = customers.filter(
    ({ need, client }) => need === 'sale' && scope.records.first('orders', { name: client.name }),
  )
  // Takes positions 1, 4, 7 and so on. The limit of 11 is reached with 32 buyers, and a single
  // buyer is kept.
  for (const { client } of buyers.filter((_, index) => index % 3 === 1).slice(0, 11)) {
    scope.records.remove('clients', { id: client.id })
  }
}
