import type { CrawlProgress } from '@bridge/index'
import { showInfoNotification } from '../notices'
import { DIABETES, OXYGEN } from './sources'

/** Shows the progress on every page. */
export function showProgress({
  type,
  status,
  milestone,
  currentCount = 0,
  totalRows = 0,
}: CrawlProgress): void {
  if (status !== 'progress' || !(milestone || currentCount)) return
  const count = milestone || currentCount
  if (type === 'navigate-oxygen-list') {
    const text = `현재까지 ${currentCount}개 제품 정보를 가져왔습니다.`
    return showInfoNotification(`산소발생기 제품 ${count}개 추출 완료`, text)
  }
  const source = [OXYGEN, DIABETES].find((source) => source.type === type)
  if (source) {
    const text = `전체 ${totalRows}건 중 ${currentCount}건 처리됨`
    showInfoNotification(`${source.name} ${count}건 처리 완료`, text)
  }
}
