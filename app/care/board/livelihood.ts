/*
 * Opens the claim and registration screens for basic recipients and deletes a recipient. Both
 * screens get a callback that reloads the list after saving. Deletion also tries to change the
 * customer's category, and its outcome is shared between the step that removes and the step that
 * reports.
 */
import type { BasicRecipient } from '@bridge/server'
import { $dialog, ask, openScreen } from '@/core'
import { endRecipients, type Ended } from '../basic-recipients/recipients'
import { confirmAndDelete, showSuccess } from './actions'
import type { Recipient } from './recipients'
import type { CareBoard } from './useCareBoard'

/** Actions of the card "기초수급자" (recipients of basic livelihood). */

export const openRecipient = ({ recipients }: CareBoard, { record }: Recipient) =>
  openScreen('care-cost-claim', { recipient: record, onSaved: () => void recipients.reload() })

export const registerRecipients = ({ recipients }: CareBoard) =>
  openScreen('basic-recipient', { onSaved: () => void recipients.reload() })

export async function deleteRecipient({ recipients }: CareBoard, recipient: Recipient): Promise<void> {
  const { num, name, oxyNumber, record } = recipient
  // Set by `remove` and read by `showDeleted`, which therefore has to run second.
  let ended: Ended<BasicRecipient> | undefined
  await confirmAndDelete({
    title: '기초수급자 삭제',
    text: `${name || '-'} (${oxyNumber || '-'})을(를) 삭제하시겠습니까?\n삭제 시 해당 고객은 카테고리 산소·자격유형 일반으로 함께 전환됩니다.`,
    list: recipients,
    async remove() {
      ended = await endRecipients([record])
      // A returned failure is turned into an exception, so that it is not reported as a deletion.
      if (ended.failed.length) throw new Error('The recipient is still listed')
      // An unclear customer still has to leave the list, so the recipient is deleted directly. The
      // warning below then asks the user to check the customer by hand.
      if (ended.unclear.length) await ask('DELETE /deleteBasicRecipient', { num }, { silent: true })
    },
    async showDeleted() {
      if (!ended?.unclear.length)
        return showSuccess(ended?.changed ? '삭제 및 산소·일반 전환 완료' : '삭제 완료')
      const text = `이름이 같은 고객이 여럿이라 자격유형은 바꾸지 않았습니다.\n고객 관리에서 ${name}님을 확인해주세요.`
      await $dialog.alert('warning', '삭제 완료', text)
    },
    failed: '기초수급자 삭제 중 오류가 발생했습니다.',
  })
}
