import type { DepositEntry, DepositFields } from '@bridge/server'
import { ask, desktop } from '@/core'

interface Request {
  silent: true
  signal?: AbortSignal
}

export const readEntries = async (request: Request): Promise<DepositEntry[]> =>
  (await ask('GET /payment/getDeposits', {}, request)).data ?? []

const textOf = ({ type, status, paidAt, method, billingMonth, amount, memo }: DepositFields) =>
  JSON.stringify([type, status, paidAt, method, billingMonth, Number(amount), memo ?? ''])

/**
 * Stores new entries by `send`, once. Without the host the browser sends a second time by itself when its connection breaks,
 * and tells nobody: what has come twice is taken out again.
 */
export async function storeEntries(
  entries: readonly DepositFields[],
  request: Request,
  send: () => Promise<DepositEntry[]>,
): Promise<DepositEntry[]> {
  const look = async () => new Set((await readEntries(request)).map(({ num }) => num))
  const before = desktop()
    ? null
    : await look().catch((error) => {
        throw Object.assign(error, { isUnsent: true })
      })
  const stored = await send()
  if (before) {
    const mine = new Set(stored.map(({ num }) => num))
    const texts = new Set(entries.map(textOf))
    const repeated = (await readEntries(request).catch(() => []))
      .filter((entry) => !before.has(entry.num) && !mine.has(entry.num) && texts.has(textOf(entry)))
      .slice(0, entries.length)
    for (const { num } of repeated)
      await ask('DELETE /payment/deleteDeposit/:num', { num }, request).catch(() => {})
  }
  return stored
}
