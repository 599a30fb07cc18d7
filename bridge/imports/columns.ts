/** Headers of the workbooks with numbers of papers. */

export const INVOICE_HEADERS = [
  ...['성함', '주민등록번호', '카테고리', '자격유형', '구분', '승인번호', '작성일자', '합계금액', '비고'],
]
export const RECEIPT_HEADERS = ['거래일시', '승인번호', '발급수단(주민등록번호)', '총거래금액']
