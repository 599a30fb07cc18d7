/*
 * Gives each virtual account path a retry policy: a fixed word, or a function that looks up on the
 * server what the write would have left behind. Such a function takes the fields that were sent
 * and returns one key per matching record, so that the effect of a write shows as a different list
 * of keys.
 */
import { digitsOf } from '../../text/digits'
import type { VirtualAccountIssueRequest, VirtualAccountRecord } from '@bridge/server'
import { sendRequest } from '../send-request'
import { matches } from './compare-records'
import type { RetryPolicies } from './retry-policy'

const silent = { silent: true }
/**
 * So wide a range keeps old and future requests in the list; a narrower one could hide a match.
 */
const always = { sdate: '1999-01-01', edate: '2099-01-01', status: '전체' }

type Sent = VirtualAccountIssueRequest & { company: string }
/** Finds requests for the same payment by the same customer. `keyOf` returns fields that a repetition changes. */
const findRequests = (keyOf: (row: VirtualAccountRecord) => unknown[]) => async (sent: Sent) => {
  const { cusnm, mobile, payitemnm, payamt, company } = sent
  const { data } = await sendRequest(
    'POST /virtualaccount/getlist',
    { ...always, search: cusnm.trim(), company },
    silent,
  )
  // The search only preselects; this decides. Amounts are compared as numbers, so '50000' matches
  // 50000, but '50,000' becomes NaN and matches nothing.
  return data
    .filter(
      (row) =>
        row.CUSNM?.trim() === cusnm.trim() &&
        digitsOf(row.MOBILENO) === digitsOf(mobile) &&
        row.PAYITEMNM === payitemnm &&
        Number(row.PAYITEMAMT) === Number(payamt),
    )
    .map((row) => keyOf(row).join(' '))
}
/**
 * A missing or empty code is not yet a failure: '' and 'D000' give false, other codes true.
 */
const hasFailed = ({ RESULTCD }: VirtualAccountRecord) => Boolean(RESULTCD) && RESULTCD !== 'D000'

export const virtualAccountWrites = {
  'POST /virtualaccount/getlist': 'read',
  'POST /virtualaccount/getacc': 'read',
  'POST /virtualaccount/search_customer': 'read',
  'POST /virtualaccount/mobile_check': 'read',
  'POST /virtualaccount/create': findRequests(({ REGSEQ, TRNO }) => [REGSEQ ?? TRNO]),
  'POST /virtualaccount/resend': findRequests(({ REGSEQ, send_count }) => [REGSEQ, send_count]),
  'POST /virtualaccount/resend_and_recreate': findRequests((row) => [
    row.REGSEQ,
    row.VANO,
    row.send_count,
    hasFailed(row),
  ]),
  'POST /virtualaccount/delete': 'delete',
  'POST /virtualaccount/comments': async ({ vkey, company, txt, user_name }) => {
    const { data } = await sendRequest('GET /virtualaccount/comments', { vkey, company }, silent)
    // Ids keep two equal comments of one user apart.
    return (data ?? []).filter(matches({ txt, user_name })).map(({ id }) => id)
  },
  /** Only the response contains the result for each row. A second upload reports the existing ones. */
  'POST /virtualaccount/upload': 'manual',
  'POST /downloadVirtualExcel': 'read',
} satisfies RetryPolicies
