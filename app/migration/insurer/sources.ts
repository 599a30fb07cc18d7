import type { CrawlTaskType } from '@bridge/index'

/** A kind of insurer claims and the texts of its import. */
export interface Source {
  name: string
  type: CrawlTaskType
  /** Begins the ids of its tasks. */
  prefix: string
  /** Label of the total count. */
  total: string
  split: (paid: number, unpaid: number) => string
  /** What a month imports; default "데이터". */
  data?: string
  /** The page stores rows that the scripts did not save. */
  storesRows?: boolean
  /** Shown after a year without errors. */
  yearDone?: string
  nothing?: string
}

const paidOrNot = (paid: number, unpaid: number) => `지급처리: ${paid}개, 지급불가: ${unpaid}개`

export const OXYGEN: Source = {
  name: '공단 산소 이관',
  type: 'download-oxygen-template',
  prefix: 'oxygen-migration',
  total: '총 처리 개수',
  split: paidOrNot,
  storesRows: true,
  yearDone: '전체 데이터 이관 및 저장이 완료되었습니다.',
}
export const DIABETES: Source = {
  name: '공단 당뇨 이관',
  type: 'download-diabetes-template',
  prefix: 'diabetes-migration',
  total: '총 처리 개수',
  split: paidOrNot,
  data: '당뇨 데이터',
  yearDone: '전체 데이터 이관이 완료되었습니다.',
}
/** Claims that the insurer has not paid yet. Staff can continue them here. */
export const OXYGEN_PROGRESS: Source = {
  name: '진행중 청구 이관',
  type: 'download-oxygen-template',
  prefix: 'oxygen-progress-migration',
  total: '총 조회',
  split: (paid, unpaid) => `대상: ${paid}개, 제외: ${unpaid}개`,
  nothing: '대상 처리상태의 청구내역이 없습니다.',
}
export const OXYGEN_PROGRESS_STATUSES = [
  '지사입력',
  '지급의뢰',
  '반려(재신청완료)',
  '재신청(승인대기)',
] as const
