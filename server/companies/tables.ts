import type { Tables } from '../engine'

export const companyTables: Tables = {
  /** The firms that use the system; `num` is the company key. */
  companies: {
    key: 'num',
    shared: true,
    columns: { name: 'text', ceo_name: 'text', bnum: 'text', cnum: 'text' },
    // Lower numbers are reserved for the operator and the demo firms.
    first: 101,
    defaults: {
      company_email: '',
      phone: '',
      ceo_phone: '',
      ceo_email: '',
      type: '',
      industry: '',
      fax: '',
      address: '',
      certificate_id: '',
      certificate_pw: '',
      status: 200,
    },
    encrypted: ['certificate_pw'],
  },
  company_features: { shared: true, columns: { company: 'integer', feature: 'text' }, indexes: ['company'] },
  /** Two companies, which share data once `status` is "approved". */
  company_shares: {
    key: 'num',
    shared: true,
    columns: { requester: 'integer', target: 'integer', status: 'text' },
  },
  /** Logins of external services (Popbill, Barobill, The Bill). */
  service_connections: {
    columns: { apiType: 'text' },
    names: 'as sent',
    secret: ['barobillPWD'],
    encrypted: ['barobillPWD', 'thebillApiKey'],
  },
  /** Logins of the supplier shops. */
  shop_logins: { key: 'num', columns: { site_id: 'text' }, encrypted: ['login_pw'] },
}
