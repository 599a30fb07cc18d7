import { digitsOf } from '@/core/text/digits'
import type { Deposit } from '@/payments'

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
  /** Order id. */
  id: number
  residentNumber: string
  /** The first day on which a deposit can belong to this claim; "" if unknown. */
  since: string
  /** The insurer's share; 0 if it was not entered. */
  amount: number
  /** Deposits that staff have removed from this claim. They never match it again. */
  refusedKeys?: readonly string[]
  /** Not completed yet. A deposit of exactly its amount is reserved for it. */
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
 * Finds the deposit for each claim by the patient's date of birth and the claim's date. A deposit pays one claim. Equal
 * amounts are matched first; of several claims, the oldest comes first.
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
  const isForPatient = ({ remark, time }: Deposit, since: string, birth: string) => {
    const text = remark.replace(/\s/g, '')
    return time.slice(0, 10) >= since && text.includes('보조기기') && text.includes(birth)
  }
  function choose(fits: (claim: ClaimToPay, deposit: Deposit) => boolean) {
    for (const [claim, birth] of waiting) {
      const deposit = [...free].find(
        (one) =>
          (!one.key || !claim.refusedKeys?.includes(one.key)) &&
          fits(claim, one) &&
          isForPatient(one, claim.since, birth),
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

/** A claim stores the key of its deposit, followed by the keys of removed ones. Without a date, all were removed. */
export function keysOf({ deposit_date, deposit_ref_key }: StoredKeys): { own: string; refused: string[] } {
  const keys = (deposit_ref_key ?? '').split(' ').filter(Boolean)
  return deposit_date ? { own: keys[0] ?? '', refused: keys.slice(1) } : { own: '', refused: keys }
}
interface StoredKeys {
  deposit_date?: string | null
  deposit_ref_key?: string | null
}

/** The deposit stored with a claim, or null. */
export function storedDeposit(claim: {
  deposit_date?: string | null
  deposit_amount?: number | string | null
  claim_amount?: number | string | null
}) {
  if (!claim.deposit_date) return null
  const amount = Number(claim.deposit_amount) || 0
  return { state: stateFor(Number(claim.claim_amount) || 0, amount), amount }
}
