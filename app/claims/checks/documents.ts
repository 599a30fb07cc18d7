/*
 * Tells which documents a submission still lacks and guesses a document's type from its file name.
 * Both parts use the same type names, so a guessed type can satisfy a requirement.
 */
import { cleanText } from '@bridge/imports/clean-text'

export const CLAIM_DOCUMENT_TYPES = [
  ...['처방전', '급여대상자 등록신청서', '위임장', '신분증', '세금계산서', '현금영수증'],
  ...['계약서', '검사결과지', '기타'],
]

/** Of an inner list, one type is enough. */
export const REQUIRED_CLAIM_DOCUMENTS = {
  patientRegistration: ['처방전', '급여대상자 등록신청서', '신분증'],
  delegation: ['위임장', '신분증'],
  basicClaim: ['처방전', '계약서', ['세금계산서', '현금영수증']],
  basicSale: ['처방전', ['세금계산서', '현금영수증']],
} satisfies Record<string, (string | string[])[]>
export type RequiredDocuments = keyof typeof REQUIRED_CLAIM_DOCUMENTS

export interface TypedDocument {
  documentType?: string | null
  selected?: boolean
}

/** Missing required documents, each with the reason. `checked`: only ticked documents count. */
export function missingDocuments(
  needed: RequiredDocuments,
  documents: readonly TypedDocument[],
  checked: boolean,
): string[] {
  return REQUIRED_CLAIM_DOCUMENTS[needed].flatMap((entry) => {
    // A single type is treated as a choice of one.
    const types: readonly string[] = Array.isArray(entry) ? entry : [entry]
    const found = documents.filter(({ documentType }) => types.includes(documentType ?? ''))
    // One fitting document is enough, so an unticked duplicate beside a ticked one does no harm.
    if (found.some(({ selected }) => selected || !checked)) return []
    return [`${types.join(' 또는 ')}${found.length ? '(체크 안 함)' : '(없음)'}`]
  })
}

/** The first keyword that a file name contains decides its type. */
const DOCUMENT_TYPE_KEYWORDS = [
  ['처방', '처방전'],
  ['등록신청', '급여대상자 등록신청서'],
  ['위임', '위임장'],
  ['신분증', '신분증'],
  ['주민등록증', '신분증'],
  ['운전면허', '신분증'],
  ['세금계산서', '세금계산서'],
  ['현금영수증', '현금영수증'],
  ['영수증', '현금영수증'],
  ['계약', '계약서'],
  ['검사결과', '검사결과지'],
] as const

export function guessDocumentType(fileName: unknown): string | null {
  const name = cleanText(String(fileName ?? ''))
  // Longer words must stay above those they contain: '현금영수증' includes '영수증', and a name with both
  // '세금계산서' and '영수증' is a tax invoice.
  return DOCUMENT_TYPE_KEYWORDS.find(([word]) => name.includes(word))?.[1] ?? null
}
