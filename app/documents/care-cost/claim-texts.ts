/**
 * The claim for the care costs of oxygen therapy: form 12-2 of the enforcement rule of the medical care assistance act,
 * revised on 27 September 2023. What is printed stands here and nowhere else.
 */
export const FORM_LINE = '■ 의료급여법 시행규칙 [별지 제12호의2서식] <개정 2023. 9. 27.>'
export const TITLE = '요양비  지급청구서(산소치료)'
export const FRONT_NOTE =
  '* 작성방법은 뒤쪽을 참고하시기 바라며, 바탕색이 어두운 칸은 청구인이 적지 않습니다.'

export const DECLARATION =
  '「의료급여법」 제12조제1항 및 같은 법 시행규칙 제24조제3항에 따라 위와 같이 요양비의 지급을 청구합니다.'
export const ADDRESSEE = '특별자치시장·특별자치도지사·시장·군수·구청장 귀하'

export const PAYEES = {
  1: ['수급권자 또는', '수급권자 가족 계좌'],
  2: ['산소치료 서비스', '제공업체 계좌'],
  3: ['진료받은 사람의', '요양비 등 수급 계좌'],
} as const
export const VISITS = { 1: '입원', 2: '외래' } as const

export const ATTACHMENTS = [
  '「의료급여법 시행규칙」 제24조제1항제3호에 따라 산소치료를 요양비로 받는 사람임을 확인할 수 있는 서류 1부',
  '산소치료 처방전 및 세금계산서 각 1부',
  '수령 계좌의 계좌번호가 적힌 통장 면의 사본 1부',
]
export const BANK_BOOK_NOTE = '※ 통장 사본은 반드시 첨부해야 합니다.'

interface Instruction {
  /** The numbers of the form that it explains. */
  marks: string
  text: string
  /** What is to be heeded, and what each field of the row takes; some have an example. */
  items?: readonly (string | readonly [text: string, example: string])[]
  example?: string
}

export const INSTRUCTIONS: readonly Instruction[] = [
  { marks: '①', text: '진료받은 사람의 의료급여를 실시하는 보장기관의 명칭과 기호를 적습니다.' },
  { marks: '②', text: '산소치료 처방전을 발행한 의료급여기관의 명칭과 의료기관기호를 적습니다.' },
  { marks: '③', text: '산소치료 처방전에 적힌 주된 상병의 명칭과 상병코드를 적습니다.' },
  {
    marks: '④',
    text: '진료받은 사람의 성명, 주민등록번호(외국인은 외국인등록번호), 주소와 전화번호를 적습니다.',
  },
  { marks: '⑤', text: '산소치료 처방전을 발행받은 진료의 구분에 해당하는 곳에 “√” 표시를 합니다.' },
  { marks: '⑥', text: '산소치료 처방전의 발행일과 처방일수를 적습니다.' },
  {
    marks: '⑦·⑧',
    text: '임대한 산소발생기의 종류에 해당하는 칸에 다음 사항을 적습니다.',
    items: [
      [
        '관리번호: 산소발생기에 표시된 관리번호를 빠짐없이 적습니다.',
        '(예시) 제품의 등록번호와 기기별 일련번호를 이어서 적음',
      ],
      '모델명: 산소발생기에 표시된 모델명을 적습니다.',
      [
        '요양비 청구기간: 산소발생기를 임대한 첫날과 마지막 날을 적습니다.',
        '(예시) 한 달 전체를 임대한 경우: 2024.03.01 ~ 2024.03.31',
      ],
      '휴대용 산소발생기를 15일 이내로 임대한 경우에는 실제로 임대한 기간을 적으며, 지급청구 차수는 24차까지 적습니다.',
      '처방기간이 12개월 이상인 경우에는 처방전의 해당하는 곳에 “√” 표시가 있는지 확인합니다.',
      '호흡기장애 정도: 휴대용 산소발생기를 임대한 경우에는 등록된 호흡기장애의 정도를 확인받아야 합니다.',
      '계약금액: 산소치료서비스 표준계약서에서 정한 월 임대금액을 적습니다.',
    ],
  },
  {
    marks: '⑨',
    text: '요양비를 받을 계좌를 적습니다.',
    items: [
      '세 가지 계좌 중 하나만 선택하여 “√” 표시를 합니다.',
      '선택한 계좌의 금융기관명, 예금계좌번호, 예금주와 예금주의 주민(외국인)등록번호 또는 사업자등록번호를 적습니다.',
      '수급권자 또는 수급권자 가족 계좌: 진료받은 사람 또는 그 가족의 명의로 된 계좌를 적습니다.',
      '산소치료 서비스 제공업체 계좌: 산소발생기를 임대한 제공업체의 명의로 된 계좌를 적습니다.',
      '진료받은 사람의 요양비 등 수급 계좌: 압류가 금지되는 요양비 등만 입금되는 전용 계좌를 적습니다.',
    ],
    example: '(예시) ○○은행 / 000-0000-0000-00 / 홍길동 / 000000-0000000',
  },
  {
    marks: '⑩',
    text: '보장기관이 지급청구 차수와 호흡기장애 정도를 확인하여 적습니다.',
    items: ['소아의 경우에는 산소치료 처방전에 적힌 검사 결과와 의사의 소견으로 확인합니다.'],
  },
  {
    marks: '⑫',
    text: '청구인의 성명을 적고 서명하거나 도장을 찍습니다.',
    items: ['진료받은 사람, 그 가족 또는 진료받은 사람으로부터 위임을 받은 사람이 청구할 수 있습니다.'],
  },
]
