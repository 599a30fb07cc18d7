import { $dialog, dialogParagraph, dialogTable } from '@/core'

const UNCERTAIN =
  '앞서 등록한 결과를 알 수 없었고, 그 뒤에 같은 내역이 나타났습니다. 다른 사용자가 등록한 것일 수 있습니다.'
const BY_COLLEAGUE = '화면에 없던 내역입니다. 다른 사용자가 같은 돈을 먼저 등록했을 수 있습니다.'

/**
 * Equal entries have appeared that the user has not seen. Returns "same" if they are the typed ones, "more" if the money came
 * once more, and null after "취소". `isUncertain`: they may be the result of the user's earlier attempt.
 */
export async function askWhetherSame(
  found: readonly (readonly unknown[])[],
  { isUncertain = false, isAll = true } = {},
): Promise<'same' | 'more' | null> {
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '같은 내역이 등록되어 있습니다',
    html: dialogParagraph(isUncertain ? UNCERTAIN : BY_COLLEAGUE) + dialogTable(found),
    ...(isAll
      ? { ok: isUncertain ? '방금 등록한 내역입니다' : '이미 등록된 내역입니다', other: '추가로 등록' }
      : { ok: '모두 추가로 등록' }),
    cancel: '취소',
    focus: 'cancel',
    width: '600px',
  })
  if (!answer) return null
  return isAll && answer === 'ok' ? 'same' : 'more'
}
