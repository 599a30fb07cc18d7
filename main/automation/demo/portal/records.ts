/** Records of the mock portal, all invented. */

export const doctors = [
  { name: '김하늘', license: '54321', specialist: '9876' },
  { name: '이바다', license: '11111', specialist: '2222' },
  { name: '박이슬', license: '11111', specialist: '3333' },
  { name: '윤새솔', license: '48213', specialist: '1207' },
]

/**
 * The portal searches these by the start of the code and keeps this order: E11 finds E110, E11 and
 * E119, so the first result isn't the exact match.
 */
export const diseases = [
  { code: 'E10', name: '1형 당뇨병' },
  { code: 'E110', name: '혼수를 동반한 2형 당뇨병' },
  { code: 'E11', name: '2형 당뇨병' },
  { code: 'E119', name: '합병증을 동반하지 않은 2형 당뇨병' },
  { code: 'O244', name: '임신 중 생긴 당뇨병' },
]

/** Long enough that the list must be scrolled. */
export const products = Array.from({ length: 40 }, (_, index) => ({
  name: `${index % 2 ? '혈당측정검사지' : '연속혈당측정용 전극'} ${index + 1}`,
  code: `10${String(index + 1).padStart(3, '0')}-${String(7 * index).padStart(3, '0')}`,
}))

/**
 * Looked up by exact code. A-3101 sends a model name and nothing else, and an unknown code sends
 * no row.
 */
export const devices: Record<string, Record<string, string>> = {
  'A-1704': {
    modelName: 'PW-200',
    maker: '가온모빌리티',
    made: '2026.01.05',
    serial: 'GA2026-0007',
    base: '2,090,000',
    notice: '2,050,000',
    claim: '1,845,000',
  },
  'A-3101': { modelName: 'HEAR-5' },
}

/**
 * The whole record is sent as `fields`. Its licence number and name are those of the first entry
 * in `doctors`; change them together if a search must still find the doctor.
 */
export const prescriptions: Record<string, Record<string, string>> = {
  'D-2026-0001': {
    calMprscIssueDt30_input: '2026.02.10',
    txtPiDrLicNo30: '54321',
    txtPiDrNm30: '김하늘',
    txtPiYkiho30: '31100001',
    txtPiYkihoNm30: '가람재활의학과의원',
    txtPatStatOpnosContn30: '보행이 어려움',
  },
}
