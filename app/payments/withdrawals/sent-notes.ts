import type { CmsWithdrawal } from '@bridge/server'
import { companyKey, todayInKorea } from '@/core'
import { toBankDate } from './bank-days'

/**
 * A withdrawal that the server's list may not show: its outcome is unknown, or its record was deleted. Stored on this computer
 * until the end of its month, without names.
 */
interface SentNote {
  memberId: string
  /** "YYYY-MM-DD" */
  withdrawDate: string
  reqAmt: number
  /** `message_no` of all withdrawals from before the request. An equal one with another number is the result of it. */
  known: readonly string[]
  /** Completed, but its record was deleted. */
  isDrawn?: boolean
}

const store = () => `cmsWithdrawals_${companyKey()}`

function read(): SentNote[] {
  const month = todayInKorea().slice(0, 7)
  const notes = JSON.parse(localStorage.getItem(store()) ?? '[]') as SentNote[]
  return notes.filter(({ withdrawDate }) => withdrawDate.slice(0, 7) >= month)
}
const write = (notes: readonly SentNote[]) => localStorage.setItem(store(), JSON.stringify(notes))

/** Stores the note. The returned function deletes it, but not an equal one of an earlier attempt. */
export function saveNote(note: SentNote): () => void {
  const text = JSON.stringify(note)
  write([...read(), note])
  return () => {
    const notes = read()
    const mine = notes.findLastIndex((one) => JSON.stringify(one) === text)
    write(notes.filter((_, at) => at !== mine))
  }
}

/** Call it after a withdrawal was registered: deletes notes of unknown outcomes in its month. */
export function deleteUnknown({ memberId, withdrawDate }: Pick<SentNote, 'memberId' | 'withdrawDate'>): void {
  const month = withdrawDate.slice(0, 7)
  const isIt = (note: SentNote) =>
    !note.isDrawn && note.memberId === memberId && note.withdrawDate.startsWith(month)
  write(read().filter((note) => !isIt(note)))
}

/** Notes of a month ("" for all) that the server's list does not confirm. */
export function unlistedNotes(listed: readonly CmsWithdrawal[], month: string): SentNote[] {
  const isListed = ({ memberId, withdrawDate, reqAmt, known }: SentNote) =>
    listed.some(
      (one) =>
        one.member_id === memberId &&
        one.withdraw_date === toBankDate(withdrawDate) &&
        Number(one.req_amt) === reqAmt &&
        !known.includes(one.message_no),
    )
  return read().filter((note) => note.withdrawDate.startsWith(month) && !isListed(note))
}
