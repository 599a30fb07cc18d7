import { todayInKorea } from '@/core'

export interface ReturnRecord {
  customer: { name: string; number: string; address: string }
  date: string
  devices: { name: string; number: string }[]
  isClean: boolean
  state: string
  memo: string
  signature: string
}

/** The complete record of a document, with empty fields for unknown values. */
export const returnRecord = (name: string, number = ''): ReturnRecord => ({
  customer: { name, number, address: '서울특별시 마포구 월드컵북로 21, 302호' },
  date: todayInKorea(),
  devices: [{ name: 'OxyHome 5L', number: '가-1024' }],
  isClean: true,
  state: '정상',
  memo: '',
  signature: '',
})
