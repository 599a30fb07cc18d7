/** Printed texts of the power company's confirmation of residence. */
export const TITLE = '실 거 주 확 인 서'
export const TICK_NOTE = '※ 신청하시는 항목에 ✓로 표시하시기 바랍니다'

export const CONSENT =
  '본인은 위 전기사용장소에 실제로 거주하고 있음을 확인하며, 신청 내용이 사실과 다르거나 이사한 사실을 알리지 않아 할인을 받은 것이 확인되는 때에는 정상요금과의 차액을 납부하는 데 동의합니다.'
export const NOTICE =
  '한국전력공사는 현장을 방문하여 거주 사실을 확인한 후 할인을 적용하며, 현장 확인을 거부하는 경우에는 할인을 받을 수 없습니다.'
export const ATTACHED_NOTE = '※ 실거주 확인서는 전기요금 확인신청서의 실거주 대상 첨부서류입니다.'

/**
 * The sentence ends by announcing the documents that follow, so their list belongs below it.
 */
export const SHARED_DATA =
  '본인은 실거주 확인 업무와 관련하여 「전자정부법」 제36조에 따른 행정정보의 공동이용을 통하여 한국전력공사의 담당자가 다음 구비서류를 확인하는 것에 동의합니다.'

/**
 * Announces the sections of `PRIVACY`, and `PRIVACY_END` refers back to them, so the three only
 * make sense in this order.
 */
export const PRIVACY_PREAMBLE =
  '한국전력공사는 실거주 확인과 전기요금 할인을 위하여 「개인정보 보호법」에 따라 다음과 같이 개인정보를 수집하고 이용합니다.'
/**
 * Numbers and bullets are part of the strings: a section inserted between two others means
 * renumbering the later titles.
 */
export const PRIVACY = [
  {
    title: '1. 개인정보 수집 및 이용 목적',
    lines: [
      '○ 전기사용장소에 실제로 거주하는지의 확인',
      '○ 전기요금 할인의 적용과 부당하게 할인된 요금의 정산',
      '○ 그 밖의 사항은 한국전력공사 홈페이지(www.kepco.co.kr)의 개인정보 처리방침에 따릅니다.',
    ],
  },
  { title: '2. 수집항목', lines: ['○ 성명, 주민등록번호, 주소, 전화번호, 전기사용장소'] },
  { title: '3. 이용 및 보유기간', lines: ['○ 할인을 적용하는 기간과 전기사용계약이 끝난 날부터 최장 10년'] },
]
export const PRIVACY_END = '위와 같이 개인정보를 수집하고 이용(제공)하는 것에 동의합니다.'
