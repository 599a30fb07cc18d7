import type { DepositEntry, DepositFields, Input } from '@bridge/server'
import {
  $format,
  ask,
  CanceledError,
  companyKey,
  fingerprintOf,
  isOutcomeUnknown,
  pendingWrites,
} from '@/core'
import type { ListRequest } from '@/shell/ui'
import { askWhetherSame } from '../same-money'
import { depositStatusText, sentEntry, typedEntry } from './entry'

export const readEntries = async (request: Pick<ListRequest, 'silent'>): Promise<DepositEntry[]> =>
  (await ask('GET /payment/getDeposits', {}, request)).data ?? []

/** Such as "2026-01-05 입금 완료 현금 50,000원 1월분". */
export const entryFacts = (entry: DepositEntry): string[] => [
  entry.paidAt,
  depositStatusText(entry),
  entry.method,
  $format.won(entry.amount),
  entry.memo,
]

type Registration = 'POST /payment/registerDeposit' | 'POST /payment/registerDeposits'

/** Stored entries that equal the typed ones and are not among `known`. */
async function findEqual(
  typed: readonly DepositFields[],
  known: readonly number[],
  contentOf: (entry: DepositFields) => string,
) {
  const rows = (await readEntries({ silent: true })).filter(({ num }) => !known.includes(num))
  return typed.flatMap((entry) => {
    const at = rows.findIndex((row) => contentOf(row) === contentOf(entry))
    return at < 0 ? [] : rows.splice(at, 1)
  })
}
const contentOf = (entry: DepositFields) => JSON.stringify(sentEntry(typedEntry(entry)))
/** For one payment, a colleague may have entered "완료" and the user "대기". */
const contentWithoutStatus = (entry: DepositFields) => contentOf({ ...entry, status: '완료' })

/**
 * Registers entries and returns them as stored. If equal entries have appeared that the list did not show (`shown`), the user
 * decides whether they are the same money: they may be a colleague's or, after an unknown outcome, the user's own. Rejects as
 * cancelled after "취소".
 */
export async function register<On extends Registration>(
  on: On,
  input: Input<On>,
  shown: readonly number[],
  request: { silent: true },
): Promise<DepositEntry[]> {
  const fingerprint = fingerprintOf(companyKey(), on, input)
  const typed: readonly DepositFields[] = 'entries' in input ? input.entries : [input]
  let failure: unknown
  for (;;) {
    const before = pendingWrites.getNote<number[]>(fingerprint)
    const finding = before
      ? findEqual(typed, before, contentOf)
      : findEqual(typed, shown, contentWithoutStatus)
    const found = await finding.catch((error) => {
      throw failure ?? Object.assign(error, { isUnsent: true })
    })
    const isAll = found.length === typed.length
    // The request stores all entries or none, so it has not stored these.
    if (failure && !isAll) throw failure
    if (found.length) {
      const answer = await askWhetherSame(found.map(entryFacts), { isUncertain: !!before && isAll, isAll })
      if (!answer) throw Object.assign(new CanceledError({ url: on }), { isUnsent: !failure })
      pendingWrites.remove(fingerprint)
      if (answer === 'same') return found
    }
    try {
      const { data } = await ask<Registration>(on, input, request)
      return [data].flat()
    } catch (error) {
      if (!isOutcomeUnknown(error)) throw error
      failure = error
    }
  }
}
