/*
 * Turns a claim and the stored row of its recipient into the texts of two documents, the claim
 * form and the standard contract, and maps the row's account and institution columns to form
 * fields and back. Both documents pick the account by the same test: one filled account column is
 * enough to use the recipient's account, otherwise the company's applies. Reading turns null
 * columns into empty texts and writing turns empty texts back into null, so forms and papers never
 * have to deal with null.
 */
import type { BasicRecipient } from '@bridge/server'
import { $globalState, formatPhoneNumber, todayInKorea } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { isShortUse, OXYGEN_DEFAULT_RENT, oxygenRent } from '@/core/order/insured-share'
import { dottedDay } from '@/shell/papers'
import {
  companyAccount,
  createStandardContract,
  joinBankLine,
  readBankLine,
  type ContractDevice,
  type StandardContract,
} from '../contracts/standard/standard-contract'
import type { RecipientClaim } from './recipient-claim'

interface Account {
  bank: string
  number: string
  holder: string
  /** Resident number or business number of the holder. */
  resident: string
}

/** Fields of the claim form that are stored with the recipient. */
export interface RecipientFields {
  guarantee: string
  institution: string
  institutionCode: string
  /** "1": inpatient, "2": outpatient. */
  visit: string
  /** Account of the patient or a relative. */
  account: Account
}

/** Account to pay. "1": the recipient's or a relative's, "2": the provider's, "3": one for benefits only. */
export type Payee = '1' | '2' | '3'

/** The claim form as printed text. Only `date` is "YYYY-MM-DD". */
export interface ClaimPaper {
  patient: { name: string; front: string; back: string; address: string; phone: string }
  disease: { name: string; code: string }
  prescribedOn: string
  provider: string
  home: ClaimedDevice
  mobile: ClaimedDevice
  ownShare: string
  claimed: string
  requestedOn: string
  payee: Payee
  /**
   * Filled whatever `payee` is; makeRecipientPapers checks its number only when `payee` is "2".
   */
  companyAccount: Account
  homeCount: string
  mobileCount: string
  date: string
  claimant: { name: string; phone: string; relation: string }
  signature: string
}
interface ClaimedDevice {
  number: string
  model: string
  period: string
  amount: string
}

/**
 * Groups the digits without a currency sign: 120000 becomes "120,000".
 */
const won = (amount: number) => amount.toLocaleString('ko-KR')

/** "520101-1234567" → "520101" and "1234567" */
function residentHalves(number: string): { front: string; back: string } {
  const digits = digitsOf(number)
  // With six digits or fewer, `back` is empty; short or empty input doesn't throw.
  return { front: digits.slice(0, 6), back: digits.slice(6) }
}

/** Empty if the claim doesn't include the device. */
function claimedDevice(claim: RecipientClaim, side: 'home' | 'mobile'): ClaimedDevice {
  // For a claim of kind 'home', the mobile column stays blank even if `claim.mobile` has a number,
  // because createRecipientClaim fills both sides from the recipient regardless of the kind.
  if (claim.kind !== side && claim.kind !== 'both') return { number: '', model: '', period: '', amount: '' }
  const { number, model, start, end } = claim[side]
  // Both dates are needed for the period and for the test of short use. With only one of them, the
  // period stays empty and the rent is calculated as for a use that isn't short.
  const isDated = !!start && !!end
  return {
    number,
    model,
    period: isDated ? `${dottedDay(start)} ~ ${dottedDay(end)}` : '',
    amount: won(oxygenRent(side, isDated && isShortUse(start, end))),
  }
}

/**
 * The fields left empty here have no source in the claim or the row. The claimant starts as the
 * patient ('본인'), so both share one formatted phone number. makeRecipientPapers later replaces
 * `signature` in a copy.
 */
export function createClaimPaper(claim: RecipientClaim, recipient: BasicRecipient): ClaimPaper {
  const { name, number, address } = claim.patient
  const phone = formatPhoneNumber(claim.patient.phone)
  return {
    patient: { name, ...residentHalves(number), address, phone },
    disease: { ...claim.disease },
    prescribedOn: dottedDay(claim.prescribedOn),
    provider: $globalState.company,
    home: claimedDevice(claim, 'home'),
    mobile: claimedDevice(claim, 'mobile'),
    ownShare: '',
    claimed: '',
    requestedOn: '',
    payee: hasOwnAccount(recipient) ? '1' : '2',
    companyAccount: companyAccount(),
    homeCount: '',
    mobileCount: '',
    date: todayInKorea(),
    claimant: { name, phone, relation: '본인' },
    signature: '',
  }
}

const ownAccount = (row: BasicRecipient): Account => ({
  bank: row.bank_name ?? '',
  number: row.account_number ?? '',
  holder: row.account_holder ?? '',
  resident: row.account_resident ?? '',
})
/**
 * A row with nothing but a bank name already counts, so `payee` becomes "1" and the contract
 * prints that incomplete account instead of the company's.
 */
const hasOwnAccount = (row: BasicRecipient) => Object.values(ownAccount(row)).some(Boolean)

/**
 * Every visit type except 1 becomes "2", so null, which Number turns into 0, is shown as
 * outpatient.
 */
export const recipientFields = (row: BasicRecipient): RecipientFields => ({
  guarantee: row.guarantee_institution ?? '',
  institution: row.medical_aid_institution ?? '',
  institutionCode: row.medical_institution_code ?? '',
  visit: Number(row.visit_type) === 1 ? '1' : '2',
  account: ownAccount(row),
})

/**
 * The inverse of recipientFields for the visits "1" and "2". The keys are column names, so
 * useRecipient can both send the result and copy it onto its row.
 */
export const toServerFields = ({
  guarantee,
  institution,
  institutionCode,
  visit,
  account,
}: RecipientFields) => ({
  guarantee_institution: guarantee || null,
  medical_aid_institution: institution || null,
  medical_institution_code: institutionCode || null,
  visit_type: Number(visit),
  bank_name: account.bank || null,
  account_number: account.number || null,
  account_holder: account.holder || null,
  account_resident: account.resident || null,
})

/**
 * The amounts are the default rents whatever the length of use, while the claim form lets
 * oxygenRent take short use into account.
 */
export function createContract(claim: RecipientClaim, row: BasicRecipient): StandardContract {
  const isBoth = claim.kind === 'both'
  const device = (kind: 'home' | 'mobile'): ContractDevice => {
    // Each contract date falls back on its own. For two devices with no `contractStart`, a `start`
    // of 2024-03-01, a `contractEnd` of 2024-12-31 and an `end` of 2024-03-31, the period runs
    // from 2024-03-01 to 2024-12-31.
    const { number, model, start, end, contractStart, contractEnd } = claim[kind]
    // With two devices, the contract dates apply.
    const [from, until] = isBoth ? [contractStart || start, contractEnd || end] : [start, end]
    return {
      kind,
      model,
      number,
      amount: won(OXYGEN_DEFAULT_RENT[kind]),
      period: from && until ? `${dottedDay(from)} ~ ${dottedDay(until)}` : '',
    }
  }
  const isPatientsAccount = hasOwnAccount(row)
  const account = isPatientsAccount ? ownAccount(row) : companyAccount()
  const bank = joinBankLine(account.bank, account.number, account.holder)
  // A filled bank line gets the company's name appended, whichever account it came from. If the
  // chosen account yields an empty line, readBankLine supplies it instead.
  return createStandardContract({
    devices: claim.kind === 'both' ? [device('home'), device('mobile')] : [device(claim.kind)],
    bank: bank ? joinBankLine(bank, $globalState.company) : readBankLine(),
    isPatientsAccount,
    customer: {
      name: claim.patient.name,
      address: claim.patient.address,
      phone: formatPhoneNumber(claim.patient.phone),
    },
  })
}
