/*
 * Proposes the content of an order's tax invoice, cash receipt and statement, and converts the
 * edited content into the relay's format. `createForms` builds the forms, `missingIn` names what
 * is still empty, and `paperOf` converts whatever the forms hold, so the check belongs before it.
 * Invoice and statement are made of lines whose totals are summed up on conversion, while the
 * receipt stores its own amounts. The supplier on the invoice is copied into the form and can be
 * edited; the statement reads the company's data from `$globalState` on conversion.
 */
import type { TaxInvoiceDetail } from '@bridge/server'
import { $globalState, percentOf, todayInKorea } from '@/core'
import { concentratorsOf, deviceKindOf } from '@/core/order/oxygen-items'
import { digitsOf, firstNumberOf } from '@/core/text/digits'
import { createLine, type InvoiceLine } from '../claim/invoice-lines'
import { FOREIGNER_NUMBER } from '../claim/invoice-paper'
import { splitTax, sumOf, type Amounts, type Papers } from '../issuing'
import type { PaperOrder } from '../screens'

/** Sums are always computed from the lines. */
export interface LinesForm {
  writeDate: string
  taxType: string
  lines: InvoiceLine[]
}

/**
 * A receipt has no lines, so its amounts are entered and stored here.
 */
type Receipt = Amounts &
  Record<'tradeType' | 'tradeUsage' | 'taxationType' | 'buyer' | 'itemName' | 'identity', string> & {
    serviceFee: number
    /** Products of the order, used if `itemName` is empty. */
    goods: string
  }

/** Lines with the same date change, too. Others keep the date that the user has set. */
export function changeDate(form: LinesForm, day: string): void {
  // Has to run before the form's date is overwritten, because the old date tells which lines still
  // follow it.
  for (const line of form.lines) if (line.date === form.writeDate) line.date = day
  form.writeDate = day
}

/**
 * The given fields are spread last, so a caller can replace today's date.
 */
export const createLineForToday = (fields: Partial<InvoiceLine> = {}) =>
  createLine({ date: todayInKorea(), ...fields })

export const INVOICEE_HINTS: Record<string, string> = {
  사업자: '사업자번호를 입력하세요',
  개인: '주민번호/사업자번호 입력',
  외국인: FOREIGNER_NUMBER,
}

type Line = PaperOrder['lines'][number]

/** For concentrators, the invoice covers the insurer's share of 90 %. */
function lineFor(line: Line, isRent: boolean): InvoiceLine {
  // A rent of 10,000 gives a unit cost of 9,000; other goods keep their price. `trim` removes the
  // leading space if the kind of device is empty. Only the note of the first unit becomes the
  // remark.
  return createLineForToday({
    itemName: isRent ? `${deviceKindOf(line.item)} 산소발생기 임대료`.trim() : line.item.name,
    quantity: line.quantity,
    unitCost: isRent ? percentOf(line.price, 90) : line.price,
    remark: line.units[0]?.note ?? '',
  })
}

/** The patient's monthly share for a concentrator in won. */
const OWN_SHARE = { 휴대용: 20_000, 가정용: 12_000 }
/**
 * One share applies, however many devices there are, and portable goes first: a portable and a
 * home device give 20,000, not 32,000. Zero means that no share applies, and `createForms` then
 * uses the invoice's total.
 */
const ownShareOf = (lines: readonly Line[]) => {
  const kinds = concentratorsOf(lines).map(({ item }) => deviceKindOf(item))
  return kinds.includes('휴대용') ? OWN_SHARE.휴대용 : kinds.includes('가정용') ? OWN_SHARE.가정용 : 0
}

/** A business or resident number. The tax office doesn't accept care certificate numbers. */
export function registrationNumberOf({ number }: Pick<PaperOrder['customer'], 'number'>): string {
  // Hyphens don't count: `214-87-00115` has 10 digits and is kept, `600101-1234567` has 13.
  // Anything else becomes an empty text, which `missingIn` reports for an invoice unless the buyer
  // is a foreigner.
  const plain = number.replaceAll('-', '')
  return /^(\d{10}|\d{13})$/.test(plain) ? plain : ''
}

/** The proposed content of an order's three documents. */
export function createForms({ customer, lines: all }: PaperOrder) {
  // Returned goods have a negative quantity and must not reach any of the documents.
  const lines = all.filter(({ quantity }) => quantity > 0)
  const number = registrationNumberOf(customer)
  const phone = firstNumberOf(customer.phone1)
  // Searched by identity below, so these have to be the same line objects and not copies.
  const rented = concentratorsOf(lines)
  // A function, so that invoice and statement get separate line objects and editing one leaves the
  // other alone. Without goods there is one empty line.
  const createLines = () =>
    lines.length ? lines.map((line) => lineFor(line, rented.includes(line))) : [createLineForToday()]
  // The lines are created with the same day, so `changeDate` moves them along until the user sets
  // another date.
  const writeDate = todayInKorea()
  const goods = lines
    .map(({ item }) => item.name)
    .filter(Boolean)
    .join(', ')
  // The invoice form shows no remarks, so internal notes would reach the customer unnoticed.
  const invoiceLines = createLines().map((line) => ({ ...line, remark: '' }))
  const state = $globalState
  // A 10-digit number makes the customer a business; a 13-digit or empty one makes a person. The
  // receipt starts with the patient's share, such as 12,000 for a home device, or else with the
  // invoice's total: 3,000 becomes 2,727 and 273.
  return {
    invoice: {
      writeDate,
      taxType: '과세',
      lines: invoiceLines,
      invoicer: {
        CorpNum: state.company_bnum,
        TaxRegID: '',
        CorpName: state.company,
        CEOName: state.company_ceo_name,
        Addr: state.company_address,
        BizType: state.company_industry,
        BizClass: state.company_type,
        ContactName: '',
        TEL: '',
        Email: state.company_email,
      },
      invoiceeType: number.length === 10 ? '사업자' : '개인',
      invoicee: {
        CorpNum: number,
        TaxRegID: '',
        CorpName: customer.name,
        CEOName: customer.name,
        Addr: customer.address,
        BizType: '',
        BizClass: '',
        ContactName: '',
        TEL: '',
        Email: customer.email,
      },
    },
    receipt: {
      tradeType: '승인거래',
      tradeUsage: '소득공제용',
      taxationType: '과세',
      serviceFee: 0,
      itemName: goods,
      goods,
      buyer: customer.name,
      identity: phone,
      ...splitTax(ownShareOf(lines) || sumOf(invoiceLines).total),
    } satisfies Receipt as Receipt,
    statement: {
      writeDate,
      taxType: '과세',
      lines: createLines(),
      itemCode: '121',
      purposeType: '영수',
      receiverName: customer.name,
      receiverPhone: phone,
    },
  }
}
type Forms = ReturnType<typeof createForms>
export type Party = Forms['invoice']['invoicer']

/**
 * Numbers the lines from 1 and turns amounts into text. A quantity of 0 goes out as 1.
 */
const detailsOf = ({ lines }: LinesForm): TaxInvoiceDetail[] =>
  lines.map(({ date, itemName, spec, quantity, unitCost, supply, tax, remark }, at) => ({
    serialNum: at + 1,
    purchaseDT: digitsOf(date),
    itemName,
    spec,
    remark,
    qty: String(quantity || 1),
    unitCost: String(unitCost),
    supplyCost: String(supply),
    tax: String(tax),
  }))

/** `CorpName` → `invoicerCorpName` */
const partyOf = (side: 'invoicer' | 'invoicee', party: Party) => {
  // These three are taken out because their names differ in the relay's format: `TEL` becomes
  // `invoiceeTEL1`, and the email is `invoicerEmail` on one side but `invoiceeEmail1` on the
  // other.
  const { ContactName, TEL, Email, ...rest } = party
  const fields = {
    ...rest,
    ContactName1: ContactName,
    TEL1: TEL,
    [side === 'invoicer' ? 'Email' : 'Email1']: Email,
  }
  return Object.fromEntries(Object.entries(fields).map(([name, value]) => [side + name, value]))
}

/** The documents in the relay's format. */
export const paperOf = {
  taxInvoice({ invoice }: Forms): Papers['taxInvoice'] {
    // Computed from the same lines as the details, so the totals always match them.
    const { supply, tax, total } = sumOf(invoice.lines)
    // Replaces the number in a copy. What the user has entered stays in the form and returns if
    // the type is changed back.
    const invoicee =
      invoice.invoiceeType === '외국인'
        ? { ...invoice.invoicee, CorpNum: FOREIGNER_NUMBER }
        : invoice.invoicee
    return {
      issueType: '정발행',
      chargeDirection: '정과금',
      purposeType: '영수',
      taxType: invoice.taxType,
      writeDate: digitsOf(invoice.writeDate),
      invoiceeType: invoice.invoiceeType,
      supplyCostTotal: supply,
      taxTotal: tax,
      totalAmount: total,
      detailList: detailsOf(invoice),
      ...partyOf('invoicer', invoice.invoicer),
      ...partyOf('invoicee', invoicee),
    } as Papers['taxInvoice']
  },
  // The supplier's number comes from the invoice form, so a change there also affects the receipt;
  // the other company data comes from `$globalState`.
  cashReceipt({ receipt, invoice }: Forms): Papers['cashReceipt'] {
    const { tradeType, tradeUsage, taxationType, total, supply, tax, serviceFee, itemName, identity } =
      receipt
    // Unlike on the invoice, the amounts are sent as text.
    return {
      tradeType,
      tradeUsage,
      tradeOpt: '일반',
      taxationType,
      itemName: itemName.trim() || receipt.goods,
      identityNum: identity,
      totalAmount: String(total),
      supplyCost: String(supply),
      tax: String(tax),
      serviceFee: String(serviceFee),
      customerName: receipt.buyer,
      franchiseCorpNum: invoice.invoicer.CorpNum,
      franchiseCorpName: $globalState.company,
      franchiseCEOName: $globalState.company_ceo_name,
      franchiseAddr: $globalState.company_address,
      franchiseTEL: $globalState.company_phone,
    }
  },
  // The form has one phone number for the receiver, which fills both the mobile and the telephone
  // field.
  statement({ statement }: Forms): Papers['statement'] {
    const { supply, tax, total } = sumOf(statement.lines)
    return {
      itemCode: statement.itemCode,
      writeDate: digitsOf(statement.writeDate),
      taxType: statement.taxType,
      purposeType: statement.purposeType,
      detailList: detailsOf(statement),
      supplyCostTotal: String(supply),
      taxTotal: String(tax),
      totalAmount: String(total),
      senderCorpNum: $globalState.company_bnum,
      senderCorpName: $globalState.company,
      senderCEOName: $globalState.company_ceo_name,
      senderAddr: $globalState.company_address,
      senderBizType: $globalState.company_industry,
      senderBizClass: $globalState.company_type,
      senderContactName: $globalState.user_name,
      senderTEL: $globalState.company_phone,
      senderEmail: $globalState.company_email,
      receiverHP: statement.receiverPhone,
      receiverCorpName: statement.receiverName,
      receiverTEL: statement.receiverPhone,
    }
  },
}

/** Labels of required fields that are empty. */
export function missingIn(kind: keyof typeof paperOf, forms: Forms): string[] {
  const { invoice, receipt, statement } = forms
  const account = { '팝빌 사용자 ID': $globalState.popbill_id, '회사 사업자번호': $globalState.company_bnum }
  // A value counts as missing if it is falsy, so a total of 0 is reported like an empty text. For
  // a foreigner the number is simply `true`, because `paperOf` fills it in. The labels are
  // returned in the order written here.
  const wanted = {
    taxInvoice: {
      '공급자 사업자번호': invoice.invoicer.CorpNum,
      ...account,
      '공급받는자 번호': invoice.invoiceeType === '외국인' || invoice.invoicee.CorpNum,
      '공급받는자 상호': invoice.invoicee.CorpName.trim(),
      합계금액: sumOf(invoice.lines).total,
    },
    cashReceipt: {
      '공급자 사업자번호': invoice.invoicer.CorpNum,
      ...account,
      '식별번호(전화번호)': receipt.identity,
      거래금액: receipt.total,
    },
    statement: {
      '공급자 사업자번호': $globalState.company_bnum,
      ...account,
      '수신자 상호(성명)': statement.receiverName.trim(),
      합계금액: sumOf(statement.lines).total,
    },
  }[kind]
  return Object.entries(wanted).flatMap(([label, value]) => (value ? [] : [label]))
}
