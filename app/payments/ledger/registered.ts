import type { DepositEntry, DepositFields, Input } from '@bridge/server'
import {
  $dialog,
  $format,
  ask,
  companyKey,
  dialogParagraph,
  dialogTable,
  fingerprintOf,
  pendingWrites,
} from '@/core'
import type { ListRequest } from '@/shell/ui'
import { depositStatusText, sentEntry, typedEntry } from './entry'

export const readEntries = async (request: Pick<ListRequest, 'silent'>): Promise<DepositEntry[]> =>
  (await ask('GET /payment/getDeposits', {}, request)).data ?? []

/** Such as "2026-01-05 입금 완료 현금 50,000원 1월분". */
export const entryFacts = (entry: DepositEntry): string[] => [
  entry.paidAt,
  depositStatusText(entry),
  entry.method,
  `${$format.price(entry.amount)}원`,
  entry.memo,
]

const contentOf = (entry: DepositFields) => JSON.stringify(sentEntry(typedEntry(entry)))

/**
 * After a registration with unknown outcome, equal entries may be that registration's or a colleague's: the user is asked.
 * Returns the entries if they are the user's own, an empty list if `input` is still to be registered, undefined after "취소".
 */
export async function findRegistered<
  On extends 'POST /payment/registerDeposit' | 'POST /payment/registerDeposits',
>(on: On, input: Input<On>, request: { silent: true }): Promise<DepositEntry[] | undefined> {
  const mark = fingerprintOf(companyKey(), on, input)
  /** Numbers of the equal entries that were stored before; one text for a list of entries. */
  const before = pendingWrites.noteOf<(number | string)[]>(mark)
  if (!before) return []
  const known = before.flatMap((numbers) => String(numbers).split(','))
  const rows = (await readEntries(request)).filter(({ num }) => !known.includes(String(num)))
  const wanted: readonly DepositFields[] = 'entries' in input ? input.entries : [input]
  const found = wanted.flatMap((entry) => {
    const at = rows.findIndex((row) => contentOf(row) === contentOf(entry))
    return at < 0 ? [] : rows.splice(at, 1)
  })
  if (found.length < wanted.length) return []
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '같은 내역이 등록되어 있습니다',
    html:
      dialogParagraph(
        '앞서 등록한 결과를 알 수 없었고, 그 뒤에 같은 내역이 나타났습니다. 다른 사용자가 등록한 것일 수 있습니다.',
      ) + dialogTable(found.map(entryFacts)),
    ok: '방금 등록한 내역입니다',
    other: '추가로 등록',
    cancel: '취소',
    focus: 'cancel',
    width: '600px',
  })
  if (!answer) return undefined
  pendingWrites.forget(mark)
  return answer === 'ok' ? found : []
}
