import {
  amount,
  choice,
  code,
  day,
  extra,
  name,
  own,
  payer,
  person,
  phone,
  pieces,
  text,
  total,
} from './fields'
import { sheetOf } from './read-rows'

/** The workbooks of all imports. Columns are in the order of the templates. */

const NAMES = ['환자명', '수진자명', '수급자명', '성명', '성함', '이름']
const RESIDENT_NUMBERS = ['주민등록번호', '주민번호']
/** Telephones under other names fill empty fields, in this order. They replace none. */
const OTHER_PHONES = {
  mobile: extra(phone('휴대폰', '휴대폰번호', '휴대전화', '핸드폰')),
  landline: extra(phone('전화번호', '전화', '연락처')),
}

const CATEGORIES = { 일반: '일반', 산소: '산소', 보장구: '보장구', 당뇨: '당뇨' }
const ELIGIBILITIES = {
  일반: '일반',
  기초: '기초',
  기초수급자: '기초',
  기초생활수급자: '기초',
  차상위: '차상위',
  차상위계층: '차상위',
  감경: '감경',
  의료급여: '의료급여',
}

/** Customers of these categories are identified by their resident number, others by their care number. */
export const isByResident = (category = ''): boolean => ['산소', '당뇨', '보장구'].includes(category)

export const CLIENT_SHEET = sheetOf(
  {
    name: own(name('고객명', ...NAMES)),
    number: own(person('인정번호(주민번호)', '인정번호', ...RESIDENT_NUMBERS)),
    address: text('주소1', '주소', '거주지'),
    address_detail: text('상세주소1', '상세주소'),
    address2: text('주소2'),
    address_detail2: text('상세주소2'),
    guard_name: text('보호자명', '보호자'),
    guard_target: text('보호자관계'),
    manager: text('담당자'),
    phone1: phone('연락처1', '연락처'),
    phone2: phone('연락처2'),
    customer_type: choice(CATEGORIES, '카테고리'),
    sub_type: choice(ELIGIBILITIES, '자격유형', '자격'),
    remark: text('비고', '메모'),
    resident: extra(own(person(...RESIDENT_NUMBERS))),
    ...OTHER_PHONES,
    group: extra({ ...text('구분'), read: (written) => (isByResident(written) ? written : '') }),
  },
  { name: '고객명이 없습니다.' },
  {
    name: '홍길동',
    address: '서울특별시 중구 보기로 1',
    address_detail: '101호',
    guard_name: '홍보호',
    guard_target: '자녀',
    phone1: '01000000000',
  },
)

const TRADES = {
  구입: '구입',
  판매: '구입',
  대여: '대여',
  렌탈: '대여',
  '구입/대여': '구입 또는 대여',
  구입또는대여: '구입 또는 대여',
}
const UNITS = { 낱개: '낱개', EA: '낱개', 개: '낱개', 박스: '박스', BOX: '박스' }
const TAXES = { 과세: '과세', 영세: '영세', 영세율: '영세', 비과세: '비과세', 면세: '비과세' }

export const STOCK_SHEET = sheetOf(
  {
    name0: text('카테고리1', '대분류', '카테고리'),
    name1: text('카테고리2', '중분류'),
    name3: text('품목명', '제품명', '상품명', '품명'),
    name4: text('모델명', '모델'),
    code: code('품목 코드', '제품코드', '상품코드'),
    bcode: code('바코드'),
    size: text('사이즈', '규격'),
    color: text('색상'),
    target: choice(TRADES, '구분(구입/대여)', '구분'),
    price: amount('판매가격', '판매가', '판매단가'),
    price2: amount('대여가격', '대여가'),
    price3: amount('공급가격', '공급가'),
    quantity: own(amount('수량', '재고수량', '재고')),
    type: choice(UNITS, '품목단위(낱개/박스)', '품목단위', '단위'),
    note: text('비고', '메모'),
    company: text('제조사'),
    tax: choice(TAXES, '세금(과세/영세)', '세금'),
    location: text('재고위치', '위치'),
    safety: amount('안전재고'),
    pieces_per_box: extra(amount('박스당 개수')),
  },
  { name3: '품목명이 없습니다.' },
  {
    name0: '보조기기',
    name1: '이동',
    name3: '보기 휠체어',
    name4: 'M-1',
    color: '검정',
    target: '구입',
    price: '350000',
    price3: '210000',
    quantity: '5',
    type: '낱개',
    company: '보기산업',
    tax: '과세',
    location: '가-1',
    safety: '2',
  },
)

const ORDER_KINDS = {
  구입: '구입',
  판매: '구입',
  대여: '대여',
  렌탈: '대여',
  산소: '산소',
  산소발생기: '산소',
  산소대여: '산소',
  당뇨: '당뇨',
  보장구: '보장구',
}
const DELIVERY_METHODS = {
  내방: '내방',
  직접전달: '내방',
  택배: '택배',
  물류: '물류',
  '물류(기관배송)': '물류',
  소독업체: '소독업체',
  공급업체: '공급업체',
}
const DELIVERY_STATES = {
  배송완료: '배송완료',
  배송대기: '배송대기',
  배송중: '배송중',
  회수중: '회수중',
  회수완료: '회수완료',
  취소: '취소',
}

export const ORDER_SHEET = sheetOf(
  {
    orderdate: day('주문일자', '주문일'),
    name: name('고객명', ...NAMES),
    number: person('인정번호', '인정번호(주민번호)', ...RESIDENT_NUMBERS),
    resident: text('생년월일'),
    addressnum: text('우편번호'),
    address: text('주소', '주소1', '거주지'),
    addressdetail: text('상세주소', '상세주소1'),
    addressnum2: text('우편번호2'),
    address2: text('주소2'),
    address2detail: text('상세주소2'),
    guardname: text('보호자명', '보호자'),
    guardtarget: text('보호자관계'),
    phone1: phone('연락처1', '연락처'),
    phone2: phone('연락처2'),
    centername: text('거래처'),
    manager: text('담당자'),
    delivery_method: choice(DELIVERY_METHODS, '배송방법'),
    delivery_status: choice(DELIVERY_STATES, '배송상태'),
    order_type: choice(ORDER_KINDS, '구분'),
    rental_start: day('대여시작일'),
    rental_end: day('대여종료일'),
    comment: text('메모', '비고'),
    product_name: text('제품명', '상품명'),
    product_category: text('품목명'),
    product_bcode: code('바코드'),
    product_quantity: own(pieces('수량')),
    oxygen_first_start: day('산소 최초시작일'),
    oxygen_start: day('처방시작일'),
    oxygen_end: day('처방종료일'),
    other_number: extra(person(...RESIDENT_NUMBERS)),
    ...OTHER_PHONES,
  },
  {
    name: '고객명이 없습니다.',
    orderdate: "'주문일자' 값이 비어 있습니다. 엑셀에서 해당 칸을 채운 뒤 다시 올려주세요.",
  },
  {
    orderdate: '2026-01-05',
    name: '홍길동',
    addressnum: '04500',
    address: '서울특별시 중구 보기로 1',
    addressdetail: '101호',
    guardname: '홍보호',
    guardtarget: '자녀',
    phone1: '01000000000',
    delivery_method: '택배',
    delivery_status: '배송완료',
    order_type: '구입',
    product_name: '보기 품목',
    product_quantity: '1',
  },
)

const EVENTS = ['대여', '회수', '교체', '청구', '점검', '중지', '재개', '해제']
const same = (words: readonly string[]) => Object.fromEntries(words.map((word) => [word, word]))

export const HISTORY_SHEET = sheetOf(
  {
    oxyNumber: code('제품관리번호', '관리번호', '기기번호'),
    oxyName: text('제품명'),
    category: text('분류'),
    historyType: choice({ ...same(EVENTS), 렌탈: '대여', 등록: '등록' }, '구분'),
    historyCategory: choice(same(['입원', '사망', '기타']), '유형'),
    customerName: text('고객명', ...NAMES),
    registDate: day('등록일', '이력 등록일'),
    scheduleStart: day('일정시작일'),
    scheduleEnd: day('일정종료일'),
    notes: text('비고', '메모'),
  },
  { historyType: '구분이 없습니다.', registDate: '등록일이 없습니다.' },
  {
    oxyNumber: 'OXY-0001',
    oxyName: '보기 산소발생기',
    category: '가정용',
    historyType: '대여',
    customerName: '홍길동',
    registDate: '2026-01-05',
  },
)

/** A list of concentrators. */
export const DEVICE_SHEET = sheetOf(
  {
    number: code('제품관리번호', '관리번호', '기기번호'),
    name: text('제품명'),
    kind: choice({ 가정용: '가정용', 휴대용: '휴대용' }, '구분'),
  },
  {
    number: '관리번호와 제품명은 필수 입력항목입니다.',
    name: '관리번호와 제품명은 필수 입력항목입니다.',
  },
  {},
)

export const INVOICE_SHEET = sheetOf(
  {
    recipientName: text('성함', '성명', '고객명', '환자명', '수진자명', '이름'),
    registrationNumber: person('주민등록번호', '주민번호'),
    customerType: text('카테고리'),
    subType: text('자격유형', '상태'),
    category: text('구분'),
    taxInvoiceNumber: text('승인번호'),
    taxInvoiceDate: day('작성일자', '작성일'),
    supplyAmount: own(total('합계금액', '공급가액')),
    remark: text('비고'),
  },
  {},
  {
    recipientName: '홍길동',
    registrationNumber: '900101-1000000',
    customerType: '산소',
    subType: '일반',
    category: '가정용',
    taxInvoiceNumber: '202601050000000000000000',
    taxInvoiceDate: '2026-01-05',
    supplyAmount: '108000',
  },
)

export const RECEIPT_SHEET = sheetOf(
  {
    transactionDate: day('거래일시', '거래일자'),
    approvalNumber: text('승인번호'),
    issuanceMethod: payer('발급수단(주민등록번호)', '발급수단'),
    totalAmount: own(total('총거래금액')),
    approval: extra(text('거래구분')),
  },
  {},
  {
    transactionDate: '2026-01-05',
    approvalNumber: '000000000',
    issuanceMethod: '900101',
    totalAmount: '12000',
  },
)

export const INSTITUTION_SHEET = sheetOf(
  {
    company_name: own(name('거래처명', '상호', '기관명')),
    company_id: text('기관기호', '요양기관기호'),
    company_number: text('사업자번호', '사업자등록번호'),
    company_ceo_name: text('대표자명', '대표자'),
    tel: phone('전화번호', '전화', '연락처'),
    fax: phone('팩스', '팩스번호'),
    email: text('이메일'),
    industry: text('업태'),
    company_type: text('거래처 유형', '유형'),
    address: text('주소'),
  },
  { company_name: '거래처명을 입력해주세요.' },
  {
    company_name: '보기요양원',
    company_number: '0000000000',
    company_ceo_name: '홍길동',
    tel: '0200000000',
    industry: '요양',
    company_type: '01',
    address: '서울특별시 중구 보기로 1',
  },
)

/** The account numbers that the bank has assigned to the company. */
export const ACCOUNT_SHEET = sheetOf({ account: text('가상계좌') }, { account: '계좌번호가 없습니다.' }, {})
