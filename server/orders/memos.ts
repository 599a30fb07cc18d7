/*
 * Keeps the memo thread of an order and serves feedback records. Writing, editing and removing a
 * memo end in `showNewest`, which copies the text of the memo with the highest number into the
 * order's `comment`, so the list needn't read the thread. The feedback routes have no function
 * here and are only declared.
 */
import { refuse, unwrapped, type Call, type Reply, type Route, type Row } from '../engine'

/**
 * `eraseOrder` removes these files under the literal 'memo', so both values must stay the same.
 */
const kind = 'memo'

function thread({ records, files, input }: Call): Reply {
  const memos = records.list('order_memos', { order_id: Number(input.order_id) }, { sort: 'num desc' })
  return unwrapped({
    comment: memos.map((memo) => ({
      ...memo,
      formatted_updated_at: memo.updated_at.slice(0, 16),
      files: files.list(kind, memo.num).map((file) => file.url),
    })),
  })
}

/** The order list shows the newest memo. */
function showNewest({ records }: Call, order_id: number): void {
  // Without memos left, the order's `comment` becomes empty.
  const newest = records.first('order_memos', { order_id }, { sort: 'num desc' })
  records.change('orders', order_id, { comment: newest?.text ?? '' })
}

function write(call: Call): Row {
  const { order_id, manager, text = '' } = call.input
  if (!call.records.get('orders', order_id)) refuse(404, '주문을 찾을 수 없습니다.')
  if (!String(text).trim() && !call.uploads.length) refuse(400, '메모를 입력해주세요.')
  const memo = call.records.add('order_memos', {
    order_id: Number(order_id),
    manager: manager || call.user.name,
    text,
  })
  // The files need the memo's number as owner, so the memo is stored first.
  for (const file of call.uploads) call.files.store(file, { kind, owner: memo.num })
  showNewest(call, memo.order_id)
  return { data: memo, message: '메모가 등록되었습니다.' }
}

function remove(call: Call): Row {
  const num = Number(call.input.num)
  const order_id = Number(call.input.order_id)
  // Both numbers must match, so a memo of another order gives 404 before its files and feedback
  // are touched.
  if (!call.records.remove('order_memos', { num, order_id })) refuse(404, '메모를 찾을 수 없습니다.')
  call.files.removeAll(kind, num)
  call.records.remove('order_feedbacks', { comment_id: num })
  showNewest(call, order_id)
  return { message: '메모가 삭제되었습니다.' }
}

export const orderMemoRoutes: Route[] = [
  { on: 'GET /comment/:orderId', run: thread },
  { on: 'POST /comment/:orderId', run: write },
  {
    on: 'POST /comment/:orderId/:num',
    update: 'order_memos',
    only: ['text'],
    // Editing an older memo just writes the newest text again.
    after: (call, memo) => showNewest(call, memo.order_id),
  },
  { on: 'DELETE /comment/:orderId/:num', run: remove },
  { on: 'GET /getAllFeedbacks', list: 'order_feedbacks', sort: 'id desc', envelope: 'doubled' },
  {
    on: 'GET /getFeedback/:orderId',
    list: 'order_feedbacks',
    matchBy: ['order_id'],
    sort: 'id desc',
    envelope: 'doubled',
  },
  { on: 'POST /createFeedback', required: ['orderId'], create: 'order_feedbacks', envelope: 'doubled' },
  { on: 'PUT /updateFeedback/:id', update: 'order_feedbacks', only: ['read_status'], envelope: 'doubled' },
  {
    on: 'DELETE /deleteFeedback/:orderId',
    remove: 'order_feedbacks',
    matchBy: ['order_id', 'comment_id'],
    envelope: 'doubled',
  },
]
