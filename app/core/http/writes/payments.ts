import type { CmsMember, DepositFields } from '@bridge/server'
import { ask } from '../ask'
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
  const { memberId, memberName, bankCd, accountNo, accountName, idNo } = sent
  const isIt = matches({ memberId, memberName, accountNo, accountName, idNo })
  const { data } = await ask('GET /thebill/getCmsMembers', {}, silent)
  return data.filter((member) => isIt(member) && Number(member.bank_cd) === Number(bankCd))
}

const readLedger = async () => (await ask('GET /payment/getDeposits', {}, silent)).data ?? []

/** The newest stored entry for each of these, or nothing unless all are stored. */
async function stored(entries: readonly DepositFields[]) {
  const ledger = (await readLedger()).sort((one, other) => other.num - one.num)
  const taken = new Set<number>()
  const found = entries.flatMap((entry) => {
    const isIt = matches(entry)
    const one = ledger.find((each) => !taken.has(each.num) && isIt(each))
    if (one) taken.add(one.num)
    return one ?? []
  })
  return found.length === entries.length ? found : []
}

/** Within a day, `message_no` is unique. */
async function withdrawalsOn(day: string) {
  return (await ask('GET /thebill/getCmsWithdrawals', { startDate: day, endDate: day }, silent)).data ?? []
}
const CANCELLED = [3, 4]

/** Payments, automatic transfers and withdrawals. */
export const paymentWrites = {
  'POST /thebill/registerMember': async (sent) => {
    const requested = sent.recipientIds.length
    return (await membersWith(sent)).map(({ member_id, recipients }) => {
      const recipientLink = { requested, linked: recipients?.length ?? 0 }
      return { key: member_id, reply: { data: { recipientLink } } }
    })
  },
  'POST /thebill/modifyMemberInfo': 'idempotent',
  'POST /thebill/modifyMember': { isApplied: async (sent) => (await membersWith(sent)).length > 0 },
  /** A member has one application and one file. */
  'POST /thebill/saveAgreementForm': 'idempotent',
  'POST /thebill/uploadAgreement': 'idempotent',

  'POST /payment/registerDeposit': async (entry) =>
    (await readLedger()).filter(matches(entry)).map((data) => ({ key: data.num, reply: { data } })),
  'POST /payment/registerDeposits': async ({ entries }) => {
    const data = await stored(entries)
    return data.length ? [{ key: data.map(({ num }) => num).join(), reply: { data } }] : []
  },

  'POST /barobill/GetPeriodCardApprovalLog': 'read',
  'POST /barobill/RegistBankAccountLogMemo': 'idempotent',
  'POST /barobill/RegistCardLogMemo': 'idempotent',

  'POST /thebill/registerWithdrawal': async ({ withdrawDate, memberId, reqAmt }) => {
    const isIt = matches({ memberId, reqAmt })
    return (await withdrawalsOn(withdrawDate))
      .filter(isIt)
      .map(({ message_no: messageNo }) => ({ key: messageNo, reply: { data: { messageNo } } }))
  },
  /** A withdrawal that is no longer listed was not cancelled by this request. */
  'DELETE /thebill/deleteWithdrawal': {
    async isApplied({ withdrawDate, messageNo }) {
      const rows = await withdrawalsOn(withdrawDate)
      return rows.some(
        ({ message_no, status }) => message_no === messageNo && CANCELLED.includes(Number(status)),
      )
    },
  },
} satisfies RetryPolicies
