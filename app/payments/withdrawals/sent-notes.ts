import type { CmsWithdrawal } from '@bridge/server'
import { companyKey, todayInKorea } from '@/core'
import { toBankDate } from './bank-days'

/**
 * What a server's list may not tell of a member's money: an order of which nobody has said what became of it, and a
 * withdrawal that was drawn before its record was deleted. Kept on this computer until its month is over; it names nobody.
 */
interface SentNote {
  memberId: string
  /** "YYYY-MM-DD" */
  withdrawDate: string
  reqAmt: number
  /** Withdrawals that were there before: another one that says the same is the one that was sent. */
  known: readonly string[]
  /** Its record was deleted. */
  isDrawn?: boolean
}

const store = () => `cmsWithdrawals_${companyKey()}`

function read(): SentNote[] {
  const month = todayInKorea().slice(0, 7)
  const notes = JSON.parse(localStorage.getItem(store()) ?? '[]') as SentNote[]
  return notes.filter(({ withdrawDate }) => withdrawDate.slice(0, 7) >= month)
}
const write = (notes: readonly SentNote[]) => localStorage.setItem(store(), JSON.stringify(notes))

/** Stores the note; the result removes it again, and leaves an equal one of an earlier try. */
export function keepNote(note: SentNote): () => void {
  const text = JSON.stringify(note)
  write([...read(), note])
  return () => {
    const notes = read()
    const mine = notes.findLastIndex((one) => JSON.stringify(one) === text)
    write(notes.filter((_, at) => at !== mine))
  }
}

/** What was once unknown has been decided: the member's money is ordered for that month. */
export function forgetUnknown({ memberId, withdrawDate }: Pick<SentNote, 'memberId' | 'withdrawDate'>): void {
  const month = withdrawDate.slice(0, 7)
  const isIt = (note: SentNote) =>
    !note.isDrawn && note.memberId === memberId && note.withdrawDate.startsWith(month)
  write(read().filter((note) => !isIt(note)))
}

/** Those of a month that do not stand in the server's list after all. */
export function notesBeside(listed: readonly CmsWithdrawal[], month: string): SentNote[] {
  const isListed = ({ memberId, withdrawDate, reqAmt, known, isDrawn }: SentNote) =>
    listed.some(
      (one) =>
        !!one.is_deleted === !!isDrawn &&
        one.member_id === memberId &&
        one.withdraw_date === toBankDate(withdrawDate) &&
        Number(one.req_amt) === reqAmt &&
        !known.includes(one.message_no),
    )
  return read().filter((note) => note.withdrawDate.startsWith(month) && !isListed(note))
}
