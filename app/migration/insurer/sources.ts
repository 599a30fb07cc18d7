import type { CrawlTaskType } from '@bridge/index'

/** Which claims of the insurer's are brought over, and how that is told. */
export interface Source {
  name: string
  type: CrawlTaskType
  /** Names its runs. */
  prefix: string
  /** How what was found is counted. */
  total: string
  split: (paid: number, unpaid: number) => string
  /** What a month of a year brings, where that is not just data. */
  data?: string
  /** The scripts may leave rows to the page, which then stores them. */
  storesRows?: boolean
  /** What a year ends with when all went well. */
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
/** Claims that have not been paid yet; they can go on from here at once. */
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
