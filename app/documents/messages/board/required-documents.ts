/*
 * Holds the texts that tell users which documents each kind of claim needs, with a note for each
 * document and general tips. It is plain data without logic. The record is keyed by `ClaimKind`,
 * so a kind that is added there doesn't compile until it has an entry here.
 */
import type { ClaimKind } from '@/claims'

interface RequiredDocuments {
  title: string
  description: string
  /** Name and note. */
  documents: [string, string][]
  /**
   * Hints on the claim as a whole. Those for assistive devices also name papers that only certain
   * devices need and that `documents` doesn't list.
   */
  tips: string[]
}

/**
 * Notes that recur in the lists are constants, so that a changed menu name is corrected in one
 * place.
 */
const BY_ISSUING = '청구 문서 발행에서 발행 가능합니다.'
const BY_PRINTING = '청구 서류 출력에서 등록 가능합니다.'
/**
 * The last tip of each of the three kinds.
 */
const READABLE = '각 서류에 정보와 서명 등이 명시되었는지 확인해주세요.'

/** Shown to users only. `checks/documents` of the claims checks whether documents are missing. */
export const REQUIRED_DOCUMENTS: Record<ClaimKind, RequiredDocuments> = {
  oxygen: {
    title: '산소발생기 청구 서류',
    description: '산소발생기 청구에 필요한 필수 서류들을 확인하세요.',
    documents: [
      ['건강보험 산소치료 급여대상자 등록 신청서', '환자등록시 필요한 서류입니다.'],
      ['산소치료 처방전', '처방전에 산소치료의 구체적인 정보가 명시되어야 합니다.'],
      ['신분증', '신분증 사본, 복사본 가능합니다.'],
      ['요양비 지급 청구 위임장', BY_PRINTING],
      ['현금영수증', BY_ISSUING],
      ['전자세금계산서', BY_ISSUING],
    ],
    tips: [
      '산소치료 처방기간은 1년 이내입니다.',
      '산소치료 처방전에는 산소치료의 구체적인 정보가 명시되어야 합니다.',
      READABLE,
    ],
  },
  diabetes: {
    title: '당뇨소모성재료 청구 서류',
    description: '당뇨소모성재료 청구에 필요한 필수 서류들을 확인하세요.',
    documents: [
      ['건강보험 당뇨병환자 등록 신청서', '환자등록시 필요한 서류입니다.'],
      [
        '당뇨병환자 소모성 재료 처방전',
        '처방전에 당뇨병환자 소모성 재료의 구체적인 정보가 명시되어야 합니다.',
      ],
      ['신분증', '신분증 사본, 복사본 가능합니다.'],
      ['현금영수증', BY_ISSUING],
      ['전자세금계산서', BY_ISSUING],
      ['거래명세서', BY_ISSUING],
    ],
    tips: ['처방전에는 당뇨병환자 소모성 재료의 구체적인 정보가 명시되어야 합니다.', READABLE],
  },
  assistance: {
    title: '보조기기 청구 서류',
    description: '보조기기 청구에 필요한 필수 서류들을 확인하세요.',
    documents: [
      ['보조기기 처방전', '처방전에 보조기기의 구체적인 정보가 명시되어야 합니다.'],
      ['신분증', '신분증 사본, 복사본, 복지카드 가능합니다.'],
      ['바코드 사진', '보조기기에 부착된 바코드 사진을 촬영해주세요.'],
      ['현금영수증', BY_ISSUING],
      ['전자세금계산서', BY_ISSUING],
      ['보조기기 급여 지급청구서', BY_PRINTING],
      ['보조기기 급여 지급청구 위임장', BY_PRINTING],
    ],
    tips: [
      '욕창예방매트리스와 방석의 경우 MBI, 다리맨손근력검사 결과 서류가 필요합니다.',
      '보청기의 경우 검수확인서, 표준구매계약서, 검사결과 서류가 필요합니다.',
      READABLE,
    ],
  },
}
