/*
 * Builds the papers of an order, a company or an announcement from one row of facts. Each function
 * starts a new form and chains its blocks in page order; papers of several pages are arrays with
 * one form per page. A missing fact that fills a cell alone is left blank, but inside a template
 * string it prints as 'undefined'. The exported names are also the keys by which index.ts finds a
 * paper, so renaming one affects the callers there.
 */
import { digitsOf, type Row } from '../../engine'
import { Form, residentNumber } from './form'

/**
 * The rows about the patient that several papers share. The address row has two cells, which gives
 * it the wide column where text may wrap. `trim` removes the joining space if either part of the
 * address is missing.
 */
const person = ({
  name,
  number,
  phone1,
  address,
  addressdetail,
}: Row): [string, unknown, string?, unknown?][] => [
  ['성명', name, '주민등록번호', residentNumber(number)],
  ['연락처', phone1, '건강보험 자격', ''],
  ['주소', `${address ?? ''} ${addressdetail ?? ''}`.trim()],
]

/**
 * Goes by truthiness: '', 0 and null give '-', but the string '0' counts as set.
 */
const tick = (isSet: unknown) => (isSet ? '해당' : '-')

/**
 * The doctor is passed to `sign` a second time for the seal. Without it the seal would take the
 * last four characters of the whole line, which for '새솔호흡기내과의원 의사 윤해솔' is ' 윤해솔' with its space.
 */
export const oxygenPrescription = (facts: Row) =>
  new Form('산소치료 처방전', '요양비 지급청구용')
    .table(person(facts))
    .table([
      ['상병명', facts.disease_name, '상병코드', facts.disease_code],
      ['처방 구분', facts.issuance_type, '처방 기기', facts.oxygen_type],
      ['처방 기간', `${facts.start_date} ~ ${facts.end_date}`],
      ['처방 내용', '안정 시 2.0 LPM, 하루 15시간 이상 산소 투여'],
    ])
    .heading('검사 결과')
    .table([
      ['산소분압', '55mmHg 이하', '판정', tick(facts.gas_item1)],
      ['산소포화도', '88% 이하', '판정', tick(facts.gas_item2 || facts.oxygen_item1)],
    ])
    .table([
      ['요양기관', facts.clinic, '요양기관번호', '31200000'],
      ['의사 면허번호', facts.doctor_number, '전문의 번호', facts.specialist_number],
    ])
    .say('위와 같이 산소치료를 처방합니다.')
    .sign(facts.oxygen_date, `${facts.clinic} 의사 ${facts.doctor}`, facts.doctor)

/**
 * The period here is a number of days, so 90 prints as '90일', where the oxygen papers print a
 * start and an end date.
 */
export const diabetesPrescription = (facts: Row) =>
  new Form('당뇨병 환자 소모성 재료 처방전', '요양비 지급청구용')
    .table(person(facts))
    .table([
      ['상병명', facts.disease_name, '상병코드', facts.disease_code],
      ['당뇨 구분', facts.diabetes_type, '인슐린', facts.insulin_type],
      ['혈당 측정', `하루 ${facts.blood_count}회`, '인슐린 주사', `하루 ${facts.insulin_count}회`],
      ['처방 기간', `${facts.payment_days}일`, '연속혈당측정', tick(facts.continuous_glucose)],
    ])
    .table([
      ['요양기관', facts.clinic, '요양기관번호', '31200000'],
      ['의사 면허번호', facts.doctor_number, '전문의 번호', facts.specialist_number],
    ])
    .say('위와 같이 당뇨병 소모성 재료를 처방합니다.')
    .sign(facts.diabetes_date, `${facts.clinic} 의사 ${facts.doctor}`, facts.doctor)

/**
 * `||` falls back to the clinic for an empty institution name too, which `??` would leave blank.
 */
export const devicePrescription = (facts: Row) =>
  new Form('보조기기 처방전', '보조기기 급여 지급청구용')
    .table(person(facts))
    .table([
      ['장애 유형', facts.disability_name, '처방 품목', facts.assistance_device_category],
      ['환자 상태', facts.patient_status],
      ['요양기관', facts.care_institution_name || facts.clinic, '의사 면허번호', facts.doctor_license_no],
    ])
    .say('위 환자에게 해당 보조기기가 필요함을 확인합니다.')
    .sign(facts.prescription_date, `${facts.clinic} 의사 ${facts.doctor}`, facts.doctor)

/**
 * The oxygen pressure follows `gas_item1` so that it agrees with the prescription: 52 lies under
 * the limit of 55mmHg ticked there, 57 above it. The other readings are fixed. The birth date is
 * the first six digits of the resident number, so '520314-2000001' gives '520314'.
 */
export const testResults = (facts: Row) =>
  new Form('동맥혈 가스검사 결과지')
    .table([
      ['성명', facts.name, '생년월일', digitsOf(facts.number).slice(0, 6)],
      ['검사일', facts.oxygen_date, '검사 기관', facts.clinic],
    ])
    .table([
      ['pH', '7.38', '참고치', '7.35 ~ 7.45'],
      ['PaO2', `${facts.gas_item1 ? 52 : 57}mmHg`, '참고치', '80 ~ 100'],
      ['PaCO2', '46mmHg', '참고치', '35 ~ 45'],
      ['SaO2', '86%', '참고치', '95 ~ 100'],
      ['HCO3', '27.1', '참고치', '22 ~ 26'],
    ])
    .say('안정 상태에서 실내 공기로 호흡하며 채혈함.')
    .sign(facts.oxygen_date, `검사자 ${facts.doctor}`, facts.doctor)

/**
 * Carries the order date, although index.ts attaches it two days after that date.
 */
export const registration = (facts: Row) =>
  new Form('산소치료 급여대상자 등록신청서', '국민건강보험공단 제출용')
    .table(person(facts))
    .table([
      ['상병코드', facts.disease_code, '신청 구분', facts.issuance_type],
      ['처방 기간', `${facts.start_date} ~ ${facts.end_date}`],
    ])
    .say('본인은 산소치료 급여대상자로 등록을 신청하며, 개인정보의 수집과 이용에 동의합니다.')
    .sign(facts.orderdate, `신청인 ${facts.name}`, facts.name)

/**
 * Reads `facts.firm` as an object, so facts without a firm make this throw instead of leaving
 * blanks.
 */
export const mandate = (facts: Row) =>
  new Form('요양비 청구 위임장')
    .heading('위임하는 사람')
    .table(person(facts))
    .heading('위임받는 사람')
    .table([
      ['업소명', facts.firm.name, '대표자', facts.firm.ceo_name],
      ['사업자번호', facts.firm.bnum, '연락처', facts.firm.phone],
    ])
    .say('위 사람에게 요양비의 청구와 수령에 관한 모든 권한을 위임합니다.')
    .sign(facts.orderdate, `위임인 ${facts.name}`, facts.name)

/**
 * The order matters: `contract` puts the first four clauses on page one and the rest on page two,
 * so a clause inserted early pushes another over the page break.
 */
const clauses = [
  '제1조 (목적) 이 계약은 산소발생기의 대여와 관리에 필요한 사항을 정한다.',
  '제2조 (대여 기간) 대여 기간은 처방 기간으로 하며, 처방이 갱신되면 같은 조건으로 연장한다.',
  '제3조 (방문 점검) 업체는 정해진 주기마다 방문하여 산소 농도와 필터를 점검하고 그 결과를 기록한다.',
  '제4조 (고장) 고장이 나면 업체는 24시간 안에 수리하거나 같은 종류의 기기로 교체한다.',
  '제5조 (요금) 환자는 급여 기준에 따른 본인부담금을 매월 납부한다.',
  '제6조 (안전) 산소발생기 2미터 이내에서는 불을 사용하지 않는다.',
  '제7조 (반납) 치료가 끝나면 환자는 기기를 반납하고 업체는 회수 상태를 확인한다.',
]

/**
 * `say` returns the form it was called on, so the result is the form passed in, ready for more
 * calls. An empty list leaves it unchanged.
 */
const sayAll = (form: Form, sentences: string[]) =>
  sentences.reduce((form, sentence) => form.say(sentence), form)

/**
 * Two pages, in the order of the array. Both signatures stand on the second page; each takes 14 +
 * 80 = 94 of height, which puts the company's below the patient's.
 */
export const contract = (facts: Row) => [
  sayAll(
    new Form('산소발생기 대여 표준계약서', '1 / 2').table(person(facts)).table([
      ['대여 기기', facts.product_names],
      ['관리번호', facts.bcode],
      ['계약 기간', `${facts.oxygen_start} ~ ${facts.oxygen_end}`],
    ]),
    clauses.slice(0, 4),
  ),
  sayAll(new Form('산소발생기 대여 표준계약서', '2 / 2'), clauses.slice(4))
    .sign(facts.orderdate, `환자 ${facts.name}`, facts.name)
    .sign(facts.orderdate, `${facts.firm.name} 대표 ${facts.firm.ceo_name}`, facts.firm.ceo_name),
]

/** A long document, for screens that show pages. */
export const hospitalRecord = (facts: Row) =>
  Array.from({ length: 10 }, (_, index) =>
    new Form('진료기록 사본', `${index + 1} / 10`)
      .table([
        ['성명', facts.name, '등록번호', `00${facts.num}`],
        ['진료과', '호흡기내과', '담당의', facts.doctor],
      ])
      .heading(`${index + 1}회차 진료`)
      .table([
        ['혈압', `${118 + index * 2} / ${72 + index}`, '맥박', `${78 + index}`],
        ['호흡수', `${18 + (index % 4)}`, '산소포화도', `${85 + (index % 5)}%`],
      ])
      .say('숨이 차서 계단을 오르기 어렵다고 하며 밤에 자주 깬다. 청진상 양측 폐 하부에서 수포음이 들린다.')
      .say('산소치료를 유지하고 흡입제 사용법을 다시 교육함. 다음 진료는 4주 뒤로 예약함.')
      .sign(facts.orderdate, `${facts.clinic} 의사 ${facts.doctor}`, facts.doctor),
  )

/**
 * The title comes from the facts, so one layout serves several certificates. The day is fixed and
 * prints as '2019년 3월 4일'.
 */
export const licence = (facts: Row) =>
  new Form(facts.title)
    .table([
      ['상호', facts.firm.name, '대표자', facts.firm.ceo_name],
      ['등록번호', facts.firm.bnum, '업태', facts.firm.industry],
      ['소재지', facts.firm.address],
      ['업종', '의료기기 판매업, 의료기기 임대업'],
    ])
    .say('위와 같이 등록하였음을 증명합니다.')
    .sign('2019-03-04', '관할 관청장', '관청')

/** The attachment of an announcement. */
export const guide = ({ title, content }: Row) => sayAll(new Form(title), String(content).split('\n'))
