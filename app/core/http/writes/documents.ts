/*
 * Decides how to go on when the response to one of these requests is lost. Fixed rules cover
 * requests that their kind alone settles. The functions read the stored records, keep those equal
 * to what was sent and return their keys, mostly with a reply rebuilt from the stored record in
 * the shape the sender expects. They only read, so a caller can run them before and after a
 * request and take the added key as its result.
 */
import { cleanText } from '@bridge/imports/clean-text'
import { digitsOf } from '../../text/digits'
import { sendRequest } from '../send-request'
import { matches } from './compare-records'
import type { RetryPolicies } from './retry-policy'

const silent = { silent: true }

/** Documents, messages and faxes, and the address books for them. */
export const documentWrites = {
  'POST /orderImageUpload/:orderId': async ({ orderId, images, documentType }) => {
    const { data } = await sendRequest('GET /getOrderImage/:orderId', { orderId }, silent)
    return data.images
      .filter(({ fileName, originalname, tag }) => {
        // `originalname` stands in when `fileName` is missing or empty. Both sides pass through
        // `cleanText`, so the names are compared in the same form.
        const name = cleanText(fileName || originalname || '')
        // The type rules an image out only if both sides have one: an image without a tag still
        // counts when its name fits.
        return name === cleanText(images.name) && (!documentType || !tag || tag === documentType)
      })
      .map(({ key, url }) => ({ key, reply: { data: { imageUrls: [{ key, url }] } } }))
  },
  'POST /orderImageDelete': 'delete',
  /** A patient has one signature. */
  'POST /patient/signature': 'idempotent',

  // The relay accepts the number of each request only once, see `documents/issuing` and `documents/messages`.
  'POST /popbill/taxinvoice/registIssueTaxInvoice': 'numbered',
  'POST /popbill/taxinvoice/sendToNTS': 'numbered',
  'POST /popbill/taxinvoice/cancelIssue': 'numbered',
  'POST /popbill/taxinvoice/bulkSubmit': 'numbered',
  'POST /popbill/taxinvoice/processBulkResult': 'numbered',
  'POST /popbill/cashbill/registIssueCashReceipt': 'numbered',
  'POST /popbill/cashbill/cancelIssue': 'numbered',
  'POST /popbill/cashbill/bulkSubmit': 'numbered',
  'POST /popbill/cashbill/processBulkResult': 'numbered',
  'POST /popbill/statement/registIssueStatement': 'numbered',
  'POST /popbill/sms/sendSMS': 'numbered',
  'POST /popbill/mms/sendMMS': 'numbered',
  'POST /popbill/kakao/sendATS': 'numbered',
  'POST /popbill/fax/sendFax': 'numbered',

  'POST /popbill/taxinvoice/getInfos': 'read',
  'POST /popbill/taxinvoice/getMassPrintURL': 'read',
  'POST /popbill/cashbill/getInfos': 'read',
  'POST /popbill/statement/getInfos': 'read',
  'POST /popbill/statement/getMassPrintURL': 'read',

  'POST /addFaxAddress': async (address) => {
    const { data } = await sendRequest('GET /getFaxAddressBook', {}, silent)
    return data.filter(matches(address)).map((entry) => ({ key: entry.id, reply: { data: entry } }))
  },
  /** Existing numbers are skipped, so afterwards the book contains all of them. */
  'POST /bulkAddFaxAddress': async ({ entries }) => {
    const { data } = await sendRequest('GET /getFaxAddressBook', {}, silent)
    const known = new Set(data.map(({ fax_number }) => digitsOf(fax_number)))
    const inserted = entries.filter(({ fax_number }) => known.has(digitsOf(fax_number))).length
    const counts = { inserted, skipped: entries.length - inserted }
    // The count serves as the key, so it changes as the book gains entries: with 1 of 3 numbers
    // known before and 3 after, the keys are 1 and 3. No known number means no result.
    return inserted ? [{ key: inserted, reply: { data: counts } }] : []
  },
  'POST /registerBranch': async ({ name, fax }) => {
    // The query only narrows the list. The exact name and the fax number, both sides through
    // `digitsOf`, decide.
    const { data } = await sendRequest('GET /getBranch', { query: name }, silent)
    return data
      .filter((branch) => branch.name === name && digitsOf(branch.fax) === digitsOf(fax))
      .map(({ num }) => num)
  },
  'POST /editBranch/:num': 'idempotent',
} satisfies RetryPolicies
