import { digitsOf } from '../../digits'
import { ask } from '../ask'
import { says } from './alike'
import type { Writes } from './line'

const silent = { silent: true }

/** Papers, what goes out by the relay, and to whom. */
export const documentWrites = {
  'POST /orderImageUpload/:orderId': async ({ orderId, images, documentType }) => {
    const { data } = await ask('GET /getOrderImage/:orderId', { orderId }, silent)
    return data.images
      .filter(({ fileName, originalname, tag }) => {
        const name = fileName || originalname
        return name === images.name && (!documentType || !tag || tag === documentType)
      })
      .map(({ key, url }) => ({ key, reply: { data: { imageUrls: [{ key, url }] } } }))
  },
  'POST /orderImageDelete': 'removes',
  /** A patient has one. */
  'POST /patient/signature': 'again',

  // Each carries a number that the relay takes once, see `documents/issuing` and `documents/messages`.
  'POST /popbill/taxinvoice/registIssueTaxInvoice': 'tell',
  'POST /popbill/taxinvoice/sendToNTS': 'tell',
  'POST /popbill/taxinvoice/cancelIssue': 'tell',
  'POST /popbill/taxinvoice/bulkSubmit': 'tell',
  'POST /popbill/taxinvoice/processBulkResult': 'tell',
  'POST /popbill/cashbill/registIssueCashReceipt': 'tell',
  'POST /popbill/cashbill/cancelIssue': 'tell',
  'POST /popbill/cashbill/bulkSubmit': 'tell',
  'POST /popbill/cashbill/processBulkResult': 'tell',
  'POST /popbill/statement/registIssueStatement': 'tell',
  'POST /popbill/sms/sendSMS': 'tell',
  'POST /popbill/mms/sendMMS': 'tell',
  'POST /popbill/kakao/sendATS': 'tell',
  'POST /popbill/fax/sendFax': 'tell',

  'POST /popbill/taxinvoice/getInfos': 'reads',
  'POST /popbill/taxinvoice/getMassPrintURL': 'reads',
  'POST /popbill/cashbill/getInfos': 'reads',
  'POST /popbill/statement/getInfos': 'reads',
  'POST /popbill/statement/getMassPrintURL': 'reads',

  'POST /addFaxAddress': async (address) => {
    const { data } = await ask('GET /getFaxAddressBook', {}, silent)
    return data.filter(says(address)).map((entry) => ({ key: entry.id, reply: { data: entry } }))
  },
  /** A number that the book has is left out, so that all of them stand there afterwards. */
  'POST /bulkAddFaxAddress': async ({ entries }) => {
    const { data } = await ask('GET /getFaxAddressBook', {}, silent)
    const known = new Set(data.map(({ fax_number }) => digitsOf(fax_number)))
    const inserted = entries.filter(({ fax_number }) => known.has(digitsOf(fax_number))).length
    const counts = { inserted, skipped: entries.length - inserted }
    return inserted ? [{ key: inserted, reply: { data: counts } }] : []
  },
  'POST /registerBranch': async ({ name, fax }) => {
    const { data } = await ask('GET /getBranch', { query: name }, silent)
    return data
      .filter((branch) => branch.name === name && digitsOf(branch.fax) === digitsOf(fax))
      .map(({ num }) => num)
  },
  'POST /editBranch/:num': 'again',
} satisfies Writes
