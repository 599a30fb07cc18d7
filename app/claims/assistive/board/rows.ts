/*
 * Builds the rows of the assistive board and holds the fixed knowledge about devices and
 * documents. `assistiveRow` joins an order with what is known of its claim; device class, powered
 * devices and required papers are then read from such a row. `checkedPapers` compares a list of
 * papers with file names, by the words given for each paper.
 */
import { searchText } from '@/core/text/text'
import { cleanText } from '@bridge/imports/clean-text'
import type { AssistiveClaim, RentalListRow } from '@bridge/server'
import { dayOf } from '@/core/text/days'
import { NOT_ENTERED, type BoardRow } from '../../board/board-row'

export interface AssistiveRow extends BoardRow {
  orderedOn: string
  /** Null if there is none, or it has not been read. */
  claim: AssistiveClaim | null
}

/**
 * The patient type comes with the order's answer, so it can be known even when `claim` is null.
 */
export interface OrderClaim {
  claim: AssistiveClaim | null
  patientType: string
}

/**
 * `stage` tells three cases apart: empty if the order has not been read, `NOT_ENTERED` if it was
 * read and has no claim, and "청구정보저장" if its claim has no status.
 */
export const assistiveRow = (order: RentalListRow, known: OrderClaim | undefined): AssistiveRow => ({
  id: order.num,
  name: order.name ?? '',
  residentNumber: order.number ?? '',
  products: order.product_name ?? '',
  orderedOn: dayOf(order.orderdate),
  claim: known?.claim ?? null,
  patientType: known?.patientType ?? '',
  stage: known?.claim ? known.claim.status || '청구정보저장' : known ? NOT_ENTERED : '',
})

const CLASSES: Readonly<Record<string, readonly [label: string, short: string]>> = {
  10: ['의지·보조기·맞춤형교정용신발', '의지·보조기'],
  20: ['자세보조용구', '자세보조'],
  30: ['전동휠체어·스쿠터·리프트·수동휠체어', '전동·휠체어'],
  40: ['보청기', '보청기'],
  50: ['후기적합관리', '후기적합'],
  60: ['수동휠체어·욕창예방·보행차', '수동·보행'],
  70: ['의안·저시력보조안경·콘택트렌즈·음성증폭기', '의안·저시력'],
  80: ['돋보기·망원경', '돋보기'],
  90: ['지팡이·흰지팡이·목발·배터리', '지팡이·전지'],
}
/** The first two digits of the device name are its class. */
export function deviceClassOf({ claim }: Pick<AssistiveRow, 'claim'>) {
  // "40 보청기" gives "40" and so the hearing aids. An unknown class or a missing name falls back to
  // the empty list, which leaves both texts undefined and the result null.
  const [label, short] = CLASSES[(claim?.assistance_device_name ?? '').trim().slice(0, 2)] ?? []
  return label && short ? { label, short } : null
}

/**
 * Looks at the order's products as well as the claim's category, so a device can be recognised
 * before there is a claim.
 */
export const isPowered = ({ products, claim }: Pick<AssistiveRow, 'products' | 'claim'>): boolean =>
  /전동휠체어|스쿠터/.test(searchText(`${products} ${claim?.assistance_device_category ?? ''}`))

/** Documents that a claim needs, with the words that identify their files. */
const CLAIM_PAPERS = [
  { name: '보조기기 급여 지급청구서', words: ['지급청구서', '청구서'] },
  { name: '보조기기 급여 지급청구 위임장', words: ['위임장'] },
  { name: '바코드 부착 사진', words: ['바코드'] },
  { name: '신분증', words: ['신분증', '복지카드'] },
  { name: '세금계산서', words: ['세금계산서'] },
  { name: '현금영수증', words: ['현금영수증'] },
  { name: '거래명세서', words: ['거래명세서'] },
]
/**
 * Needed in addition when the patient type is "기초".
 */
const BASIC_PAPERS = [
  { name: '탑승 사진', words: ['탑승'] },
  { name: '검수 확인서', words: ['검수'] },
]
export const claimPapers = ({ patientType }: Pick<AssistiveRow, 'patientType'>) =>
  patientType === '기초' ? [...CLAIM_PAPERS, ...BASIC_PAPERS] : CLAIM_PAPERS
/** Documents of the company, needed for every claim. */
export const COMPANY_PAPERS = [
  { name: '사업자 등록증', words: ['사업자', '사업자등록'] },
  { name: '의료기기 수리업/판매업 신고증', words: ['수리업', '판매업', '신고증', '의료기기'] },
  { name: '보조기기 업소 등록증', words: ['업소', '등록증', '보조기기'] },
  { name: '통장 사본', words: ['통장'] },
]

/**
 * A paper is ready as soon as one of its words is in any file name. One file may therefore cover
 * several papers.
 */
export const checkedPapers = (
  papers: readonly { name: string; words: readonly string[] }[],
  fileNames: readonly string[],
) => {
  // The business registration must not match the word "등록증" of another document.
  const names = fileNames.map((name) =>
    cleanText(name)
      .toLowerCase()
      .replace(/사업자\s*등록증/g, '사업자'),
  )
  return papers.map(({ name, words }) => ({
    name,
    isReady: words.some((word) => names.some((file) => file.includes(word))),
  }))
}

/**
 * A product counts as classified if either of its two names contains one of these words. "휠체어"
 * also covers manual wheelchairs.
 */
const PRODUCT_WORDS = ['전동휠체어', '스쿠터', '휠체어', '보행', '자세', '보청기']
/** An own product of no known kind of device. */
export const isUnclassified = ({ name1, name3 }: { name1?: string; name3?: string }): boolean =>
  !PRODUCT_WORDS.some((word) => searchText(`${name1 ?? ''},${name3 ?? ''}`).includes(word))
