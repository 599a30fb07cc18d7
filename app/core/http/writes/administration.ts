import { digitsOf } from '../../digits'
import { ask } from '../ask'
import { says } from './alike'
import type { Writes } from './line'

const silent = { silent: true }

/** The company's own house: people, papers, shares and services. */
export const administrationWrites = {
  'POST /addManager': async ({ userId, name }) => {
    const { data } = await ask('GET /getManagers', {}, silent)
    return data.filter((one) => one.userId === userId && one.name === name).map(({ id }) => id)
  },
  /** Takes the place of the earlier picture. */
  'POST /uploadCompanyImage': 'again',
  'POST /uploadAssistiveDocument': async ({ file }) => {
    const { data } = await ask('GET /getAssistiveDocuments/:companykey', {}, silent)
    return data.filter(({ original_name }) => original_name === file.name).map(({ key }) => key)
  },
  'POST /deleteAssistiveDocument': 'removes',

  /** A request that waits already is told so. */
  'POST /registerSharedCompany': 'again',
  // Each takes the request off the list.
  'POST /approveShareRequest': 'removes',
  'POST /rejectShareRequest': 'removes',
  'POST /deleteShareRequest': 'removes',

  /** The first password is told once, in its answer. */
  'POST /registerCompany': 'tell',
  /** Who has it stands in the window that grants it. */
  'POST /registerCompanyFeature': 'tell',
  'POST /virtualaccount/remind_config': 'again',

  'POST /announcements': async ({ title, content, type }) => {
    const { data } = await ask('GET /announcements', { page: 1, limit: 100, type, search: title }, silent)
    return data.announcements.filter(says({ title, content })).map(({ id }) => id!)
  },
  'POST /partner/orders/:num/depositCheck': 'again',

  /** A company has one connection to each service. */
  'POST /registerApi': 'again',
  'POST /popbill/checkConnection': 'reads',
  'POST /barobill/CheckCorpIsMember': 'reads',
  'POST /barobill/GetCorpMemberContacts': 'reads',
  'POST /barobill/saveBarobillConnection': 'again',
  'POST /barobill/RegistCorp': 'tell',
  'POST /barobill/AddUserToCorp': 'tell',
  'POST /barobill/RegistBankAccountEx': async ({ bankAccountNum }) => {
    const { data } = await ask('GET /barobill/getBarobillAccounts', {}, silent)
    return data
      .filter(({ account_no }) => digitsOf(account_no) === digitsOf(bankAccountNum))
      .map(({ account_no }) => account_no)
  },
} satisfies Writes
