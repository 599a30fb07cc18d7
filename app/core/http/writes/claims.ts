import { sendRequest } from '../send-request'
import { matches } from './compare-records'
import type { RetryPolicies } from './retry-policy'

const silent = { silent: true }

/** Claims of all types with their stages, folders and runs, and the insurer's data on them. */
export const claimWrites = {
  'POST /oxygenClaimData': async ({ orderId, ...claim }) => {
    const { data } = await sendRequest('GET /oxygenClaimData/:orderId', { orderId }, silent)
    return data
      .filter(matches(claim))
      .map(({ num }) => ({ key: num, reply: { data: { oxygenDataId: num } } }))
  },
  'POST /diabetesClaimData': async ({ orderId, ...claim }) => {
    const { data } = await sendRequest('GET /diabetesClaimData/:orderId', { orderId }, silent)
    return data
      .filter(matches(claim))
      .map(({ num }) => ({ key: num, reply: { data: { diabetesDataId: num } } }))
  },
  'POST /assistanceClaimData': async ({ orderId, hearing: _, ...claim }) => {
    const { data } = await sendRequest('GET /assistanceClaimData/:orderId', { orderId }, silent)
    return data.filter(matches(claim)).map(({ num }) => ({ key: num, reply: { data: { num } } }))
  },
  // Colleagues edit them, too, so callers use `saveCompared`.
  'PUT /oxygenClaimData/:num': 'manual',
  'PUT /diabetesClaimData/:num': 'manual',
  'PUT /assistanceClaimData/:num': 'manual',
  'POST /processOcr': 'read',
  'POST /diabetesAnalyzePrescription': 'read',
  'POST /assistanceAnalyzeImage': 'read',
  'POST /oxygenSuspension': async ({ orderId, action, actionDate, reason, category }) => {
    const { data } = await sendRequest('GET /oxygenSuspension/:orderId', { orderId }, silent)
    return data.filter(matches({ action, actionDate, reason, category })).map(({ num }) => num)
  },
  /** An order has one battery. */
  'POST /battery': async ({ orderId }) => {
    const { data } = await sendRequest('GET /battery/:orderId', { orderId }, silent)
    return data ? [{ key: data.id, reply: { data } }] : []
  },
  /** A retry would report deposits that the first try has saved as skipped. */
  'POST /assistanceDeposit': 'manual',

  'POST /claimCrawlResult': 'idempotent',
  'POST /automationFailure': async ({ claimType, patientId, failureStep, failureReason }) => {
    const { data } = await sendRequest('GET /automationFailure', { claimType }, silent)
    return (data.failures ?? [])
      .filter(matches({ patientId, failureStep, failureReason }))
      .map(({ num }) => ({ key: num, reply: { data: { id: num } } }))
  },

  /** Adding a claim twice has no effect. */
  'POST /claimGroup': 'idempotent',
  'POST /claimFolder': async ({ folderName, parentId }) => {
    const { data } = await sendRequest('GET /claimFolder', {}, silent)
    return data
      .filter(matches({ folderName, parentId }))
      .map((folder) => ({ key: folder.id, reply: { data: folder } }))
  },

  /** Replaces the rows stored for the same days. */
  'POST /saveCrawledClaims': 'idempotent',
  'POST /saveMonthlyNhisAmount': 'idempotent',
} satisfies RetryPolicies
