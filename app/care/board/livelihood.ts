import { $dialog, ask, companyKey, openScreen } from '@/core'
import { removeAsked, tellDone } from './asking'
import type { Recipient } from './recipients'
import type { CareBoard } from './useCareBoard'

/** Recipients of basic livelihood: their papers, and how they leave the list. */

const silent = { silent: true }

export const openRecipient = ({ recipients }: CareBoard, { record }: Recipient) =>
  openScreen('care-cost-claim', { recipient: record, onSaved: () => void recipients.reload() })

export const registerRecipients = ({ recipients }: CareBoard) =>
  openScreen('basic-recipient', { onSaved: () => void recipients.reload() })

/**
 * The client is an ordinary one again. The list names nobody but by name: of namesakes none is changed. Answers what is left
 * to do, or nothing.
 */
async function returnToGeneral(name: string): Promise<string> {
  try {
    const company = { companykey: companyKey() }
    const { data } = await ask('GET /getClientsLite/:companykey', { ...company, type: '비급여' }, silent)
    const clients = (data ?? []).filter(
      (client) => client.name === name && client.customer_type === '산소' && client.sub_type === '기초',
    )
    if (clients.length > 1)
      return `이름이 같은 기초 고객이 ${clients.length}명이라 자격유형은 바꾸지 않았습니다.\n고객 관리에서 ${name}님을 확인해주세요.`
    if (!clients.length) return '자격유형이 기초인 고객을 찾지 못해 전환할 것이 없습니다.'
    const general = { customerType: '산소', subType: '일반' }
    await ask('PUT /bulkUpdateTarget', { recipientIds: [clients[0].id], ...general }, silent)
    return ''
  } catch (error) {
    console.error('산소·일반 자격 전환 실패:', (error as Error).message)
    return `자격유형을 일반으로 바꾸지 못했습니다.\n고객 관리에서 ${name}님을 확인해주세요.`
  }
}

export async function deleteRecipient({ recipients }: CareBoard, recipient: Recipient): Promise<void> {
  const { num, name, oxyNumber } = recipient
  const isGone = await removeAsked({
    title: '기초수급자 삭제',
    text: `${name || '-'} (${oxyNumber || '-'})을(를) 삭제하시겠습니까?\n삭제 시 해당 고객은 카테고리 산소·자격유형 일반으로 함께 전환됩니다.`,
    remove: () => ask('DELETE /deleteBasicRecipient', { num }, silent),
    fault: '기초수급자 삭제 중 오류가 발생했습니다.',
  })
  if (!isGone) return
  const left = await returnToGeneral(name)
  if (left) await $dialog.alert('warning', '삭제 완료', left)
  else tellDone('삭제 및 산소·일반 전환 완료')
  await recipients.reload()
}
