import { ask } from '../ask'
import { indexKeys, matches } from './compare-records'
import type { RetryPolicies } from './retry-policy'

const silent = { silent: true }

/** Whoever works here, for whom, and with whom. */
export const companyWrites = {
  // A session is begun anew where its answer was lost.
  'POST /login': 'read',
  'POST /kakaoLoginCheck': 'read',
  'POST /logout': 'read',
  'POST /switchCompany': 'read',
  'POST /api/superadmin/impersonate': 'read',
  'POST /api/find-id': 'read',
  'POST /api/verify-for-reset': 'read',
  /** Its proof counts once. */
  'POST /api/reset-password': 'manual',

  /** Takes the place of the shop's earlier login. */
  'POST /saveCatalogAccount': 'idempotent',
  /** It sends messages. */
  'POST /notification/check-prescription': 'manual',
  'POST /logCrawlingSkipped': 'manual',

  /** Whoever is known is not registered a second time. */
  'POST /checkAndRegisterRecipient': 'idempotent',
  /** Of namesakes without a number, the one with this telephone and address. */
  'POST /registerRecipient': async ({ name, number, phone1, address }) => {
    const { data } = await ask('GET /searchRecipients', { name, number: number ?? '' }, silent)
    return indexKeys(data.filter(matches({ name, phone1, address })))
  },
  'POST /previewBulkMatch': 'read',
  /** Whoever has become a client is no new customer any more. */
  'POST /executeBulkMatch': {
    isApplied: async ({ orderNums }) => {
      const { newOrders } = await ask('POST /previewBulkMatch', {}, silent)
      return !newOrders.some(({ num }) => orderNums.includes(num))
    },
  },
  'POST /intake/list': 'read',
  'POST /intake/save': async ({ patientName, patientPhone, patientResidentNumber, ...talk }) => {
    const { data } = await ask('POST /intake/list', { limit: 100 }, silent)
    const { isNew, purchaseType, eligibility, documents } = talk
    const customer = { name: patientName, phone: patientPhone, residentNumber: patientResidentNumber }
    return data
      .filter(matches({ ...customer, isNew, purchaseType, eligibility, documents }))
      .map(({ id }) => id)
  },
  'POST /intake/delete/:id': 'delete',
  /** Sent twice, it could remove what has been noted since. */
  'POST /intake/deleteAll': {
    isApplied: async () => !(await ask('POST /intake/list', { limit: 1 }, silent)).data.length,
  },
  /** Colleagues change clients, too: whoever sends them reads and compares once more. */
  'PUT /bulkUpdateRecipients': 'manual',
  /** Sent twice, it would take whoever was registered meanwhile. */
  'DELETE /bulkDeleteNonBenefitRecipients': {
    async isApplied() {
      const anybody = { page: 1, limit: 1, type: '비급여' }
      return !(await ask('GET /getClients/:companykey', anybody, silent)).recipients.length
    },
  },
  /** It turns the star over, so that it is not sent twice. */
  'POST /updateFavorite/:companyId': 'manual',
  'POST /registerClient': async ({ company_name, address, tel }) => {
    const everywhere = { type: '00', area: '000', favorite_filter: 'all', include_stats: false }
    const wanted = { ...everywhere, search: company_name, page: 1, perPage: 100 }
    const { companies } = await ask('GET /getCompany', wanted, silent)
    return companies.filter(matches({ company_name, address, tel })).map(({ num }) => num)
  },
  'POST /addCompanyType': async ({ type_code, type_name }) => {
    const { data } = await ask('GET /getCompanyTypes', {}, silent)
    return data.filter(matches({ type_code, type_name })).map(({ num }) => num)
  },
  /** Sent twice, it could register every row twice. */
  'POST /uploadCompanyExcel': 'manual',
  'POST /uploadRecipientsExcel': 'manual',

  'POST /barobill/GetPeriodBankAccountTransLog': 'read',
  'POST /downloadCareDashboardExcel': 'read',
} satisfies RetryPolicies
