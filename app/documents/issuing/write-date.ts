import { $dialog } from '@/core'
import { today } from '@/core/text/today'

/**
 * Invoices are dated to the end of the use, which may be in the future. Asks about such dates. Returns the date to use
 * instead, "" to keep them, or null to issue nothing.
 */
export async function confirmWriteDates(dates: readonly string[]): Promise<string | null> {
  const day = today.value
  const late = dates.filter((date) => date > day).sort()
  if (!late.length) return ''
  const span = [...new Set([late[0], late.at(-1)])].join(' ~ ')
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '작성일자가 오늘 이후입니다',
    text: `${late.length > 1 ? `${late.length}건의 ` : ''}작성일자가 ${span}입니다.\n오늘(${day}) 날짜로 발행하시겠습니까?`,
    ok: '오늘 날짜로 발행',
    other: '그대로 발행',
    cancel: '닫기',
  })
  return answer === 'ok' ? day : answer === 'other' ? '' : null
}
