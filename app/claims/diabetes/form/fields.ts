/*
 * Describes the text inputs of the diabetes claim form as data and builds the short texts for its
 * section headers. Each `name` is a key of the claim, so the same entry can serve to show, read
 * and write a value. `patientFields` puts its list together by the kind of claim, and
 * `sectionSummaries` counts filled fields through the same lists, so a change to a list also
 * affects the headers.
 */
import type { FieldKind } from '../../form/field-formats'
import type { DiabetesClaimForm } from '../record'

/**
 * Without the boolean, the fields that remain are strings, which lets `isSet` call `trim`
 * directly.
 */
type TextField = Exclude<keyof DiabetesClaimForm, 'continuousGlucose' | 'lot'>
export interface FormField {
  name: TextField
  label: string
  hint: string
  kind?: FieldKind
}

export const DELIVERY: FormField = {
  name: 'expectedDeliveryDate',
  label: '분만예정일',
  hint: '분만예정일을 선택하세요',
  kind: 'day',
}
export const DOCTOR: FormField[] = [
  { name: 'diseaseCode', label: '상병코드', hint: "' . ' 빼고 입력하세요" },
  { name: 'diseaseName', label: '상병명', hint: '상병명을 입력하세요' },
  { name: 'doctorLicense', label: '의사면허번호', hint: '의사면허번호를 입력하세요' },
  { name: 'specialistLicense', label: '전문의자격번호', hint: '전문의자격번호를 입력하세요' },
]

/**
 * The header of the sensor section counts the filled entries of this list, so an entry added here
 * is counted there as well.
 */
export const SENSOR: FormField[] = [
  { name: 'cgmMonitoringStartDate', label: '연속혈당측정 시작일', hint: '시작일을 선택하세요', kind: 'day' },
  { name: 'cgmMonitoringEndDate', label: '연속혈당측정 종료일', hint: '종료일을 선택하세요', kind: 'day' },
  { name: 'cgmWearingDays', label: '착용일수', hint: '착용일수를 입력하세요', kind: 'decimal' },
  { name: 'cgmWearingRatio', label: '착용비율', hint: '착용비율을 입력하세요', kind: 'decimal' },
  { name: 'cgmGlucoseAverage', label: '당 평균값', hint: '당 평균값을 입력하세요', kind: 'decimal' },
  { name: 'cgmCoefficientVariation', label: '변동계수', hint: '변동계수를 입력하세요', kind: 'decimal' },
  { name: 'cgmStandardDeviation', label: '표준편차', hint: '표준편차를 입력하세요', kind: 'decimal' },
  { name: 'cgmHba1cTestDate', label: '당화혈색소 검사시행일', hint: '검사시행일을 선택하세요', kind: 'day' },
  { name: 'cgmHba1cTestValue', label: '당화혈색소 검사수치', hint: '검사수치를 입력하세요', kind: 'decimal' },
]

/**
 * Positions matter: `sectionSummaries` takes entries 0 and 3 as the two approval numbers. A field
 * inserted before either of them would make the header count something else.
 */
export const DOCUMENTS: FormField[] = [
  { name: 'taxInvoiceApprovalNumber', label: '세금계산서 승인번호', hint: '승인번호', kind: 'approval' },
  { name: 'taxInvoiceDate', label: '세금계산서 작성일자', hint: '작성일자', kind: 'day' },
  { name: 'taxInvoiceAmount', label: '세금계산서 합계금액', hint: '합계금액', kind: 'amount' },
  { name: 'cashReceiptApprovalNumber', label: '현금영수증 승인번호', hint: '승인번호' },
  { name: 'cashReceiptDate', label: '현금영수증 작성일자', hint: '작성일자', kind: 'day' },
  { name: 'cashReceiptAmount', label: '현금영수증 합계금액', hint: '합계금액', kind: 'amount' },
]

const DAYS: FormField[] = [
  { name: 'prescriptionDate', label: '처방전 발행일', hint: '처방일을 선택하세요', kind: 'day' },
  { name: 'purchaseDate', label: '구입일', hint: '구입일을 선택하세요', kind: 'day' },
  { name: 'useStartDate', label: '사용개시일', hint: '사용개시일을 선택하세요', kind: 'day' },
]
const COUNTS: FormField[] = [
  { name: 'bloodSugarCount', label: '혈당검사횟수', hint: '혈당검사횟수를 입력하세요', kind: 'count' },
  {
    name: 'insulinInjectionCount',
    label: '인슐린주사횟수',
    hint: '인슐린주사횟수를 입력하세요',
    kind: 'count',
  },
]
/** Claims for sensors need no number of tests and injections. */
export const patientFields = (hasSensor: boolean): FormField[] => [
  { name: 'name', label: '성명', hint: '성명을 입력하세요' },
  { name: 'residentNumber', label: '주민등록번호', hint: '주민등록번호를 입력하세요', kind: 'resident' },
  { name: 'phone', label: '전화번호', hint: '전화번호를 입력하세요', kind: 'phone' },
  ...DAYS,
  { name: 'paymentDays', label: '총 처방기간', hint: '총 처방기간을 입력하세요', kind: 'count' },
  ...(hasSensor ? [] : COUNTS),
]

/**
 * The same six fields apply to both kinds of claim. Purchase date, start of use and prescription
 * period are not among them, though `patientFields` lists them.
 */
export const REQUIRED: readonly TextField[] = [
  ...(['name', 'residentNumber', 'phone', 'prescriptionDate'] as const),
  ...(['diabetesType', 'insulinType'] as const),
]

/** Texts in the headers of the sections. */
export function sectionSummaries(claim: DiabetesClaimForm, lotCount: number) {
  // Spaces alone count as empty, while "0" counts as filled.
  const isSet = ({ name }: { name: TextField }) => !!claim[name].trim()
  const values = SENSOR.filter(isSet).length
  // Each is 0 or 1, and a date or an amount without its approval number does not count. With only
  // an invoice number entered, the header reads "세금계산서 1건 · 현금영수증 0건". With neither, it reads
  // "미입력".
  const [invoices, receipts] = [DOCUMENTS[0], DOCUMENTS[3]].map((field) => Number(isSet(field)))
  return {
    patient: [
      claim.continuousGlucose ? '연속혈당전극' : '소모성재료',
      claim.paymentDays.trim() ? `총 처방기간 ${claim.paymentDays}일` : '처방기간 미입력',
    ].join(' · '),
    prescription: [
      claim.diabetesType || '당뇨구분 미선택',
      claim.insulinType ? `인슐린 ${claim.insulinType}` : '인슐린투여 미선택',
    ].join(' · '),
    cgm: values ? `${values}개 항목 입력` : '미입력',
    lot: `품목 ${lotCount}건`,
    issuance: invoices + receipts ? `세금계산서 ${invoices}건 · 현금영수증 ${receipts}건` : '미입력',
  }
}
