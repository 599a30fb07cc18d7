import {
  isAdministrator,
  refuse,
  serialize,
  without,
  writableFields,
  type Call,
  type Route,
  type Row,
} from '../engine'
import { companyDocumentRoutes } from './documents'
import { knownNamesAfterRename } from './names'
import { provisioningRoutes } from './provisioning'
import { sharingRoutes } from './sharing'

/** Only the operator changes the institution number and the business number. */
const ownFields = [
  'name',
  'ceo_name',
  'company_email',
  'phone',
  'ceo_phone',
  'type',
  'industry',
  'fax',
  'certificate_id',
  'certificate_pw',
  'address',
  'ceo_email',
]

/** Only for administrators: the certificate, and contacts that allow a password reset. */
const privateFields = ['certificate_pw', 'ceo_phone', 'ceo_email']

function companyRecord({ allRecords, company, user }: Call): Row {
  const firm = allRecords.get('companies', company)!
  return { data: isAdministrator(user) ? firm : without(firm, ...privateFields) }
}

function changeCompany(call: Call): Row {
  const { allRecords, company, user } = call
  const firm = allRecords.get('companies', company)!
  const fields = writableFields(call, 'companies', ownFields)
  if ('name' in fields && !String(fields.name ?? '').trim()) refuse(400, '거래처명을 입력해주세요.')
  // Saving another field does not confirm a name that the firm chose itself.
  const isRenamed = user.superadmin && fields.name && fields.name !== firm.name
  const renamed = isRenamed ? { known_names: knownNamesAfterRename(allRecords, firm, fields.name) } : {}
  allRecords.change('companies', company, { ...fields, ...renamed })
  return { message: '회사 정보가 수정되었습니다.' }
}

function connections(call: Call): Row {
  const rows = call.records
    .list('service_connections')
    .map((row) => serialize(call.records, 'service_connections', row))
  if (!isAdministrator(call.user)) for (const row of rows) delete row.thebillApiKey
  return { data: rows }
}

export const companyRoutes: Route[] = [
  { on: 'GET /getCompanyInfo', run: companyRecord },
  { on: 'PUT /updateCompanyInfo', run: changeCompany, for: 'administrators' },
  { on: 'GET /getApiList', run: connections },
  // Registering a service again updates its record: readers use the first one.
  {
    on: 'POST /registerApi',
    required: ['apiType'],
    save: 'service_connections',
    matchBy: ['apiType'],
    for: 'administrators',
  },
  {
    on: 'PUT /updateApi/:id',
    update: 'service_connections',
    // A changed type could create a second record of a service.
    before: ({ sent }) => void delete sent.apiType,
    for: 'administrators',
  },
  { on: 'DELETE /deleteApi/:id', remove: 'service_connections', for: 'administrators' },
  { on: 'GET /getCatalogAccounts', list: 'shop_logins' },
  {
    on: 'POST /saveCatalogAccount',
    required: ['site_id'],
    save: 'shop_logins',
    matchBy: ['site_id'],
    for: 'administrators',
  },
  { on: 'DELETE /deleteCatalogAccount/:num', remove: 'shop_logins', for: 'administrators' },
  ...companyDocumentRoutes,
  ...sharingRoutes,
  ...provisioningRoutes,
]
