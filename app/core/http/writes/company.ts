import { sendRequest } from '../send-request'
import { indexKeys, matches } from './compare-records'
import type { RetryPolicies } from './retry-policy'

const silent = { silent: true }

/** Sessions, clients, consultations and partner institutions. */
export const companyWrites = {
  // After a lost response the user starts a new session.
  'POST /login': 'read',
  'POST /kakaoLoginCheck': 'read',
  'POST /logout': 'read',
  'POST /switchCompany': 'read',
  'POST /api/superadmin/impersonate': 'read',
  'POST /api/find-id': 'read',
  'POST /api/verify-for-reset': 'read',
  /** The proof is valid only once. */
  'POST /api/reset-password': 'manual',

  /** Replaces the earlier login for the shop. */
  'POST /saveCatalogAccount': 'idempotent',
  /** Sends messages to patients. */
  'POST /notification/check-prescription': 'manual',
  'POST /logCrawlingSkipped': 'manual',

  /** Existing clients are not registered again. */
  'POST /checkAndRegisterRecipient': 'idempotent',
  /** Clients with the same name and no number are distinguished by phone number and address. */
  'POST /registerRecipient': async ({ name, number, phone1, address }) => {
    const { data } = await sendRequest('GET /searchRecipients', { name, number: number ?? '' }, silent)
    return indexKeys(data.filter(matches({ name, phone1, address })))
  },
  'POST /previewBulkMatch': 'read',
  /** Registered customers are no longer listed as new. */
  'POST /executeBulkMatch': {
    isApplied: async ({ orderNums }) => {
      const { newOrders } = await sendRequest('POST /previewBulkMatch', {}, silent)
      return !newOrders.some(({ num }) => orderNums.includes(num))
    },
  },
  'POST /intake/list': 'read',
  'POST /intake/save': async ({ patientName, patientPhone, patientResidentNumber, ...talk }) => {
    const { data } = await sendRequest('POST /intake/list', { limit: 100 }, silent)
    const { isNew, purchaseType, eligibility, documents } = talk
    const customer = { name: patientName, phone: patientPhone, residentNumber: patientResidentNumber }
    return data
      .filter(matches({ ...customer, isNew, purchaseType, eligibility, documents }))
      .map(({ id }) => id)
  },
  'POST /intake/delete/:id': 'delete',
  /** A retry could delete consultations added since. */
  'POST /intake/deleteAll': {
    isApplied: async () => !(await sendRequest('POST /intake/list', { limit: 1 }, silent)).data.length,
  },
  /** Colleagues edit clients, too, so callers read and compare again before a retry. */
  'PUT /bulkUpdateRecipients': 'manual',
  /** A retry would also delete clients registered since. */
  'DELETE /bulkDeleteNonBenefitRecipients': {
    async isApplied() {
      const anybody = { page: 1, limit: 1, type: '비급여' }
      return !(await sendRequest('GET /getClients/:companykey', anybody, silent)).recipients.length
    },
  },
  /** Toggles the favourite, so it must not be sent twice. */
  'POST /updateFavorite/:companyId': 'manual',
  'POST /registerClient': async ({ company_name, address, tel }) => {
    const everywhere = { type: '00', area: '000', favorite_filter: 'all', include_stats: false }
    const wanted = { ...everywhere, search: company_name, page: 1, perPage: 100 }
    const { companies } = await sendRequest('GET /getCompany', wanted, silent)
    return companies.filter(matches({ company_name, address, tel })).map(({ num }) => num)
  },
  'POST /addCompanyType': async ({ type_code, type_name }) => {
    const { data } = await sendRequest('GET /getCompanyTypes', {}, silent)
    return data.filter(matches({ type_code, type_name })).map(({ num }) => num)
  },
  /** A retry could register every row twice. */
  'POST /uploadCompanyExcel': 'manual',
  'POST /uploadRecipientsExcel': 'manual',

  'POST /barobill/GetPeriodBankAccountTransLog': 'read',
  'POST /downloadCareDashboardExcel': 'read',
} satisfies RetryPolicies
