import { digitsOf } from '@/core/text/digits'
import type { Deposit } from '@/payments'

/** Whether the insurer has paid a claim for a device, as boards show it. */
export const DEPOSIT_STATES = {
  PAID: '입금',
  MISMATCH: '금액 상이',
  UNPAID: '미입금',
  UNKNOWN: '확인 불가',
  CHECKING: '확인 중',
  NONE: '-',
} as const
export type DepositState = (typeof DEPOSIT_STATES)[keyof typeof DEPOSIT_STATES]

export const isDepositPaid = (state: DepositState): boolean =>
  state === DEPOSIT_STATES.PAID || state === DEPOSIT_STATES.MISMATCH

interface ClaimToPay {
  /** The order. */
  id: number
  residentNumber: string
  /** The day from which a deposit can be this claim's, "" when nobody knows. */
  since: string
  /** The insurer's share; 0 when none was entered. */
  amount: number
  /** The deposits that staff have taken from it: none of them comes back. */
  refusedKeys?: readonly string[]
  /** Not sent to the insurer yet, as far as we know: a deposit over its very amount is kept for it. */
  isOpen?: boolean
}

export interface DepositMatch {
  state: DepositState
  deposit: Deposit | null
}

export const birthOf = ({ residentNumber }: Pick<ClaimToPay, 'residentNumber'>): string =>
  digitsOf(residentNumber).slice(0, 6)

const stateFor = (amount: number, paid: number): DepositState =>
  !amount || amount === paid ? DEPOSIT_STATES.PAID : DEPOSIT_STATES.MISMATCH

/**
 * Which deposit has paid which claim: it bears the patient's date of birth and came on the claim's day or later. Each
 * serves one claim. Older claims choose first, but a deposit that fits a claim to the won is kept for that one.
 */
export function matchDeviceDeposits(
  claims: readonly ClaimToPay[],
  deposits: readonly Deposit[],
  usedKeys: ReadonlySet<string> = new Set(),
): Map<number, DepositMatch> {
  const free = new Set(
    deposits
      .filter(({ key }) => !key || !usedKeys.has(key))
      .sort((one, other) => one.time.localeCompare(other.time)),
  )
  const matches = new Map<number, DepositMatch>()
  const waiting = new Map<ClaimToPay, string>()
  for (const claim of [...claims].sort((one, other) => one.since.localeCompare(other.since))) {
    const birth = birthOf(claim)
    const isKnown = birth.length === 6 && claim.since
    matches.set(claim.id, { state: isKnown ? DEPOSIT_STATES.UNPAID : DEPOSIT_STATES.UNKNOWN, deposit: null })
    if (isKnown) waiting.set(claim, birth)
  }
  const isHis = ({ remark, time }: Deposit, since: string, birth: string) => {
    const text = remark.replace(/\s/g, '')
    return time.slice(0, 10) >= since && text.includes('보조기기') && text.includes(birth)
  }
  function choose(fits: (claim: ClaimToPay, deposit: Deposit) => boolean) {
    for (const [claim, birth] of waiting) {
      const deposit = [...free].find(
        (one) =>
          (!one.key || !claim.refusedKeys?.includes(one.key)) &&
          fits(claim, one) &&
          isHis(one, claim.since, birth),
      )
      if (!deposit) continue
      free.delete(deposit)
      waiting.delete(claim)
      matches.set(claim.id, { state: stateFor(claim.amount, deposit.amount), deposit })
    }
  }
  const fitsExactly = (claim: ClaimToPay, deposit: Deposit) => claim.amount === deposit.amount
  choose((claim, deposit) => !claim.isOpen && fitsExactly(claim, deposit))
  choose(fitsExactly)
  choose(({ isOpen }) => !isOpen)
  for (const { id, isOpen } of claims) if (isOpen) matches.delete(id)
  return matches
}

/**
 * A claim keeps the key of its deposit, and behind it those that staff have taken from it; without a day all of them were.
 */
export function keysOf({ deposit_date, deposit_ref_key }: StoredKeys): { own: string; refused: string[] } {
  const keys = (deposit_ref_key ?? '').split(' ').filter(Boolean)
  return deposit_date ? { own: keys[0] ?? '', refused: keys.slice(1) } : { own: '', refused: keys }
}
interface StoredKeys {
  deposit_date?: string | null
  deposit_ref_key?: string | null
}

/** What is stored with a claim that was paid; null when nothing is. */
export function storedDeposit(claim: {
  deposit_date?: string | null
  deposit_amount?: number | string | null
  claim_amount?: number | string | null
}) {
  if (!claim.deposit_date) return null
  const amount = Number(claim.deposit_amount) || 0
  return { state: stateFor(Number(claim.claim_amount) || 0, amount), amount }
}
