import type { Row, Tables } from '../engine'

/** Region codes, and the start of addresses in each region. */
const areas: [string, RegExp][] = [
  ['001', /^서울/],
  ['002', /^부산/],
  ['003', /^대구/],
  ['004', /^인천/],
  ['005', /^광주/],
  ['006', /^대전/],
  ['007', /^울산/],
  ['008', /^세종/],
  ['009', /^경기/],
  ['010', /^강원/],
  ['011', /^(충북|충청북)/],
  ['012', /^(충남|충청남)/],
  ['013', /^(전북|전라북)/],
  ['014', /^(전남|전라남)/],
  ['015', /^(경북|경상북)/],
  ['016', /^(경남|경상남)/],
  ['017', /^제주/],
]

const areaOf = ({ address = '' }: Row) =>
  areas.find(([, start]) => start.test(String(address).trim()))?.[0] ?? ''

export const institutionTables: Tables = {
  /** Companies see their own institutions and the operator's, so `companykey` is set explicitly. */
  institutions: {
    key: 'num',
    shared: true,
    columns: { company_id: 'text', company_name: 'text', company_type: 'text', area: 'text' },
    indexes: ['company_id'],
    defaults: {
      address: '',
      tel: '',
      fax: '',
      email: '',
      industry: '',
      company_number: '',
      company_ceo_name: '',
    },
    derived: (row) => ({ area: areaOf(row) }),
  },
  institution_types: {
    key: 'num',
    shared: true,
    columns: { type_code: 'text', type_name: 'text', share: 'integer' },
    defaults: { share: 0 },
  },
  institution_favorites: { columns: { institution: 'integer' } },
  /** Times at which the operator refreshed its list. */
  institution_refreshes: { shared: true },
}
