/*
 * Reads a photographed prescription and turns the recognised fields into input for the form.
 * `readPrescription` checks the size, has the file recognised and passes the fields to
 * `readFields`, which looks up a parser for each label and merges the results. Each parser
 * separates what belongs to the claim (`info`) from what belongs to the calculation (`calc`).
 * Failures of the recognition end in a message and null, so the caller only has to test for null.
 */
import type { RecognisedField } from '@bridge/server'
import { $dialog, $getErrorMessage, dateTextFormatter, isReported, type HttpError } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { recognisePrescription } from '@/claims'
import { calcTypeOf, claimTypeOf, type DiabetesCalc } from '../../diabetes/support'
import type { DiabetesClaimInfo } from '../order-draft'

/**
 * 50 MB in bytes; a file of exactly this size is still accepted.
 */
const MAX_SIZE = 50 * 1024 * 1024
const dayOf = (text: string) => dateTextFormatter.stringify(dateTextFormatter.parse(text))

interface Reading {
  info: Partial<DiabetesClaimInfo>
  calc: Partial<DiabetesCalc>
}

/** Parsers by label of the prescription. They return null for an invalid text. */
const readers: Record<string, (text: string) => Reading | null> = {
  처방일자: (text) => (dayOf(text) ? { info: { prescriptionDate: dayOf(text) }, calc: {} } : null),
  // The prescription uses the claim's name, so "제2형당뇨" goes into `info` unchanged and into `calc`
  // as "제2형". An unknown name gives an empty type and is dropped.
  당뇨구분(text) {
    const type = calcTypeOf(text)
    return type ? { info: { diabetesType: claimTypeOf(type) }, calc: { diabetesType: type } } : null
  },
  인슐린투여: (text) =>
    text === '투여' || text === '미투여'
      ? { info: { insulinType: text }, calc: { insulinUsage: text } }
      : null,
  // Dots are removed and letters capitalised: "e11.9" becomes "E119".
  상병코드: (text) => ({ info: { diseaseCode: text.replaceAll('.', '').toUpperCase() }, calc: {} }),
  의사면허번호: (text) => ({ info: { doctorLicense: text }, calc: {} }),
  전문의자격번호: (text) => ({ info: { specialistLicense: text }, calc: {} }),
  구입일: (text) => (dayOf(text) ? { info: { purchaseDate: dayOf(text) }, calc: {} } : null),
  사용개시일: (text) => (dayOf(text) ? { info: { useStartDate: dayOf(text) }, calc: {} } : null),
  '총 처방기간': (text) => (digitsOf(text) ? { info: {}, calc: { totalPeriodDays: digitsOf(text) } } : null),
  혈당검사횟수: (text) => (digitsOf(text) ? { info: {}, calc: { bloodTestCount: digitsOf(text) } } : null),
  인슐린주사횟수: (text) => (digitsOf(text) ? { info: {}, calc: { insulinCount: digitsOf(text) } } : null),
}

/** Input for the panel, or null if no recognised field has any. */
export function readFields(fields: RecognisedField[]): Reading | null {
  const reading: Reading = { info: {}, calc: {} }
  for (const { name, inferText } of fields) {
    // Labels must match a key of `readers` exactly. An unknown label or an empty text is skipped,
    // and if a label occurs twice, the later valid text wins.
    const read = name && inferText ? readers[name]?.(inferText.trim()) : null
    if (!read) continue
    Object.assign(reading.info, read.info)
    Object.assign(reading.calc, read.calc)
  }
  return Object.keys({ ...reading.info, ...reading.calc }).length > 0 ? reading : null
}

/**
 * The dialog is not awaited, so the reading is returned while the message is still open.
 */
const showMessage = (kind: 'warning' | 'error' | 'success', title: string, text: string) =>
  void $dialog.alert(kind, title, text)

/** Recognises a photographed prescription and shows the result to the user. */
export async function readPrescription(file: File): Promise<Reading | null> {
  if (file.size > MAX_SIZE) {
    showMessage('warning', '파일 크기 초과', '50MB 이하의 파일만 업로드 가능합니다.')
    return null
  }
  const busy = $dialog.busy('OCR 분석 중...', '처방전을 분석하고 있습니다.')
  try {
    const fields = await recognisePrescription(file)
    // Closed before the result message opens. The `catch` closes it as well, since a failed
    // recognition never gets here.
    busy.close()
    const reading = readFields(fields)
    if (reading) showMessage('success', 'OCR 분석 완료', '분석이 완료되었습니다. 내용을 확인해주세요.')
    else showMessage('warning', '분석 결과 없음', '처방전에서 인식 가능한 항목을 찾지 못했습니다.')
    return reading
  } catch (error) {
    busy.close()
    // An error with status 200: the server found nothing to read in the file.
    const isUnreadable = (error as HttpError).response?.status === 200
    const text = $getErrorMessage(
      error,
      isUnreadable ? '처방전에서 정보를 추출하지 못했습니다.' : 'OCR 분석 중 오류가 발생했습니다.',
    )
    // An unreadable file gets its message even if the error counts as reported; other errors get
    // one only if they do not.
    if (isUnreadable) showMessage('warning', '분석 결과 없음', text)
    else if (!isReported(error)) showMessage('error', 'OCR 분석 실패', text)
    return null
  }
}
