/*
 * Connects the shared handling of an order's files with the OCR of diabetes prescriptions. `read`
 * has a file recognised and parsed, then returns a function that puts the values into the claim,
 * so recognising and applying are separate steps. A copy of the claim from before the OCR serves
 * as the base for merging.
 */
import { mergeEdits } from '@/core'
import { compressForOcr } from '@/core/http/form-data'
import { recognisePrescription } from '../recognise'
import {
  clearOldSpecialist,
  confirmPatient,
  isPdf,
  showOcrResult,
  SPECIALIST_CLEARED,
  usePrescriptions,
} from '../../form/usePrescriptions'
import { parseDiabetesPrescription } from '../parse-prescription'
import type { DiabetesClaimForm } from '../record'
import type { DiabetesForm } from './diabetes-form'

/** The order's files, with OCR of a prescription into the claim. */
export function usePrescription(form: DiabetesForm) {
  async function read(file: File) {
    const before = { ...form.claim }
    const pairs = await recognisePrescription(isPdf(file) ? file : await compressForOcr(file), {
      silent: true,
    })
    const found = parseDiabetesPrescription(pairs)
    const names = Object.keys(found) as (keyof DiabetesClaimForm)[]
    // Only field names are logged, because the values are personal data.
    console.info('[OCR]', pairs.length, '→', names.join(', '))
    return async () => {
      if (!names.length) {
        const text = '처방전에서 분석할 수 있는 데이터를 찾을 수 없습니다.'
        return showOcrResult('warning', '분석 결과 없음', text)
      }
      const { claim } = form
      // The form can switch to another claim while the question is open. The comparison then drops
      // the result, so one patient's values do not end up in another claim.
      if (!(await confirmPatient(claim.residentNumber, found.residentNumber)) || claim !== form.claim) return
      const isCleared = clearOldSpecialist(claim, found)
      // Input made during the OCR stays.
      const { merged } = mergeEdits(before, form.claim, { ...before, ...found })
      // Only values that won the merge are marked. A phone number typed differently during the OCR
      // stays and gets no mark.
      const taken = names.filter((name) => merged[name] === found[name])
      Object.assign(form.claim, merged)
      form.marks = Object.fromEntries(taken.map((name) => [name, 'ai']))
      await showOcrResult('success', '분석 완료', '처방전 데이터가 성공적으로 분석되었습니다.')
      if (isCleared) await showOcrResult('warning', '전문의 자격번호 확인 필요', SPECIALIST_CLEARED)
    }
  }

  return usePrescriptions(form, {
    labels: ['바코드', '처방전', '신분증', '복지카드'],
    tooLarge: 'PDF 파일 크기가 30MB를 초과합니다. 더 작은 파일을 첨부해주세요.',
    read,
  })
}
