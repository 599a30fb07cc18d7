/*
 * Checks against the stored members, deposits and withdrawals whether a payment request whose
 * response was lost was carried out. Three readers do the work: `membersWith` serves both
 * registering and changing a member, `findDeposits` one deposit or many, and `withdrawalsOn` both
 * adding and cancelling a withdrawal. Deposits use `findEqual` and so return bare keys without a
 * reply, because an equal entry may be a colleague's.
 */
import type { CmsMember, DepositFields } from '@bridge/server'
import { sendRequest } from '../send-request'
import { matches } from './compare-records'
import type { RetryPolicies } from './retry-policy'

const silent = { silent: true }

interface Sent {
  memberId: string
  memberName: string
  bankCd: string
  accountNo: string
  accountName: string
  idNo: string
}
/** Members registered at the bank with exactly this account. */
async function membersWith(sent: Sent): Promise<CmsMember[]> {
  // Picks the account fields by name, so that others in the request, such as `recipientIds`, do
  // not affect the comparison. `bankCd` is compared as a number below: `matches` would keep '004'
  // as text and find it unequal to 4.
  const { memberId, memberName, bankCd, accountNo, accountName, idNo } = sent
  const isIt = matches({ memberId, memberName, accountNo, accountName, idNo })
  const { data } = await sendRequest('GET /thebill/getCmsMembers', {}, silent)
  return data.filter((member) => isIt(member) && Number(member.bank_cd) === Number(bankCd))
}

/** Numbers of the stored entries that equal one of these. */
async function findDeposits(entries: readonly DepositFields[]) {
  const { data } = await sendRequest('GET /payment/getDeposits', {}, silent)
  // Builds one comparison for each entry. A stored deposit that equals several entries is still
  // returned once, since `some` only asks whether there is one.
  const contents = entries.map(matches)
  return (data ?? []).filter((one) => contents.some((isEqual) => isEqual(one))).map(({ num }) => num)
}

/** Within a day, `message_no` is unique. */
async function withdrawalsOn(day: string) {
  return (await sendRequest('GET /thebill/getCmsWithdrawals', { startDate: day, endDate: day }, silent)).data
}
/**
 * Either status counts as cancelled. The stored value is converted with `Number` before the
 * comparison, so '3' and 3 are the same.
 */
const CANCELLED = [3, 4]

/** Payments, automatic transfers and withdrawals. */
export const paymentWrites = {
  'POST /thebill/registerMember': async (sent) => {
    const requested = sent.recipientIds.length
    return (await membersWith(sent)).map(({ member_id, recipients }) => {
      // The rebuilt reply counts links instead of listing them: 3 sent recipients of which 2 are
      // stored give `requested` 3 and `linked` 2.
      const recipientLink = { requested, linked: recipients?.length ?? 0 }
      return { key: member_id, reply: { data: { recipientLink } } }
    })
  },
  'POST /thebill/modifyMemberInfo': 'idempotent',
  'POST /thebill/modifyMember': { isApplied: async (sent) => (await membersWith(sent)).length > 0 },
  /** A member has one application and one file. */
  'POST /thebill/saveAgreementForm': 'idempotent',
  'POST /thebill/uploadAgreement': 'idempotent',

  'POST /payment/registerDeposit': { findEqual: (entry) => findDeposits([entry]) },
  'POST /payment/registerDeposits': { findEqual: ({ entries }) => findDeposits(entries) },

  'POST /barobill/GetPeriodCardApprovalLog': 'read',
  'POST /barobill/RegistBankAccountLogMemo': 'idempotent',
  'POST /barobill/RegistCardLogMemo': 'idempotent',

  'POST /thebill/registerWithdrawal': async ({ withdrawDate, memberId, reqAmt }) => {
    // The date is not compared here, because the list is already limited to that day.
    const isIt = matches({ memberId, reqAmt })
    return (await withdrawalsOn(withdrawDate))
      .filter(isIt)
      .map(({ message_no: messageNo }) => ({ key: messageNo, reply: { data: { messageNo } } }))
  },
  /** A withdrawal that is no longer listed was not cancelled by this request. */
  'DELETE /thebill/deleteWithdrawal': {
    async isApplied({ withdrawDate, messageNo }) {
      // Reading just this day is what makes `messageNo` sufficient to identify the withdrawal.
      const rows = await withdrawalsOn(withdrawDate)
      return rows.some(
        ({ message_no, status }) => message_no === messageNo && CANCELLED.includes(Number(status)),
      )
    },
  },
} satisfies RetryPolicies
