import type { TransferMember } from '@bridge/server'
import { $notify, ask, createLimiter } from '@/core'

/** Automatic bank transfers that pay for rentals. They continue until staff end them. */

type Payer = Pick<TransferMember, 'recipient' | 'memberName'>
export function payerLabel({ recipient, memberName }: Payer): string {
  const patient = recipient?.name || memberName || ''
  return memberName && memberName !== patient ? `${patient}님 (납부자 ${memberName})` : `${patient}님`
}
/** A member who may be the patient. */
export const uncertainLabel = ({ name }: { name?: string | null }): string => `${name ?? ''}님`

/** Names of those whose transfers pay for an order, including uncertain matches. */
export async function runningTransfers(orderId: number): Promise<string[]> {
  const { data } = await ask('GET /thebill/returnTermination', { orderId }, { silent: true })
  return [...(data.members ?? []).map(payerLabel), ...(data.uncertain ?? []).map(uncertainLabel)]
}

/**
 * Reads the transfers for these orders. The returned function names them in a warning. Read them before a change of the customer:
 * afterwards the order no longer leads to the earlier one.
 */
export async function readTransfers(
  orderIds: readonly (number | string)[],
): Promise<(reason: string) => void> {
  const inTurn = createLimiter()
  const found = await Promise.all(
    orderIds.map((id) => inTurn(() => runningTransfers(Number(id))).catch(() => null)),
  )
  return (reason) => tell(found, reason)
}

/** `found`: names, or null where they could not be read. */
function tell(found: readonly (readonly string[] | null)[], reason: string): void {
  const names = [...new Set(found.flatMap((names) => names ?? []))]
  const text = `${reason} 결제관리 > CMS 에서 확인하세요.`
  if (names.length)
    $notify('warning', 'CMS 자동이체가 남아 있습니다', `${names.join(', ')}\n${text}`, { duration: 8000 })
  if (found.includes(null)) $notify('warning', '자동이체 확인 실패', text)
}

/** For returns that did not ask about transfers: warns about those that still run. */
export const tellRunningTransfers = async (
  orderIds: readonly (number | string)[],
  reason = '회수된 기기의 대여료가 계속 출금될 수 있습니다.',
): Promise<void> => (await readTransfers(orderIds))(reason)

/** Basic recipients owe nothing for their rentals. */
export const NO_SHARE = '기초수급자는 본인부담금이 없지만 계속 출금됩니다.'

/** For clients who have become basic recipients: warns about their transfers. */
export async function tellTransfersOfClients(ids: readonly number[]): Promise<void> {
  if (!ids.length) return
  const found = await ask('GET /thebill/getCmsMembers', { status: 1 }, { silent: true }).then(
    ({ data }) =>
      data.flatMap(({ member_name: memberName, recipients }) =>
        (recipients ?? []).flatMap((recipient) =>
          ids.includes(recipient.id) ? payerLabel({ memberName, recipient }) : [],
        ),
      ),
    () => null,
  )
  tell([found], NO_SHARE)
}
