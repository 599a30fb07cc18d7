import { shallowRef } from 'vue'
import { ask } from '@/core'

/** Bank names by three-digit code. */
type BankCodes = Readonly<Record<string, string>>

export const CMS_FALLBACK_BANK_CODES: BankCodes = {
  '002': '산업은행',
  '003': '기업은행',
  '004': '국민은행',
  '005': '외환은행',
  '007': '수협',
  '011': '농협',
  '020': '우리은행',
  '023': '제일은행',
  '027': '씨티은행',
  '031': '대구은행',
  '032': '부산은행',
  '034': '광주은행',
  '035': '제주은행',
  '037': '전북은행',
  '039': '경남은행',
  '045': '새마을금고',
  '048': '신협',
  '071': '우체국',
  '081': '하나은행',
  '088': '신한은행',
  '089': '케이뱅크',
  '090': '카카오뱅크',
  '092': '토스뱅크',
}

let known: BankCodes | undefined
async function readBankCodes(): Promise<BankCodes> {
  if (known) return known
  try {
    const { data } = await ask('GET /thebill/getBankCodes', {}, { silent: true })
    if (Object.keys(data).length) return (known = data)
  } catch (error) {
    console.error('은행 목록 조회 실패:', (error as Error).message)
  }
  return CMS_FALLBACK_BANK_CODES
}

/** Banks that allow withdrawals. `ready` resolves when they are loaded. */
export function useBankCodes() {
  const codes = shallowRef<BankCodes>(known ?? {})
  const ready = readBankCodes().then((found) => (codes.value = found))
  /** Options for a `SelectField`. A chosen bank that is not in the list stays selectable. */
  const options = (chosen: string) => {
    const banks = Object.entries(codes.value).map(([value, name]) => ({ value, label: `${name} (${value})` }))
    return chosen && !(chosen in codes.value) ? [...banks, { value: chosen, label: chosen }] : banks
  }
  return { codes, ready, options }
}
