import { digitsOf } from '@/core/text/digits'
import type { Deposit } from '@/payments'
import { isDay, wonOf, type HistoryRow } from './history-row'

export const isPaid = ({ status }: HistoryRow): boolean => status.includes('지급처리')

/**
 * Which deposit has paid which claim: it bears the patient's date of birth and came on the day of the claim or later.
 * Each serves one claim, and the newest claims choose first: what came on the day that the insurer names, else the latest.
 * Two patients can share a date of birth: a deposit over the very amount of a claim is kept for that one.
 */
export function matchDeposits(
  rows: readonly HistoryRow[],
  deposits: readonly Deposit[],
): Map<HistoryRow, Deposit> {
  const byBirth = new Map<string, Set<Deposit>>()
  for (const deposit of [...deposits].sort((one, other) => other.time.localeCompare(one.time))) {
    for (const [, digits] of deposit.remark.matchAll(/(?=(\d{6}))/g)) {
      if (!byBirth.has(digits)) byBirth.set(digits, new Set())
      byBirth.get(digits)!.add(deposit)
    }
  }
  const taken = new Map<HistoryRow, Deposit>()
  const used = new Set<Deposit>()
  const claims = rows
    .filter((row) => isPaid(row) && isDay(row.claimDate))
    .sort((one, other) => other.claimDate.localeCompare(one.claimDate))
  function choose(fits: (row: HistoryRow, deposit: Deposit) => boolean) {
    for (const row of claims.filter((one) => !taken.has(one))) {
      const birth = digitsOf(row.number).slice(0, 6)
      const his = [...(byBirth.get(birth) ?? [])].filter(
        (deposit) => !used.has(deposit) && deposit.time.slice(0, 10) >= row.claimDate && fits(row, deposit),
      )
      const deposit = his.find(({ time }) => time.startsWith(row.paidOn || '-')) ?? his[0]
      if (!deposit) continue
      used.add(deposit)
      taken.set(row, deposit)
    }
  }
  choose((row, { amount }) => wonOf(row.amount) === amount)
  choose(() => true)
  return taken
}
