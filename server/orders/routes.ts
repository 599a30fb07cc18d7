import { inCamelCase, type Route } from '../engine'
import { orderDocumentRoutes } from './documents'
import { orderMemoRoutes } from './memos'
import { orderCoreRoutes } from './orders'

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
  { on: 'POST /savePaymentHistory', create: 'order_payments' },
  { on: 'POST /updatePaymentStatus/:id', update: 'order_payments', only: ['payment_status'] },
  { on: 'POST /updatePaymentMemo/:id', update: 'order_payments', only: ['memo'] },
  { on: 'DELETE /deletePaymentHistory/:id', remove: 'order_payments' },
]

const returnRoutes: Route[] = [
  { on: 'GET /getReturnOrders', list: 'sale_returns', sort: 'return_id desc' },
  { on: 'POST /checkReturnStatus', pending: { hasExistingReturn: false, existingProducts: [] } },
  { on: 'POST /registerReturnOrders', create: 'sale_returns' },
  { on: 'POST /changeReturnOrderStatus', pending: {} },
  { on: 'DELETE /cancelReturnOrder/:returnOrderId', remove: 'sale_returns', by: ['return_order_id'] },
  { on: 'GET /getAsOrders', list: 'after_service_orders', sort: 'as_id desc' },
  { on: 'POST /checkAsStatus', pending: { hasExistingAs: false, existingProducts: [] } },
  { on: 'POST /registerAsOrders', create: 'after_service_orders' },
  { on: 'PUT /updateAsStatus', pending: {} },
  { on: 'DELETE /cancelAsOrder/:asOrderId', remove: 'after_service_orders', by: ['as_order_id'] },
  {
    on: 'GET /checkReturnStatus/:orderId',
    pending: { isReturned: false, returnInfo: null, partialReturns: [] },
  },
  { on: 'POST /registerReturn', pending: {} },
  { on: 'POST /cancelReturnRental', pending: {} },
  { on: 'POST /cancelPartialReturn', pending: {} },
]

const viewRoutes: Route[] = [
  { on: 'GET /partner/companies', pending: { data: [] } },
  {
    on: 'GET /partner/orders',
    pending: {
      data: {
        orders: [],
        pagination: { totalItems: 0, totalPages: 1 },
        summary: {
          wait: 0,
          shipping: 0,
          done: 0,
          canceled: 0,
          canceledAmount: 0,
          totalAmount: 0,
          todayAmount: 0,
          weekAmount: 0,
          monthAmount: 0,
        },
      },
    },
  },
  { on: 'POST /partner/orders/:num/depositCheck', pending: {} },
  {
    on: 'GET /statistics/dashboard',
    pending: {
      data: {
        kpi: { todayRevenue: 0, todayOrders: 0, todayClaims: 0, activeRentals: 0 },
        revenueTrend: [],
        topProducts: [],
        collectionStatus: [],
        repeatCustomers: [],
        categoryRevenue: [],
        topCompanies: [],
      },
    },
  },
  { on: 'GET /statistics/revenue-trend', pending: { data: [] } },
  { on: 'GET /statistics/repeat-customers', pending: { data: [] } },
  { on: 'GET /getRecipientDiabetesProducts/:recipientId', pending: { data: { products: [] } } },
]

export const orderRoutes: Route[] = [
  ...orderCoreRoutes,
  ...orderDocumentRoutes,
  ...orderMemoRoutes,
  ...paymentRoutes,
  ...returnRoutes,
  ...viewRoutes,
]
