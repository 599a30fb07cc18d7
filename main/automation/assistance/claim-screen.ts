/** Selectors of the portal's screen for assistive-device claims. */
export const SELECTORS = {
  MENU: {
    FIRST: '#gnbMenuDepth1_Gen_1_gnbMenuDepth1_Label',
    CLAIM: '#gnbMenuDepth1_Gen_1_gnbMenuDepth2_Gen_1_gnbMenuDepth3_Gen_0_gnbMenuDepth3_Label',
  },
  DEVICE_TYPE: '#selCaaType',
  DEVICE_NAME: '#selCaaCd',
  RESIDENT_1: '#inpSujinjaJuminNoFst',
  RESIDENT_2: '#inpSujinjaJuminNoLst',
  NAME: '#inpSujinjaNm',
  PHONE: ['#txtSujinjaHpLocNo', '#txtSujinjaHpBurNo', '#txtSujinjaHpSeqNo'],
  ACCOUNT: '#selAplyType',
  SAME_PERSON: '#chkMaorRelCdYn_input_0',
  NO_MESSAGES: '#rdoSmsRcvAgreYn_input_1',
  DOCUMENT_NUMBER: '#txtCaaFtbfMgmtRecvId30',
  DOCUMENT_BUTTON: '#btnCaaFtbfMgmtRecvId30',
  DOCTOR_POPUP: 'bipbxa140p03',
  DOCTOR_NAME: '#srcMgmtDrNm',
  DOCTOR_SELECT: '#btn_select',
  ADD_ROW: '#btn_addRow',
  TAX_GRID: 'grd_tbbibp64',
  TAX_OPTION: '#G_grd_tbbibp64___selectbox_docTypeCd_itemTable_',
  LEFT_EAR: '#G_grd_list40___selectbox_dataCntLR_itemTable_1',
  RIGHT_EAR: '#G_grd_list40___selectbox_dataCntLR_itemTable_2',
} as const

/** Inspection of a hearing aid. */
export const INSPECTION_40 = {
  SAME_INSTITUTION: '#chkSameIstn40_input_0',
  DATE: '#calCaaChknoDt40_input',
  DOCTOR_LICENSE: '#txtChknoDrLicNo40',
  DOCTOR_NAME: '#txtChknoDrNm40',
  INSTITUTION_NO: '#txtIsptAdminYkiho40',
  INSTITUTION_NAME: '#txtIsptAdminYkihoNm40',
  PURE_TONE_LEFT: '#txtLftHrgVl340',
  PURE_TONE_RIGHT: '#txtRgtHrgVl340',
  SPEECH_LEFT: '#txtLftHrgVl440',
  SPEECH_RIGHT: '#txtRgtHrgVl440',
} as const

/** Each device category has its own ids for these sections. */
export const byCategory = (code: string) => ({
  PRESCRIPTION_DATE: `#calMprscIssueDt${code}_input`,
  DOCTOR_LICENSE: `#txtPiDrLicNo${code}`,
  DOCTOR_SEARCH: `#btnPiDrLicNo${code}1`,
  PATIENT_STATUS: `#txtPatStatOpnosContn${code}`,
  PURCHASE_DATE: `#calBuyDt${code}_input`,
  ROW_CHECK: `#grd_list${code}_cell_0_0`,
  STANDARD_CODE: `#grd_list${code}_cell_0_3`,
  EAR: `#grd_list${code}_cell_0_4`,
  AMOUNT: `#grd_list${code}_cell_0_${code === '40' ? 11 : 10}`,
  PURE_TONE_LEFT: `#txtLftHrgVl${code}`,
  PURE_TONE_RIGHT: `#txtRgtHrgVl${code}`,
  SPEECH_LEFT: `#txtLftHrgVl2${code}`,
  SPEECH_RIGHT: `#txtRgtHrgVl2${code}`,
})

/** Fields that the portal fills in for a document number. */
export const PRESCRIPTION_FIELDS = {
  prescriptionDate: '#calMprscIssueDt30_input',
  doctorLicenseNo: '#txtPiDrLicNo30',
  doctorName: '#txtPiDrNm30',
  careInstitutionNo: '#txtPiYkiho30',
  careInstitutionName: '#txtPiYkihoNm30',
  patientStatus: '#txtPatStatOpnosContn30',
}

/** Columns of the purchase row that the portal fills in for a standard code. */
export const PURCHASE_COLUMNS = {
  modelName: 4,
  manufacturerName: 5,
  manufactureDate: 6,
  productSerialNumber: 7,
  baseAmount: 8,
  noticeAmount: 9,
  claimAmount: 12,
}

/**
 * These texts are more than labels. Each one is the key of its message in STEP_ERROR_MESSAGES, and
 * a failed task returns it as `step` and at the start of its error, as in "[보조기기 구입 입력] ...". The
 * message table is typed Record<string, string>, so the compiler does not report a step that has
 * no message; add both together. The browser tests compare the Korean text literally, so a
 * reworded step also needs a change there. The entries stand in the order in which the claim runs
 * them; INSPECTION runs for category 40 alone.
 */
export const STEPS = {
  NAVIGATION: '메뉴 이동',
  ALERT: '알림 팝업 처리',
  BASIC_INFO: '급여를 받을 사람 입력',
  ACCOUNT: '수령계좌 입력',
  DELEGATE: '위임/청구인정보 입력',
  PRESCRIPTION: '보조기기 처방 입력',
  PURCHASE: '보조기기 구입 입력',
  INSPECTION: '보조기기 검수 입력',
  TAX_DATA: '국세청자료 처리',
  FILE_ATTACH: '제출 서류 첨부',
  SAVE: '저장 처리',
} as const

/** Messages for the user if a step fails. */
export const STEP_ERROR_MESSAGES: Record<string, string> = {
  [STEPS.NAVIGATION]: '보장구 청구등록 메뉴로 이동하는 중 오류가 발생했습니다.',
  [STEPS.ALERT]: '알림 팝업 처리 중 오류가 발생했습니다.',
  [STEPS.BASIC_INFO]: '급여를 받을 사람 정보 입력 중 오류가 발생했습니다.',
  [STEPS.ACCOUNT]: '수령계좌 입력 중 오류가 발생했습니다.',
  [STEPS.DELEGATE]: '위임/청구인정보 입력 중 오류가 발생했습니다.',
  [STEPS.PRESCRIPTION]: '보조기기 처방 입력 중 오류가 발생했습니다.',
  [STEPS.PURCHASE]: '보조기기 구입 입력 중 오류가 발생했습니다.',
  [STEPS.INSPECTION]: '보조기기 검수 입력 중 오류가 발생했습니다.',
  [STEPS.TAX_DATA]: '국세청자료 처리 중 오류가 발생했습니다.',
  [STEPS.FILE_ATTACH]: '제출 서류 파일 첨부 중 오류가 발생했습니다.',
  [STEPS.SAVE]: '저장 처리 중 오류가 발생했습니다.',
}
