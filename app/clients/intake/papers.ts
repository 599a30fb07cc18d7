/** The answers that decide which documents are needed. */
export interface IntakeCase {
  /**
   * Only true counts as new for the documents; null and undefined are treated like a known client.
   */
  isNew?: boolean | null
  purchaseType?: string | null
  eligibility?: string | null
  assistiveProduct?: string | null
  diabetesProduct?: string | null
}

interface DocumentDefinition {
  /** The same document has the same key in every case. */
  key: string
  label: string
  /**
   * An optional document is listed, but `missingRequired` never reports it.
   */
  required: boolean
}

/**
 * Each text is both the answer and the key into `documentDefs`. A consultation stored with an
 * older wording would fall back to `OTHER_DEVICES`. The constants below are taken by position, so
 * inserting or moving a group shifts them.
 */
export const assistiveProducts = [
  '의지(다리의지 소모품 포함),보조기,맞춤형교정용신발',
  '자세보조용구',
  '전동휠체어,의료용스쿠터,이동식전동리프트,수동휠체어',
  '보청기',
  '후두적합관리-1자',
  '수동휠체어(일반),욕창예방매트리스,방석,전·후방보행차',
  '의안,저시력보조안경,콘택트렌즈,개인용음성증폭기',
  '돋보기,망원경',
  '지팡이,흰지팡이,목발,배터리',
]
const [, , POWERED_WHEELCHAIRS, HEARING_AIDS, , MANUAL_WHEELCHAIRS] = assistiveProducts
/** The other groups are not supported yet. */
export const isProductAvailable = (group: string): boolean =>
  [POWERED_WHEELCHAIRS, HEARING_AIDS, MANUAL_WHEELCHAIRS].includes(group)

const needed = (key: string, label: string): DocumentDefinition => ({ key, label, required: true })
const optional = (key: string, label: string): DocumentDefinition => ({ key, label, required: false })
/**
 * Gives an empty list when the condition fails, so the result can be spread in either case.
 */
const when = (holds: boolean, ...papers: DocumentDefinition[]) => (holds ? papers : [])

const PRESCRIPTION = needed('prescription', '처방전')
const APPLICATION = needed('benefitApp', '급여대상자 등록신청서')
const IDENTITY = needed('id', '신분증')
/**
 * Shares its key with `IDENTITY`, so one status serves both labels.
 */
const WELFARE_CARD = needed('id', '신분증(복지카드)')
const BARCODE = needed('barcodePhoto', '바코드 사진')
const SALES = [needed('taxInvoice', '세금계산서'), needed('cashReceipt', '현금영수증')]
const CLAIM = needed('claimForm', '요양비 지급청구서')

/** The documents of each group. Those that all assistive devices need follow after them. */
const documentDefs: Record<string, DocumentDefinition[]> = {
  [POWERED_WHEELCHAIRS]: [needed('decision', '결정통보서'), BARCODE, WELFARE_CARD],
  [MANUAL_WHEELCHAIRS]: [
    PRESCRIPTION,
    BARCODE,
    WELFARE_CARD,
    optional('mbi', 'MBI 검사결과(욕창예방매트리스의 경우 해당)'),
    optional('muscleTest', '다리맨손근력검사 결과(욕창예방매트리스의 경우 해당)'),
  ],
  [HEARING_AIDS]: [
    PRESCRIPTION,
    needed('inspectionResult', '검사 결과지'),
    needed('inspection', '검수 확인서'),
    BARCODE,
    WELFARE_CARD,
  ],
}
/**
 * Some keys return here with other labels. `inspection` is required for hearing aids but optional
 * in this list.
 */
const OTHER_DEVICES = [
  needed('prescription', '보조기기 처방전'),
  needed('disability', '장애인등록증 / 증명서'),
  needed('benefitApp', '보조기기 급여 신청서'),
  IDENTITY,
  optional('bankbook', '통장 사본'),
  optional('inspection', '검수확인서'),
]

/** The documents that a case needs, in the order of the list. */
export function getDocDefsFor(of: IntakeCase): DocumentDefinition[] {
  const isNew = of.isNew === true
  const claim = when(of.eligibility === 'basic', CLAIM)
  switch (of.purchaseType) {
    case 'oxygen':
      return [
        PRESCRIPTION,
        APPLICATION,
        IDENTITY,
        ...when(
          isNew,
          needed('standardContract', '표준계약서'),
          needed('claimDelegation', '요양비 지급청구 위임장'),
        ),
        ...claim,
      ]
    // A known client isn't asked for the application and the identity card again. A new one with
    // `consumables` and `basic` gets seven papers: three, the statement, two for the sale and the
    // claim form.
    case 'diabetes':
      return [
        PRESCRIPTION,
        ...when(isNew, APPLICATION, IDENTITY),
        ...when(of.diabetesProduct === 'cgm', needed('lotNumber', 'LOT 번호 사진')),
        needed('tradeStatement', '거래명세서'),
        ...SALES,
        ...claim,
      ]
    case 'assistive':
      // An unknown group and a missing answer both get `OTHER_DEVICES`, so this list is not empty
      // even before a product is chosen.
      return [
        ...(documentDefs[of.assistiveProduct ?? ''] ?? OTHER_DEVICES),
        ...SALES,
        needed('assistiveClaimForm', '보조기기 급여 지급청구서'),
        needed('assistiveClaimDelegation', '보조기기 급여 지급청구 위임장'),
        ...when(
          !!of.eligibility && of.eligibility !== 'general',
          needed('ridingPhoto', '탑승 사진(착용 사진)'),
        ),
        ...claim,
      ]
    // Without a purchase type there are no documents, so nothing is reported as missing either.
    default:
      return []
  }
}

/** Changes with every answer that affects the documents. */
export const caseKey = (of: IntakeCase): string =>
  [of.isNew, of.purchaseType, of.eligibility, of.assistiveProduct, of.diabetesProduct]
    .map((answer) => String(answer ?? null))
    .join('_')

export type DocumentStatuses = Record<string, 'ready' | 'missing'>

/**
 * Goes by the documents of the current case, so a status under a key that the case doesn't have is
 * ignored, and a key without a status is missing. A known oxygen client with `basic` has four;
 * with `prescription` and `id` ready, `benefitApp` and `claimForm` remain.
 */
export const missingRequired = (of: IntakeCase, documents: DocumentStatuses): DocumentDefinition[] =>
  getDocDefsFor(of).filter(({ key, required }) => required && documents[key] !== 'ready')
