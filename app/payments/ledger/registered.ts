import type { DepositEntry, DepositFields, Input } from '@bridge/server'
import {
  $dialog,
  $format,
  ask,
  CanceledError,
  companyKey,
  dialogParagraph,
  dialogTable,
  fingerprintOf,
  isOutcomeUnknown,
  lateWrites,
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

type Registration = 'POST /payment/registerDeposit' | 'POST /payment/registerDeposits'

/** Equal entries that appeared since the first attempt; none unless all are found. */
async function findSent<On extends Registration>(
  input: Input<On>,
  fingerprint: string,
  request: { silent: true },
) {
  const before = pendingWrites.getNote<number[]>(fingerprint)
  if (!before) return []
  const rows = (await readEntries(request)).filter(({ num }) => !before.includes(num))
  const wanted: readonly DepositFields[] = 'entries' in input ? input.entries : [input]
  const found = wanted.flatMap((entry) => {
    const at = rows.findIndex((row) => contentOf(row) === contentOf(entry))
    return at < 0 ? [] : rows.splice(at, 1)
  })
  return found.length === wanted.length ? found : []
}

const askWhetherOwn = (found: readonly DepositEntry[]) =>
  $dialog.confirm({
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

/**
 * Registers entries and returns them as stored. After an unknown outcome, equal new entries may be these or a colleague's: the
 * user is asked, also when the same input is registered again. Rejects as cancelled after "취소".
 */
export async function register<On extends Registration>(
  on: On,
  input: Input<On>,
  request: { silent: true },
): Promise<DepositEntry[]> {
  const fingerprint = fingerprintOf(companyKey(), on, input)
  let failure: unknown
  for (;;) {
    const found = await findSent(input, fingerprint, request).catch((error) => {
      throw failure ?? error
    })
    if (found.length) {
      const answer = await askWhetherOwn(found)
      if (!answer) throw new CanceledError({ url: on })
      pendingWrites.remove(fingerprint)
      if (answer === 'ok') return found
      lateWrites.exclude(
        'ledger',
        found.map(({ num }) => num),
      )
    } else if (failure) throw failure
    try {
      const { data } = await ask<Registration>(on, input, request)
      return [data].flat()
    } catch (error) {
      if (!isOutcomeUnknown(error)) throw error
      failure = error
    }
  }
}
