/*
 * Joins the order endpoints of the neighbouring modules, the payment routes declared here and one
 * lookup of earlier diabetes lines into the single list `orderRoutes`.
 */
import { inCamelCase, type Route } from '../engine'
import { collectionRoutes } from './collection'
import { orderDocumentRoutes } from './documents'
import { earlierDiabetesLines } from './earlier-lines'
import { orderMemoRoutes } from './memos'
import { orderCoreRoutes } from './orders'
import { partnerOrderRoutes } from './partner-orders'
import { returnAndRepairRoutes } from './returns-and-repairs'
import { splitAndMergeRoutes } from './split-and-merge'
import { statisticsRoutes } from './statistics'

/**
 * Four of these routes only name a table and an action for the engine; the history alone has code.
 * In its spread the later part wins: a key that exists in both spellings keeps the value of the
 * stored row, and `num` comes last so that it equals `id`. The two updates name a single field
 * each in `only`.
 */
const paymentRoutes: Route[] = [
  {
    on: 'GET /getPaymentHistory/:orderId',
    // Some screens read camelCase, others the column names.
    run: ({ records, input }) => ({
      data: records
        .list('order_payments', { order_id: Number(input.order_id) }, { sort: 'id desc' })
        .map((row) => ({ ...inCamelCase(row), ...row, num: row.id })),
    }),
  },
  { on: 'POST /savePaymentHistory', required: ['orderId'], create: 'order_payments' },
  { on: 'POST /updatePaymentStatus/:id', update: 'order_payments', only: ['payment_status'] },
  { on: 'POST /updatePaymentMemo/:id', update: 'order_payments', only: ['memo'] },
  { on: 'DELETE /deletePaymentHistory/:id', remove: 'order_payments' },
]

export const orderRoutes: Route[] = [
  ...orderCoreRoutes,
  ...splitAndMergeRoutes,
  ...collectionRoutes,
  ...returnAndRepairRoutes,
  ...orderDocumentRoutes,
  ...orderMemoRoutes,
  ...paymentRoutes,
  ...partnerOrderRoutes,
  ...statisticsRoutes,
  { on: 'GET /getRecipientDiabetesProducts/:recipientId', run: earlierDiabetesLines },
]
