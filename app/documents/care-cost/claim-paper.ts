import type { BasicRecipient } from '@bridge/server'
import { $globalState, formatPhoneNumber, stableStringify, todayInKorea } from '@/core'
import { digitsOf } from '@/core/digits'
import { dottedDay } from '@/shell/papers'
import {
  bankLineOf,
  keptBankLine,
  standardContract,
  type ContractDevice,
  type StandardContract,
} from '../contracts/standard/standard-contract'
import { isShortUse, OXYGEN_DEFAULT_RENT, oxygenRent } from '../issuing'
import type { RecipientClaim } from './recipient-claim'

/** The account of a claim form, and the institutions: they are stored with the recipient. */
export interface RecipientFields {
  guarantee: string
  institution: string
  institutionCode: string
  bank: string
  accountNumber: string
  accountHolder: string
  accountResident: string
}

/** Whose account is paid: the recipient's or a relative's, the provider's, or one for the benefits alone. */
export type Payee = '1' | '2' | '3'

/** The claim form as it is printed. Everything is text, but for the day of the claim ("YYYY-MM-DD"). */
export interface ClaimPaper {
  patient: { name: string; front: string; back: string; address: string; phone: string }
  disease: { name: string; code: string }
  /** "1": in hospital, "2": as an outpatient. */
  visit: string
  prescribedOn: string
  provider: string
  home: ClaimedDevice
  mobile: ClaimedDevice
  ownShare: string
  claimed: string
  requestedOn: string
  payee: Payee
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

const won = (amount: number) => amount.toLocaleString('ko-KR')

/** Both halves of a resident number, whatever stands between them. */
function residentHalves(number: string): { front: string; back: string } {
  const digits = digitsOf(number)
  return { front: digits.slice(0, 6), back: digits.slice(6) }
}

/** Only what is used is claimed. */
function claimedDevice(claim: RecipientClaim, side: 'home' | 'mobile'): ClaimedDevice {
  if (claim.kind !== side && claim.kind !== 'both') return { number: '', model: '', period: '', amount: '' }
  const { number, model, start, end } = claim[side]
  const isDated = !!start && !!end
  return {
    number,
    model,
    period: isDated ? `${dottedDay(start)} ~ ${dottedDay(end)}` : '',
    amount: won(oxygenRent(side, isDated && isShortUse(start, end))),
  }
}

export function claimPaper(claim: RecipientClaim, recipient: BasicRecipient): ClaimPaper {
  const { name, number, address } = claim.patient
  const phone = formatPhoneNumber(claim.patient.phone)
  return {
    patient: { name, ...residentHalves(number), address, phone },
    disease: { ...claim.disease },
    visit: Number(recipient.visit_type) === 1 ? '1' : '2',
    prescribedOn: dottedDay(claim.prescribedOn),
    provider: $globalState.company,
    home: claimedDevice(claim, 'home'),
    mobile: claimedDevice(claim, 'mobile'),
    ownShare: '',
    claimed: '',
    requestedOn: '',
    payee: hasOwnAccount(recipient) ? '1' : '2',
    homeCount: '',
    mobileCount: '',
    date: todayInKorea(),
    claimant: { name, phone, relation: '본인' },
    signature: '',
  }
}

const companyAccount = () => ({
  bank: $globalState.bank_name,
  accountNumber: $globalState.bank_number,
  accountHolder: $globalState.bank_username,
  accountResident: $globalState.resident_number,
})

const ownAccount = (row: BasicRecipient) => ({
  bank: row.bank_name ?? '',
  accountNumber: row.account_number ?? '',
  accountHolder: row.account_holder ?? '',
  accountResident: row.account_resident ?? '',
})
const hasOwnAccount = (row: BasicRecipient) => Object.values(ownAccount(row)).some(Boolean)

/** Whoever has no account of his own gets the company's, as a whole: parts of two accounts are nobody's. */
export const recipientFields = (row: BasicRecipient): RecipientFields => ({
  guarantee: row.guarantee_institution ?? '',
  institution: row.medical_aid_institution ?? '',
  institutionCode: row.medical_institution_code ?? '',
  ...(hasOwnAccount(row) ? ownAccount(row) : companyAccount()),
})

/** The company's account is not written into the recipient's record: it would outlive a change of bank. */
export function sentRecipient({ guarantee, institution, institutionCode, ...account }: RecipientFields) {
  const isOwn = stableStringify(account) !== stableStringify(companyAccount())
  const kept = (text: string) => (isOwn && text) || null
  return {
    guarantee_institution: guarantee || null,
    medical_aid_institution: institution || null,
    medical_institution_code: institutionCode || null,
    bank_name: kept(account.bank),
    account_number: kept(account.accountNumber),
    account_holder: kept(account.accountHolder),
    account_resident: kept(account.accountResident),
  }
}

/** The contract of the same patient and devices. */
export function contractOf(claim: RecipientClaim, row: BasicRecipient): StandardContract {
  const isBoth = claim.kind === 'both'
  const device = (kind: 'home' | 'mobile'): ContractDevice => {
    const { number, model, start, end, contractStart, contractEnd } = claim[kind]
    // With two devices the contract's own days count.
    const [from, until] = isBoth ? [contractStart || start, contractEnd || end] : [start, end]
    return {
      kind,
      model,
      number,
      amount: won(OXYGEN_DEFAULT_RENT[kind]),
      period: from && until ? `${dottedDay(from)} ~ ${dottedDay(until)}` : '',
    }
  }
  const account = recipientFields(row)
  const bank = bankLineOf(account.bank, account.accountNumber, account.accountHolder)
  return standardContract({
    devices: claim.kind === 'both' ? [device('home'), device('mobile')] : [device(claim.kind)],
    bank: bank ? bankLineOf(bank, $globalState.company) : keptBankLine(),
    isPatientsAccount: hasOwnAccount(row),
    customer: {
      name: claim.patient.name,
      address: claim.patient.address,
      phone: formatPhoneNumber(claim.patient.phone),
    },
  })
}
