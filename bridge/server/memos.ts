import { list, record, takes } from './path'

/** What somebody asks of a colleague in the memo of an order. */
export interface Feedback {
  id: number
  /** Who asks. */
  manager: string | null
  title: string | null
  content: string | null
  createdAt: string | null
  readStatus: 0 | 1 | boolean
  orderId: number
  commentId: number
}

/** A memo of an order. */
export interface OrderMemo {
  num: number
  /** Who wrote it. */
  manager?: string | null
  text?: string | null
  updated_at?: string | null
  formatted_updated_at?: string | null
  /** Addresses of pictures. */
  files?: string[] | null
}

export const memoPaths = {
  'GET /comment/:orderId': takes().gives({ comment: list<OrderMemo>() }),
  'POST /comment/:orderId': takes<{ manager: string; text: string; files?: File[] }>(null, { sends: 'form' }),
  'POST /comment/:orderId/:num': takes<{ text: string }>(null, { sends: 'form' }),
  'DELETE /comment/:orderId/:num': takes(),
  'GET /getFeedback/:orderId': takes(null, { frame: 'doubled' }).gives({ data: list<Feedback>() }),
  'POST /createFeedback': takes<{
    title: string
    content: string
    orderId: number
    commentId: number
    manager: string
  }>('companykey', { frame: 'doubled' }).gives({ data: record<Feedback>() }),
  'DELETE /deleteFeedback/:orderId': takes<{ commentId: number }>(null, { frame: 'doubled' }),
  'GET /getAllFeedbacks': takes('companykey', { frame: 'doubled' }).gives({ data: list<Feedback>() }),
  'PUT /updateFeedback/:id': takes<{ readStatus: 0 | 1 }>(null, { frame: 'doubled' }),
}
