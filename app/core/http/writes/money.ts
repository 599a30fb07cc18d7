import type { DepositFields } from '@bridge/server'
import { ask } from '../ask'
import { says } from './alike'
import type { Writes } from './line'

const silent = { silent: true }
const readLedger = async () => (await ask('GET /payment/getDeposits', {}, silent)).data ?? []

/** The newest entries that say the same as these, one for each; nothing unless all are there. */
async function stored(entries: readonly DepositFields[]) {
  const ledger = (await readLedger()).sort((one, other) => other.num - one.num)
  const taken = new Set<number>()
  const found = entries.flatMap((entry) => {
    const isIt = says(entry)
    const one = ledger.find((each) => !taken.has(each.num) && isIt(each))
    if (one) taken.add(one.num)
    return one ?? []
  })
  return found.length === entries.length ? found : []
}

/** The company's ledger, and what the bank is to draw. */
export const moneyWrites = {
  'POST /payment/registerDeposit': async (entry) =>
    (await readLedger()).filter(says(entry)).map((data) => ({ key: data.num, reply: { data } })),
  'POST /payment/registerDeposits': async ({ entries }) => {
    const data = await stored(entries)
    return data.length ? [{ key: data.map(({ num }) => num).join(), reply: { data } }] : []
  },

  'POST /barobill/GetPeriodCardApprovalLog': 'reads',
  'POST /barobill/RegistBankAccountLogMemo': 'again',
  'POST /barobill/RegistCardLogMemo': 'again',
} satisfies Writes
