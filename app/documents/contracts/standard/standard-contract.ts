import { $globalState, companyKey, formatBnum, formatPhoneNumber, todayInKorea } from '@/core'

export interface ContractDevice {
  kind: 'home' | 'mobile'
  model: string
  number: string
  /** As it stands on the sheet: "120,000". */
  amount: string
  period: string
}

/** The standard contract of one patient. Everything is text as it is printed, but for the day ("YYYY-MM-DD"). */
export interface StandardContract {
  date: string
  devices: ContractDevice[]
  payDay: string
  /** Bank, account, holder and company, with commas between them. */
  bank: string
  /** The line is the patient's own account, which no other contract may begin with. */
  isPatientsAccount: boolean
  company: Record<'name' | 'bnum' | 'ceo' | 'address' | 'phone', string>
  customer: Record<'name' | 'patient' | 'relation' | 'address' | 'phone', string>
  signature: string
}

/** The signed-in company as a party of contracts. */
export const ownCompany = (): StandardContract['company'] => ({
  name: $globalState.company || $globalState.company_name || '',
  bnum: formatBnum($globalState.company_bnum ?? ''),
  ceo: $globalState.company_ceo_name ?? '',
  address: $globalState.company_address ?? '',
  phone: formatPhoneNumber($globalState.company_phone ?? ''),
})

/** The complete record: what the caller does not know yet is empty, and the patient signs for himself. */
export function createStandardContract(
  known: Partial<Omit<StandardContract, 'customer'>> & { customer: Partial<StandardContract['customer']> },
): StandardContract {
  const { customer, ...rest } = known
  return {
    date: todayInKorea(),
    devices: [],
    payDay: '1',
    bank: '',
    isPatientsAccount: false,
    company: ownCompany(),
    signature: '',
    ...rest,
    customer: {
      name: '',
      patient: customer.name ?? '',
      relation: '본인',
      address: '',
      phone: '',
      ...customer,
    },
  }
}

const bankKey = () => (companyKey() ? `contract_bank_info_${companyKey()}` : null)

/** The account line that the company typed last, on whichever contract. */
export const readBankLine = (): string => (bankKey() && localStorage.getItem(bankKey()!)) || ''
/** Only what somebody typed over the company's own line is kept: a patient's account never gets onto the next contract. */
export function storeBankLine(line: string): void {
  if (bankKey()) localStorage.setItem(bankKey()!, line)
}
export const joinBankLine = (...parts: (string | null | undefined)[]) =>
  parts
    .map((part) => part?.trim())
    .filter(Boolean)
    .join(', ')
