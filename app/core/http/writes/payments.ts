import type { CmsMember } from '@bridge/server'
import { ask } from '../ask'
import { says } from './alike'
import type { Writes } from './line'

const silent = { silent: true }

interface Sent {
  memberId: string
  memberName: string
  bankCd: string
  accountNo: string
  accountName: string
  idNo: string
}
/** The members who are at the bank with this very account. */
async function membersWith(sent: Sent): Promise<CmsMember[]> {
  const { memberId, memberName, bankCd, accountNo, accountName, idNo } = sent
  const isIt = says({ memberId, memberName, accountNo, accountName, idNo })
  const { data } = await ask('GET /thebill/getCmsMembers', {}, silent)
  return data.filter((member) => isIt(member) && Number(member.bank_cd) === Number(bankCd))
}

/** What customers have paid, and how they are going to. */
export const paymentWrites = {
  'POST /thebill/registerMember': async (sent) => {
    const requested = sent.recipientIds.length
    return (await membersWith(sent)).map(({ member_id, recipients }) => {
      const recipientLink = { requested, linked: recipients?.length ?? 0 }
      return { key: member_id, reply: { data: { recipientLink } } }
    })
  },
  'POST /thebill/modifyMemberInfo': 'again',
  'POST /thebill/modifyMember': { isSo: async (sent) => (await membersWith(sent)).length > 0 },
  /** A member has one application and one file. */
  'POST /thebill/saveAgreementForm': 'again',
  'POST /thebill/uploadAgreement': 'again',
} satisfies Writes
