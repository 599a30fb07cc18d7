import { inSnakeCase, refuse, type Call, type Route, type Row } from '../engine'
import { clientOf } from '../effects'
import { changeClient } from '../clients/client'
import { insurerRowRoutes } from './insurer-rows'
import { issuedDocumentRoutes, refuseWithDocuments } from './issued-documents'
import { readingRoutes } from './readings'

/** What the claim forms ask about the customer beside the records. */
function customerFacts({ records }: Call, order?: Row): Row {
  const client = order && clientOf(records, order)
  return {
    recipientExists: Boolean(client),
    recipientCustomerType: client?.sub_type ?? null,
  }
}

/** The records of an order, newest first. */
const ofOrder = (table: string) => (call: Call) => {
  const { records, input } = call
  const order = records.get('orders', input.order_id)
  const data = records.list(table, { order_id: Number(input.order_id) }, { sort: 'num desc' })
  return { data, ...customerFacts(call, order) }
}

function oxygenClaims(call: Call): Row {
  const reply = ofOrder('oxygen_claims')(call)
  const order = call.records.get('orders', call.input.order_id)
  return {
    ...reply,
    rentalStatus: order?.rental_status ?? 0,
    deliveryStatus: order?.delivery_status ?? 0,
    retrievalDate: order?.return_date ?? null,
    deviceTypes: [],
    partialReturns: [],
    ...(reply.data.length || !order
      ? {}
      : { patientInfo: { name: order.name, number: order.number, phone: order.phone1 } }),
  }
}

/** The stage of a record; once all records of an order are complete, the order shows it. */
const setStage = (table: string) => (call: Call) => {
  const { records, input } = call
  const { status, claim_completed_date } = input
  const claim = records.change(table, input.num, { status, claim_completed_date })
  if (!claim) refuse(404, '청구 정보를 찾을 수 없습니다.')
  const siblings = records.list(table, { order_id: claim.order_id })
  const allCompleted = siblings.every((row) => row.status === '청구완료')
  if (allCompleted) records.change('orders', claim.order_id, { claim_display_status: '청구완료' })
  return {
    message: '청구 단계가 변경되었습니다.',
    data: { allCompleted, updatedOrderIds: allCompleted ? [claim.order_id] : [] },
  }
}

function setQualification({ records, input }: Call): Row {
  const { patient_type, sub_type_changed_date } = input
  const order = records.get('orders', input.order_id) ?? refuse(404, '주문을 찾을 수 없습니다.')
  const client = clientOf(records, order)
  if (client) changeClient(records, client.id, { sub_type: patient_type })
  const open = records.list('oxygen_claims', { order_id: order.num, status: { not: '청구완료' } })
  for (const { num } of open) records.change('oxygen_claims', num, { patient_type, sub_type_changed_date })
  return { message: '자격유형이 변경되었습니다.' }
}

const flattenHearing = ({ input }: Call) => {
  Object.assign(input, inSnakeCase(input.hearing ?? {}))
  delete input.hearing
}

const oxygenRoutes: Route[] = [
  { on: 'GET /oxygenClaimData/:orderId', run: oxygenClaims },
  {
    on: 'POST /oxygenClaimData',
    create: 'oxygen_claims',
    after: (_, claim) => ({ data: { ...claim, oxygenDataId: claim.num } }),
  },
  { on: 'PUT /oxygenClaimData/:num', update: 'oxygen_claims' },
  {
    on: 'DELETE /oxygenClaimData/:num',
    remove: 'oxygen_claims',
    before: refuseWithDocuments('oxygen_claims'),
  },
  { on: 'PUT /oxygenClaimStatus/:num', run: setStage('oxygen_claims') },
  {
    on: 'PUT /oxygenClaimPatientType/:num',
    update: 'oxygen_claims',
    only: ['patient_type', 'sub_type_changed_date'],
  },
  { on: 'PUT /recipientPatientType/:orderId', run: setQualification },
  { on: 'POST /oxygenClaimData/updateOxygenNumber', pending: {} },
  { on: 'GET /getOxygenClaimDataById/:num', get: 'oxygen_claims' },
  { on: 'GET /getAllOxygenPatients', list: 'oxygen_claims', sort: 'num desc' },
  { on: 'GET /getClaimOxygenDataList', list: 'oxygen_claims', sort: 'num desc' },
  { on: 'GET /getOxygenTaxDataByPatientInfo', pending: { data: null } },
  { on: 'GET /oxygenSuspension/:orderId', list: 'claim_suspensions', by: ['order_id'], sort: 'num desc' },
  { on: 'POST /oxygenSuspension', create: 'claim_suspensions' },
  { on: 'DELETE /oxygenSuspension/:num', remove: 'claim_suspensions' },
  { on: 'DELETE /oxygenSuspension/all/:orderId', remove: 'claim_suspensions', by: ['order_id'] },
]

const diabetesRoutes: Route[] = [
  { on: 'GET /diabetesClaimData/:orderId', run: ofOrder('diabetes_claims') },
  {
    on: 'POST /diabetesClaimData',
    create: 'diabetes_claims',
    after: (_, claim) => ({ data: { ...claim, diabetesDataId: claim.num } }),
  },
  { on: 'PUT /diabetesClaimData/:num', update: 'diabetes_claims' },
  {
    on: 'DELETE /diabetesClaimData/:num',
    remove: 'diabetes_claims',
    before: refuseWithDocuments('diabetes_claims'),
  },
  { on: 'PUT /diabetesClaimStatus/:num', run: setStage('diabetes_claims') },
  { on: 'GET /getAllDiabetesPatients', list: 'diabetes_claims', sort: 'num desc' },
]

const assistanceRoutes: Route[] = [
  { on: 'GET /assistanceClaimData/:orderId', run: ofOrder('assistance_claims') },
  { on: 'POST /assistanceClaimData', create: 'assistance_claims', before: flattenHearing },
  { on: 'PUT /assistanceClaimData/:num', update: 'assistance_claims', before: flattenHearing },
  { on: 'PUT /assistanceClaimStatus/:num', run: setStage('assistance_claims') },
  { on: 'PUT /assistancePrescriptionData/:orderId', save: 'assistance_claims', by: ['order_id'] },
  { on: 'PUT /assistancePurchaseData/:orderId', save: 'assistance_claims', by: ['order_id'] },
  { on: 'POST /assistanceDeposit', pending: { data: { saved: [], skipped: [] } } },
  { on: 'GET /getAllAssistancePatients', list: 'assistance_claims', sort: 'num desc' },
  { on: 'GET /battery/:orderId', get: 'batteries', by: ['order_id'] },
  { on: 'POST /battery', create: 'batteries' },
  { on: 'PUT /battery/:id', update: 'batteries' },
]

const boardRoutes: Route[] = [
  { on: 'GET /claimReject/:orderId', list: 'claim_rejections', by: ['order_id'], sort: 'num desc' },
  { on: 'POST /claimReject', create: 'claim_rejections' },
  { on: 'POST /claimCrawlResult', pending: {} },
  { on: 'GET /claimGroup', list: 'claim_groups', by: ['group_type'], sort: 'group_id desc' },
  { on: 'POST /claimGroup', create: 'claim_groups' },
  { on: 'DELETE /claimGroup/:groupId', remove: 'claim_groups' },
  { on: 'GET /claimFolder', list: 'claim_folders' },
  { on: 'POST /claimFolder', create: 'claim_folders' },
  { on: 'PUT /claimFolder/:id', update: 'claim_folders', only: ['folder_name'] },
  { on: 'DELETE /claimFolder/:id', remove: 'claim_folders' },
  {
    on: 'GET /automationFailure',
    run: ({ records, input }) => ({
      data: {
        failures: records.list(
          'automation_failures',
          { claim_type: input.claim_type || 'oxygen' },
          { sort: 'num desc' },
        ),
      },
    }),
  },
  {
    on: 'POST /automationFailure',
    create: 'automation_failures',
    after: (_, failure) => ({ data: { ...failure, id: failure.num } }),
  },
  { on: 'DELETE /automationFailure/:num', remove: 'automation_failures' },
  {
    on: 'DELETE /automationFailure',
    run: ({ records, input }) => {
      records.remove('automation_failures', { claim_type: input.claim_type || 'oxygen' })
      return { message: '삭제되었습니다.' }
    },
  },
]

export const claimRoutes: Route[] = [
  ...oxygenRoutes,
  ...diabetesRoutes,
  ...assistanceRoutes,
  ...boardRoutes,
  ...issuedDocumentRoutes,
  ...insurerRowRoutes,
  ...readingRoutes,
]
