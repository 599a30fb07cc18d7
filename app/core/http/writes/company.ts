import { ask } from '../ask'
import { counted, says } from './alike'
import type { Writes } from './line'

const silent = { silent: true }

/** Whoever works here, for whom, and with whom. */
export const companyWrites = {
  // A session is begun anew where its answer was lost.
  'POST /login': 'reads',
  'POST /kakaoLoginCheck': 'reads',
  'POST /logout': 'reads',
  'POST /switchCompany': 'reads',
  'POST /api/superadmin/impersonate': 'reads',
  'POST /api/find-id': 'reads',
  'POST /api/verify-for-reset': 'reads',
  /** Its proof counts once. */
  'POST /api/reset-password': 'tell',

  /** Takes the place of the shop's earlier login. */
  'POST /saveCatalogAccount': 'again',
  /** It sends messages. */
  'POST /notification/check-prescription': 'tell',
  'POST /logCrawlingSkipped': 'tell',

  /** Whoever is known is not registered a second time. */
  'POST /checkAndRegisterRecipient': 'again',
  /** Of namesakes without a number, the one with this telephone and address. */
  'POST /registerRecipient': async ({ name, number, phone1, address }) => {
    const { data } = await ask('GET /searchRecipients', { name, number: number ?? '' }, silent)
    return counted(data.filter(says({ name, phone1, address })))
  },
  'POST /previewBulkMatch': 'reads',
  /** Whoever has become a client is no new customer any more. */
  'POST /executeBulkMatch': {
    isSo: async ({ orderNums }) => {
      const { newOrders } = await ask('POST /previewBulkMatch', {}, silent)
      return !newOrders.some(({ num }) => orderNums.includes(num))
    },
  },
  'POST /intake/list': 'reads',
  'POST /intake/save': async ({ patientName, patientPhone, patientResidentNumber, ...talk }) => {
    const { data } = await ask('POST /intake/list', { limit: 100 }, silent)
    const { isNew, purchaseType, eligibility, documents } = talk
    const customer = { name: patientName, phone: patientPhone, residentNumber: patientResidentNumber }
    return data.filter(says({ ...customer, isNew, purchaseType, eligibility, documents })).map(({ id }) => id)
  },
  'POST /intake/delete/:id': 'removes',
  /** Sent twice, it could remove what has been noted since. */
  'POST /intake/deleteAll': {
    isSo: async () => !(await ask('POST /intake/list', { limit: 1 }, silent)).data.length,
  },
  /** Colleagues change clients, too: whoever sends them reads and compares once more. */
  'PUT /bulkUpdateRecipients': 'tell',
  /** Sent twice, it would take whoever was registered meanwhile. */
  'DELETE /bulkDeleteNonBenefitRecipients': {
    async isSo() {
      const anybody = { page: 1, limit: 1, type: '비급여' }
      return !(await ask('GET /getClients/:companykey', anybody, silent)).recipients.length
    },
  },
  /** It turns the star over, so that it is not sent twice. */
  'POST /updateFavorite/:companyId': 'tell',
  'POST /registerClient': async ({ company_name, address, tel }) => {
    const everywhere = { type: '00', area: '000', favorite_filter: 'all', include_stats: false }
    const wanted = { ...everywhere, search: company_name, page: 1, perPage: 100 }
    const { companies } = await ask('GET /getCompany', wanted, silent)
    return companies.filter(says({ company_name, address, tel })).map(({ num }) => num)
  },
  'POST /addCompanyType': async ({ type_code, type_name }) => {
    const { data } = await ask('GET /getCompanyTypes', {}, silent)
    return data.filter(says({ type_code, type_name })).map(({ num }) => num)
  },
  /** Sent twice, it could register every row twice. */
  'POST /uploadCompanyExcel': 'tell',
  'POST /uploadRecipientsExcel': 'tell',

  'POST /barobill/GetPeriodBankAccountTransLog': 'reads',
  'POST /downloadCareDashboardExcel': 'reads',
} satisfies Writes
