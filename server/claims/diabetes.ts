/*
 * Creates, lists, changes and deletes the diabetes claims of an order. Only creation has its own
 * logic here; the lists come from shared functions, and the route table describes updates and
 * deletions. Before a deletion, a check refuses claims with issued documents.
 */
import { refuse, writableFields, type Call, type Route, type Row } from '../engine'
import { refuseWithDocuments } from './issued-documents'
import { listByOrder, listPatients } from './by-order'

/** Order entry creates one claim, even if its request is repeated. The claim form adds more with `force_new`. */
function create(call: Call): Row {
  const { records, input } = call
  const order = records.get('orders', input.order_id) ?? refuse(404, '주문을 찾을 수 없습니다.')
  // `force_new` only chooses between adding and updating, so it is taken out before the fields are
  // stored.
  const { force_new, ...fields } = writableFields(call, 'diabetes_claims')
  const where = { order_id: order.num }
  const claim = force_new
    ? records.add('diabetes_claims', { ...fields, ...where })
    : records.save('diabetes_claims', where, fields)
  return { data: { ...claim, diabetesDataId: claim.num }, message: '등록되었습니다.' }
}

export const diabetesRoutes: Route[] = [
  { on: 'GET /diabetesClaimData/:orderId', run: listByOrder('diabetes_claims') },
  { on: 'POST /diabetesClaimData', run: create },
  { on: 'PUT /diabetesClaimData/:num', update: 'diabetes_claims' },
  {
    on: 'DELETE /diabetesClaimData/:num',
    remove: 'diabetes_claims',
    before: refuseWithDocuments('diabetes_claims'),
  },
  { on: 'GET /getAllDiabetesPatients', run: listPatients('diabetes_claims') },
]
