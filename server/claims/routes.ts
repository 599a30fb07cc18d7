/*
 * Joins the routes of the claim modules into one list and adds those for rejections and automation
 * failures. Rejections need no code of their own, as their routes just name a table, while
 * failures are also listed and deleted by kind.
 */
import type { Call, Route } from '../engine'
import { assistanceRoutes } from './assistance'
import { diabetesRoutes } from './diabetes'
import { claimGroupRoutes } from './groups'
import { insurerRowRoutes } from './insurer-rows'
import { issuedDocumentRoutes } from './issued-documents'
import { oxygenRoutes } from './oxygen'
import { ocrRoutes } from './ocr'
import { stageRoutes } from './stages'

const failures = 'automation_failures'

/** Requests without a kind mean oxygen. */
const kindOf = ({ input }: Call) => ({ claim_type: input.claim_type || 'oxygen' })

const failureRoutes: Route[] = [
  {
    on: 'GET /automationFailure',
    // Listing and bulk deletion share `kindOf`, so a request without a kind touches oxygen
    // failures and leaves the other kinds alone.
    run: (call) => ({ data: { failures: call.records.list(failures, kindOf(call), { sort: 'num desc' }) } }),
  },
  {
    on: 'POST /automationFailure',
    required: ['patientName'],
    create: failures,
    // The reply repeats the key `num` as `id`.
    after: (_, failure) => ({ data: { ...failure, id: failure.num } }),
  },
  { on: 'DELETE /automationFailure/:num', remove: failures },
  {
    on: 'DELETE /automationFailure',
    // Removes the failures of one kind together and reports the result of the removal as
    // `affectedRows`.
    run: (call) => ({
      affectedRows: call.records.remove(failures, kindOf(call)),
      message: '삭제되었습니다.',
    }),
  },
]

export const claimRoutes: Route[] = [
  ...oxygenRoutes,
  ...diabetesRoutes,
  ...assistanceRoutes,
  ...stageRoutes,
  ...claimGroupRoutes,
  { on: 'GET /claimReject/:orderId', list: 'claim_rejections', matchBy: ['order_id'], sort: 'num desc' },
  { on: 'POST /claimReject', required: ['orderId'], create: 'claim_rejections' },
  ...failureRoutes,
  ...issuedDocumentRoutes,
  ...insurerRowRoutes,
  ...ocrRoutes,
]
