/*
 * Answers three upload routes with sample readings. `withFile` turns away a call without an upload
 * before an answer function runs. Those functions build their row per call, so the dates in it
 * follow the day of the request and not the start of the server.
 */
import { dayText, refuse, type Call, type Route, type Row } from '../engine'

/**
 * The screen gets a list of name and text pairs, so a flag of 1 arrives as "1".
 */
const fields = (values: Row) =>
  Object.entries(values).map(([name, inferText]) => ({ name, inferText: String(inferText) }))

const issueDay = () => dayText(new Date(), -3)

function oxygenPrescription(): Row {
  // `found` counts from 1: with count 7 and found 1, the first key gets 1 and the other six get 0.
  const flags = (name: string, count: number, found: number) =>
    Object.fromEntries(
      Array.from({ length: count }, (_, index) => [`${name}${index + 1}`, index + 1 === found ? 1 : 0]),
    )
  return {
    data: fields({
      '처방전 발행일': issueDay(),
      '산소치료 처방기간': `${issueDay()} ~ ${dayText(new Date(), 361)}`,
      상병명: '만성 폐쇄성 폐질환',
      상병코드: 'J44.9',
      면허번호: '48213',
      '전문의 자격번호': '1207',
      ...flags('동맥혈 가스검사 결과', 7, 1),
      ...flags('산소포화도 검사결과', 5, 1),
    }),
    testResultReview: { status: 'ok', reasons: [] },
  }
}

const diabetesPrescription = (): Row => ({
  data: fields({
    처방일자: issueDay(),
    당뇨구분: '제2형당뇨',
    인슐린투여: '투여',
    상병코드: 'E11.9',
    상병명: '2형 당뇨병',
    의사면허번호: '48213',
    전문의자격번호: '1207',
    구입일: dayText(),
    사용개시일: dayText(),
    '총 처방기간': '90일',
    혈당검사횟수: '2회',
    인슐린주사횟수: '2회',
  }),
})

const imageData: Record<string, () => Row> = {
  prescription: () => ({
    prescriptionDate: issueDay(),
    doctorLicenseNo: '48213',
    doctorName: '윤새솔',
    careInstitutionNo: '31100105',
    careInstitutionName: '새솔재활의학과의원',
    patientStatus: '독립 보행이 어려워 보조기기가 필요함',
  }),
  barcode: () => ({ standardCode: '08800000000028' }),
  documentNumber: () => ({ documentNumber: `${dayText().slice(0, 4)}-00128` }),
}

function assistiveImage({ input }: Call): Row {
  // The kind decides the shape of the reply; a kind without an entry ends in a 400 before `read`
  // is called.
  const read = imageData[input.analyze_type] ?? refuse(400, '알 수 없는 분석 종류입니다.')
  return { data: read() }
}

const withFile = (answer: (call: Call) => Row) => (call: Call) =>
  call.uploads.length ? answer(call) : refuse(400, '파일을 선택해주세요.')

/** This server has no OCR: every image returns the same recent prescription, without patient data. */
export const ocrRoutes: Route[] = [
  { on: 'POST /processOcr', run: withFile(oxygenPrescription) },
  { on: 'POST /diabetesAnalyzePrescription', run: withFile(diabetesPrescription) },
  { on: 'POST /assistanceAnalyzeImage', run: withFile(assistiveImage) },
]
