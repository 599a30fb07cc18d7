import { cleanText } from '@bridge/imports/clean-text'
import { digitsOf } from '../../text/digits'
import { sendRequest } from '../send-request'
import { matches } from './compare-records'
import type { RetryPolicies } from './retry-policy'

const silent = { silent: true }

/** The company's staff, documents, shares and external services. */
export const administrationWrites = {
  'POST /addManager': async ({ userId, name }) => {
    const { data } = await sendRequest('GET /getManagers', {}, silent)
    return data.filter((one) => one.userId === userId && one.name === name).map(({ id }) => id)
  },
  /** Replaces the earlier image. */
  'POST /uploadCompanyImage': 'idempotent',
  'POST /uploadAssistiveDocument': async ({ file }) => {
    const { data } = await sendRequest('GET /getAssistiveDocuments/:companykey', {}, silent)
    const name = cleanText(file.name)
    return data.filter(({ original_name }) => cleanText(original_name ?? '') === name).map(({ key }) => key)
  },
  'POST /deleteAssistiveDocument': 'delete',

  /** The response reports a request that is already pending. */
  'POST /registerSharedCompany': 'idempotent',
  // Each removes the request from the list.
  'POST /approveShareRequest': 'delete',
  'POST /rejectShareRequest': 'delete',
  'POST /deleteShareRequest': 'delete',

  /** Only the response contains the initial password. */
  'POST /registerCompany': 'manual',
  /** The dialog that grants it shows who has it. */
  'POST /registerCompanyFeature': 'manual',
  'POST /virtualaccount/remind_config': 'idempotent',

  'POST /announcements': async ({ title, content, type }) => {
    const { data } = await sendRequest(
      'GET /announcements',
      { page: 1, limit: 100, type, search: title },
      silent,
    )
    return data.announcements.filter(matches({ title, content })).map(({ id }) => id!)
  },
  'POST /partner/orders/:num/depositCheck': 'idempotent',

  /** A company has one connection to each service. */
  'POST /registerApi': 'idempotent',
  'POST /popbill/checkConnection': 'read',
  'POST /barobill/CheckCorpIsMember': 'read',
  'POST /barobill/GetCorpMemberContacts': 'read',
  'POST /barobill/saveBarobillConnection': 'idempotent',
  'POST /barobill/RegistCorp': 'manual',
  'POST /barobill/AddUserToCorp': 'manual',
  'POST /barobill/RegistBankAccountEx': async ({ bankAccountNum }) => {
    const { data } = await sendRequest('GET /barobill/getBarobillAccounts', {}, silent)
    return data
      .filter(({ account_no }) => digitsOf(account_no) === digitsOf(bankAccountNum))
      .map(({ account_no }) => account_no)
  },
} satisfies RetryPolicies
