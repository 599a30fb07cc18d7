import { $dialog, mergeEdits } from '@/core'
import type { ClaimEditor, StoredClaim } from './claim-editor'

/** A colleague has entered the same claim: its content, and the id of the claim to continue with. */
export class ClaimExistsError<Claim extends object> extends Error {
  constructor(
    readonly theirs: Claim,
    readonly id: number,
  ) {
    super()
  }
}

/** Shows the existing claim with the input made here since `initial`. */
export async function mergeIntoExisting<Claim extends object>(
  editor: Pick<ClaimEditor<Claim, StoredClaim<Claim>>, 'claim' | 'refresh' | 'show'>,
  initial: Claim,
  { theirs, id }: ClaimExistsError<Claim>,
): Promise<void> {
  const { merged } = mergeEdits(initial, editor.claim, theirs)
  await editor.refresh()
  editor.show(id)
  Object.assign(editor.claim, merged)
  const text =
    '다른 사용자가 이 주문의 청구 정보를 먼저 등록했습니다.\n입력하신 내용을 그 청구에 옮겼으니 확인한 뒤 저장해주세요.'
  await $dialog.alert('warning', '이미 등록된 청구가 있습니다', text)
}
