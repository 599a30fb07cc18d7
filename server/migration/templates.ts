import { workbookReply, type Route } from '../engine'

/** Headers and one row of sample values of every import workbook. */
const templates: Record<string, { path: string; headers: string[]; sample: string[] }> = {
  주문서: {
    path: 'downloadOrderExcelTemplate',
    headers:
      '주문일자,고객명,인정번호,생년월일,우편번호,주소,상세주소,우편번호2,주소2,상세주소2,보호자명,보호자관계,연락처1,연락처2,거래처,담당자,배송방법,배송상태,구분,대여시작일,대여종료일,메모,제품명,품목명,바코드,수량,산소 최초시작일,처방시작일,처방종료일'.split(
        ',',
      ),
    sample:
      '2026-01-05,홍길동,,,04500,서울특별시 중구 보기로 1,101호,,,,홍보호,자녀,01000000000,,,,택배,배송완료,구입,,,,보기 품목,,,1,,,'.split(
        ',',
      ),
  },
  재고: {
    path: 'downloadStockExcelTemplate',
    headers:
      '카테고리1,카테고리2,품목명,모델명,품목 코드,바코드,사이즈,색상,구분(구입/대여),판매가격,대여가격,공급가격,수량,품목단위(낱개/박스),비고,제조사,세금(과세/영세),재고위치,안전재고'.split(
        ',',
      ),
    sample: '보조기기,이동,보기 휠체어,M-1,,,,검정,구입,350000,,210000,5,낱개,,보기산업,과세,가-1,2'.split(
      ',',
    ),
  },
  '산소발생기 이력': {
    path: 'downloadOxygenHistoryExcelTemplate',
    headers: '제품관리번호,제품명,분류,구분,고객명,등록일,비고,일정시작일,일정종료일'.split(','),
    sample: 'OXY-0001,보기 산소발생기,대여,,홍길동,2026-01-05,,,'.split(','),
  },
  현금영수증: {
    path: 'downloadCashReceiptExcelTemplate',
    headers: '거래일시,승인번호,발급수단(주민등록번호),총거래금액'.split(','),
    sample: '2026-01-05,000000000,900101,12000'.split(','),
  },
  세금계산서: {
    path: 'downloadTaxInvoiceExcelTemplate',
    headers: '성함,주민등록번호,카테고리,자격유형,구분,승인번호,작성일자,합계금액,비고'.split(','),
    sample: '홍길동,900101-1000000,산소,일반,가정용,202601050000000000000000,2026-01-05,120000,'.split(','),
  },
}

export const templateRoutes: Route[] = Object.entries(templates).map(([name, { path, headers, sample }]) => ({
  on: `GET /${path}`,
  run: () => workbookReply(`${name} 이관 템플릿.xlsx`, { name, headers, rows: [sample] }),
  for: 'everybody',
}))
