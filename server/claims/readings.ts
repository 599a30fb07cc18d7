/*
 * Answers three upload routes with constants that are built once, when the module loads.
 */
import { refuse, type Call, type Route, type Row } from '../engine'

/** No reading service stands behind this server: every prescription reads the same. */
const prescription = [
  ['성명', '홍길동'],
  ['주민등록번호', '900101-1000000'],
  ['상병코드', 'J44.9'],
  ['상병명', '만성 폐쇄성 폐질환'],
  ['의사면허번호', '00000'],
  ['전문의자격번호', '0000'],
].map(([name, inferText]) => ({ name, inferText }))

/**
 * `answer` is a value and not a function, so requests share one object; changing it in one call
 * would show in later replies.
 */
const read = (answer: Row) => (call: Call) =>
  call.uploads.length ? answer : refuse(400, '파일을 선택해주세요.')

export const readingRoutes: Route[] = [
  {
    on: 'POST /processOcr',
    run: read({ data: prescription, testResultReview: { status: 'ok', reasons: [] } }),
  },
  { on: 'POST /diabetesAnalyzePrescription', run: read({ data: prescription }) },
  {
    on: 'POST /assistanceAnalyzeImage',
    run: read({
      data: { prescriptionDate: '', doctorLicenseNo: '00000', standardCode: '', documentNumber: '' },
    }),
  },
]
