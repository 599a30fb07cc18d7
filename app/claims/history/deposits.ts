import { amountOf } from '@bridge/imports/numbers'
import { digitsOf } from '@/core/text/digits'
import type { Deposit } from '@/payments'
import { isDay, type HistoryRow } from './history-row'

export const isPaid = ({ status }: HistoryRow): boolean => status.includes('지급처리')

/**
 * Finds the deposit for each paid claim: its remark contains the patient's date of birth, and it came on the claim date or
 * later. Each deposit pays one claim. The newest claims come first, and get the deposit of the insurer's payment date, else
 * the latest. Patients can share a date of birth, so deposits with the exact amount are assigned first.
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
      const candidates = [...(byBirth.get(birth) ?? [])].filter(
        (deposit) => !used.has(deposit) && deposit.time.slice(0, 10) >= row.claimDate && fits(row, deposit),
      )
      const deposit = candidates.find(({ time }) => time.startsWith(row.paidOn || '-')) ?? candidates[0]
      if (!deposit) continue
      used.add(deposit)
      taken.set(row, deposit)
    }
  }
  choose((row, { amount }) => amountOf(row.amount) === amount)
  choose(() => true)
  return taken
}
