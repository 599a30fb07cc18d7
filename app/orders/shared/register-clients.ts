import type { ClientOfOrder } from '@bridge/server'
import { mayShareNumber } from '@/clients'
import { $dialog, ask, escapeHtml, isOutcomeUnknown } from '@/core'
import type { RentalType } from '@/core/order/order-record'

export const CUSTOMER_TYPES: Record<RentalType, string> = { '': '일반', o: '산소', a: '보장구', d: '당뇨' }

/** After a refusal the client counts as registered. Null without a response or after a server error. */
async function isNew(client: ClientOfOrder): Promise<boolean | null> {
  try {
    const request = { ...client, checkOnly: true } as const
    const { exists } = await ask('POST /checkAndRegisterRecipient', request, { silent: true })
    return exists === false
  } catch (error) {
    console.error('고객 조회 실패:', (error as Error).message)
    return isOutcomeUnknown(error) ? null : false
  }
}

async function register(client: ClientOfOrder, eligibility: string): Promise<boolean> {
  try {
    if (eligibility) {
      const fields = { ...client, sub_type: eligibility, remark: '', type: '비급여' } as const
      await ask('POST /registerRecipient', fields, { silent: true })
    } else await ask('POST /checkAndRegisterRecipient', client, { silent: true })
    return true
  } catch (error) {
    console.error('고객 등록 실패:', (error as Error).message)
    return false
  }
}

const QUESTION = '고객 등록도 함께 진행하시겠습니까?'
export const questionForOne = ([{ name, number }]: ClientOfOrder[]): string =>
  `<b>${escapeHtml(name)}</b> (${escapeHtml(number)}) 님은<br>등록되지 않은 신규 고객입니다.<br><br>${QUESTION}`
export const questionForMany = (clients: ClientOfOrder[]): string =>
  ['다음 고객이 등록되지 않은 신규 고객입니다.<br>']
    .concat(clients.map(({ name, number }) => `<b>${escapeHtml(name)}</b> (${escapeHtml(number)})`))
    .concat(`<br>${QUESTION}`)
    .join('<br>')

/**
 * Offers to register the customers of new orders who aren't clients yet. Returns null if the user cancels, otherwise the
 * customers whose registration failed. Their orders can still be saved.
 */
export async function registerNewClients(
  clients: ClientOfOrder[],
  question: (fresh: ClientOfOrder[]) => string,
  eligibility = '',
): Promise<ClientOfOrder[] | null> {
  const fresh: ClientOfOrder[] = []
  for (const client of clients) {
    const answer = await isNew(client)
    // Further requests would probably fail, too.
    if (answer === null) break
    if (answer) fresh.push(client)
  }
  if (!fresh.length) return []
  if (!(await mayShareNumber(fresh))) return null
  const answer = await $dialog.confirm({
    kind: 'question',
    title: '신규 고객 안내',
    html: question(fresh),
    ok: '고객 등록 + 주문',
    other: '주문만 진행',
    cancel: '취소',
    width: '480px',
  })
  if (!answer) return null
  const failed: ClientOfOrder[] = []
  if (answer === 'ok') for (const one of fresh) if (!(await register(one, eligibility))) failed.push(one)
  return failed
}
