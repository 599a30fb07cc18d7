import { FAX_TITLE_MAX } from './relay'

const DEFAULT_FAX_LABEL = '서류 송부'
const NAMELESS = ['파일', '알 수 없음']

/** The document type in a file name: "환자갑_처방전(1).pdf" → "처방전" */
export function cleanFaxFileLabel(fileName: string, patientName: string): string {
  const label = fileName
    .replace(/\.[\p{L}\p{N}]{1,5}$/u, '')
    .replaceAll('_', ' ')
    .replace(/\(\d+\)\s*$/, '')
    .trim()
  const patient = patientName.trim()
  const rest = patient && label.startsWith(patient) ? label.slice(patient.length) : ''
  const own = /^(님| )/.test(rest) ? rest.trimStart().replace(/^님\s*/, '') : label
  return NAMELESS.includes(own) ? '' : own
}

/** "[회사] 환자 처방전 외 1건". Leaves out the company if the title would be too long. */
export function buildFaxTitle(company: string, patientName: string, fileNames: readonly string[]): string {
  const labels = [...new Set(fileNames.map((name) => cleanFaxFileLabel(name, patientName)))].filter(Boolean)
  const [first = DEFAULT_FAX_LABEL] = labels
  const papers = labels.length > 1 ? `${first} 외 ${labels.length - 1}건` : first
  const body = [patientName.trim(), papers].filter(Boolean).join(' ')
  const full = company.trim() ? `[${company.trim()}] ${body}` : body
  return (full.length <= FAX_TITLE_MAX ? full : body).slice(0, FAX_TITLE_MAX)
}
