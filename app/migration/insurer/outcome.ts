import type { DeviceHandoverEntry } from '@bridge/server'
import { $dialog } from '@/core'
import { showWarningNotification } from '../notices'
import { deviceReviewRows, deviceReviewText } from './devices'
import DeviceReview from './DeviceReview.vue'

export const savedLines = ({ saved, errors }: { saved: number; errors: number }) => [
  `저장 완료: ${saved}건`,
  ...(errors ? [`저장 실패: ${errors}건`] : []),
]

export const showAborted = (text: string) => showWarningNotification('크롤링 중단', text, { timer: 3000 })

/** Shows the devices to check without waiting for the dialog to close. */
export function showDeviceReview(entries: readonly DeviceHandoverEntry[]): void {
  const rows = deviceReviewRows(entries)
  if (!rows.length) return
  const title = `확인이 필요한 기기 ${rows.length}대`
  const text = '대여자가 바뀌었지만 이전 주문서가 회수되지 않았습니다.'
  showWarningNotification(title, text, { details: deviceReviewText(rows) })
  void $dialog.form(
    DeviceReview,
    { rows },
    { kind: 'warning', title, ok: '확인', cancel: '', width: '760px' },
  )
}
