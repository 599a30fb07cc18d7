import { $globalState, companyKey, formatBnum, formatPhoneNumber, isGuest, todayInKorea } from '@/core'

export interface ContractDevice {
  kind: 'home' | 'mobile'
  model: string
  number: string
  /** "120,000" */
  amount: string
  period: string
}

/** The standard contract as printed text. Only `date` is "YYYY-MM-DD". */
export interface StandardContract {
  date: string
  devices: ContractDevice[]
  payDay: string
  /** Bank, account number, holder and company, separated by commas. */
  bank: string
  /** `bank` is the patient's account, which must not appear on other contracts. */
  isPatientsAccount: boolean
  company: Record<'name' | 'bnum' | 'ceo' | 'address' | 'phone', string>
  customer: Record<'name' | 'patient' | 'relation' | 'address' | 'phone', string>
  signature: string
}

/** The user's company as a party of contracts. */
export const ownCompany = (): StandardContract['company'] => ({
  name: $globalState.company || $globalState.company_name || '',
  bnum: formatBnum($globalState.company_bnum ?? ''),
  ceo: $globalState.company_ceo_name ?? '',
  address: $globalState.company_address ?? '',
  phone: formatPhoneNumber($globalState.company_phone ?? ''),
})

/**
 * The account to which the insurer pays the company: the one stored with the user. Guests of the company have none there, so they
 * enter it by hand.
 */
export function companyAccount() {
  const {
    bank_name: bank,
    bank_number: number,
    bank_username: holder,
    resident_number: resident,
  } = $globalState
  return isGuest() ? { bank: '', number: '', holder: '', resident: '' } : { bank, number, holder, resident }
}

export const NO_ACCOUNT =
  "회사의 수령 계좌가 비어 있습니다. 시스템 관리의 담당자 '청구 정보'에 등록하거나 서류에 직접 입력해주세요."

/** Fills missing fields. By default, the customer is the patient. */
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

/** The account line that was last entered on a contract of the company. */
export const readBankLine = (): string => (bankKey() && localStorage.getItem(bankKey()!)) || ''
/** Call it only for the company's account. The line is proposed for all later contracts. */
export function storeBankLine(line: string): void {
  if (bankKey()) localStorage.setItem(bankKey()!, line)
}
export const joinBankLine = (...parts: (string | null | undefined)[]) =>
  parts
    .map((part) => part?.trim())
    .filter(Boolean)
    .join(', ')
