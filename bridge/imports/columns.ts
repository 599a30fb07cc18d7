/** The workbooks that a firm brings: their headers, in the order of the templates, and the fields that these fill. */

export const ORDER_COLUMNS: Record<string, string> = {
  주문일자: 'orderdate',
  고객명: 'name',
  인정번호: 'number',
  생년월일: 'resident',
  우편번호: 'addressnum',
  주소: 'address',
  상세주소: 'addressdetail',
  우편번호2: 'addressnum2',
  주소2: 'address2',
  상세주소2: 'address2detail',
  보호자명: 'guardname',
  보호자관계: 'guardtarget',
  연락처1: 'phone1',
  연락처2: 'phone2',
  거래처: 'centername',
  담당자: 'manager',
  배송방법: 'delivery_method',
  배송상태: 'delivery_status',
  구분: 'order_type',
  대여시작일: 'rental_start',
  대여종료일: 'rental_end',
  메모: 'comment',
  제품명: 'product_name',
  품목명: 'product_category',
  바코드: 'product_bcode',
  수량: 'product_quantity',
  '산소 최초시작일': 'oxygen_first_start',
  처방시작일: 'oxygen_start',
  처방종료일: 'oxygen_end',
}

export const STOCK_COLUMNS: Record<string, string> = {
  카테고리1: 'name0',
  카테고리2: 'name1',
  품목명: 'name3',
  모델명: 'name4',
  '품목 코드': 'code',
  바코드: 'bcode',
  사이즈: 'size',
  색상: 'color',
  '구분(구입/대여)': 'target',
  판매가격: 'price',
  대여가격: 'price2',
  공급가격: 'price3',
  수량: 'quantity',
  '품목단위(낱개/박스)': 'type',
  비고: 'note',
  제조사: 'company',
  '세금(과세/영세)': 'tax',
  재고위치: 'location',
  안전재고: 'safety',
}

export const HISTORY_COLUMNS: Record<string, string> = {
  제품관리번호: 'oxyNumber',
  제품명: 'oxyName',
  분류: 'category',
  구분: 'historyType',
  유형: 'historyCategory',
  고객명: 'customerName',
  등록일: 'registDate',
  일정시작일: 'scheduleStart',
  일정종료일: 'scheduleEnd',
  비고: 'notes',
}

export const CLIENT_COLUMNS: Record<string, string> = {
  고객명: 'name',
  '인정번호(주민번호)': 'number',
  주소1: 'address',
  상세주소1: 'address_detail',
  주소2: 'address2',
  상세주소2: 'address_detail2',
  보호자명: 'guard_name',
  보호자관계: 'guard_target',
  담당자: 'manager',
  연락처1: 'phone1',
  연락처2: 'phone2',
  카테고리: 'customer_type',
  자격유형: 'sub_type',
  비고: 'remark',
}

/** Other names that people give them. */
export const OTHER_CLIENT_HEADERS: Record<string, string> = {
  인정번호: 'number',
  주민번호: 'number',
  주소: 'address',
  연락처: 'phone1',
}

export const INVOICE_HEADERS = [
  ...['성함', '주민등록번호', '카테고리', '자격유형', '구분', '승인번호', '작성일자', '합계금액', '비고'],
]
export const RECEIPT_HEADERS = ['거래일시', '승인번호', '발급수단(주민등록번호)', '총거래금액']
