/*
 * Turns the client data of a claim into the strings, dates and upload steps that the claim screen
 * takes. The functions only compute and touch neither the page nor the disk. The category code
 * from the device name selects the upload buttons, and `matchFiles` then picks the paths for the
 * keywords of a step.
 */
import type { CrawlClientInfo } from '@bridge'
import { firstGiven, toYmd } from '../common/task-fields'

/** The client data of a claim. Some fields may have older names. */
export type AssistiveInfo = CrawlClientInfo & Record<string, unknown>

/** "40 보청기" → "40". The code selects the variant of the portal's screen. */
export const getCategoryCode = (text: unknown) => /^\d+/.exec(String(text ?? ''))?.[0] ?? '60'

/** Splits a phone number into three parts. Existing parts take precedence. */
export function splitPhone(info: AssistiveInfo) {
  const parts = [info.phone_number1, info.phone_number2, info.phone_number3].map((part) => String(part ?? ''))
  const digits = String(info.phone ?? '').replace(/\D/g, '')
  // The length is tested before the prefix. '02-123-4567' has nine digits and starts with 02, so
  // it becomes 02, 123 and 4567; '031-123-4567' has ten and is split 3-3-4.
  const shape =
    digits.length === 11
      ? /^(\d{3})(\d{4})(\d{4})$/
      : digits.startsWith('02')
        ? /^(02)(\d{3,4})(\d{4})$/
        : /^(\d{3})(\d{3})(\d{4})$/
  // Given parts are never mixed with `phone`: if one is set, the others stay as they are, even
  // empty. A number that fits no pattern gives three empty parts.
  const [p1, p2, p3] = parts.some(Boolean) ? parts : (shape.exec(digits)?.slice(1) ?? ['', '', ''])
  return { p1, p2, p3 }
}

interface UploadStep {
  button: string
  keywords: string[]
  label: string
}

/** The portal's upload buttons in order, with the keywords of file names for each. */
export function buildUploadSteps(code: string): UploadStep[] {
  // A row marked 'hearing' is kept only for code 40; the other rows apply to every code.
  const steps: [string, string[], string, 'hearing'?][] = [
    ['1101', ['청구서', '위임장', '신분증', '복지카드', '복지'], '1차(청구서/위임장/신분증/복지카드)'],
    ['1102', ['처방전', '검사결과', '검사', '결과'], '보청기(처방전/검사결과)', 'hearing'],
    ['1103', ['세금계산서', '현금영수증'], '2차(세금계산서/현금영수증)'],
    ['1104', ['거래명세서'], '3차(거래명세서)'],
    ['1105', ['검수확인서', '검수', '확인서'], '보청기(검수확인서)', 'hearing'],
    ['1106', ['바코드'], '4차(바코드)'],
    ['1107', ['표준구매계약서', '표준', '구매', '계약서'], '보청기(표준구매계약서)', 'hearing'],
  ]
  return steps
    .filter(([, , , only]) => !only || code === '40')
    .map(([number, keywords, label]) => ({ button: `btn_file${number}`, keywords, label }))
}

/** Accepts both kinds of slashes. */
export const fileNameOf = (path: string) => path.split(/[\\/]/).at(-1) ?? path

/**
 * One keyword in the name is enough, so the same path can match several steps. NFC joins
 * decomposed Hangul, which would otherwise not contain the composed keywords.
 */
export const matchFiles = (paths: string[], keywords: string[]) =>
  paths.filter((path) => keywords.some((word) => fileNameOf(path).normalize('NFC').includes(word)))

export const prescriptionDate = (info: AssistiveInfo) =>
  firstGiven(info.prescriptionDate, info.prescription_date, info.prescriptionIssueDate)
export const purchaseDate = (info: AssistiveInfo) => firstGiven(info.purchaseDate, info.purchase_date)
export const doctorLicense = (info: AssistiveInfo) =>
  firstGiven(info.doctorLicenseNo, info.doctor_license_no, info.licenseNo)
export const doctorName = (info: AssistiveInfo) => firstGiven(info.doctorName, info.doctor_name)

/**
 * '1,250,000' becomes '1250000'.
 */
export const withoutCommas = (value: unknown) => firstGiven(value).replaceAll(',', '')

export interface AssistiveTaxItem {
  label: string
  option: 1 | 2
  date: string
  docNo: string
  amount: string
}
/**
 * A document without a number is dropped, even if its date and amount are given. `option` becomes
 * the end of the selector with which the form picks the document type.
 */
export function buildTaxItems(info: CrawlClientInfo): AssistiveTaxItem[] {
  const item = (label: string, option: 1 | 2, docNo: unknown, date: unknown, amount: unknown) => ({
    label,
    option,
    date: toYmd(date),
    docNo: firstGiven(docNo),
    amount: withoutCommas(amount),
  })
  return [
    item('세금계산서', 1, info.taxInvoice, info.taxInvoiceDate, info.taxInvoiceAmount),
    item('현금영수증', 2, info.cashReceipt, info.cashReceiptDate, info.cashReceiptAmount),
  ].filter(({ docNo }) => docNo)
}
