/*
 * Declares the typed requests and replies for memos on an order and for the feedback attached to
 * those memos. Memos are addressed by order and `num`, and both of their POST paths send form
 * data, while the feedback paths all use the doubled envelope. URL parameters such as `orderId`
 * are left out of the declared fields, because `Input` derives them from the path name.
 */
import { accepts, list, record } from './path'

/** A request to a colleague in a memo of an order. */
export interface Feedback {
  id: number
  /** The sender. */
  manager: string | null
  title: string | null
  content: string | null
  createdAt: string | null
  /**
   * Arrives as a boolean, but `PUT /updateFeedback/:id` takes 0 or 1, so a value read here must be
   * converted before it is sent back: true becomes 1.
   */
  readStatus: boolean
  orderId: number
  commentId: number
}

export interface OrderMemo {
  num: number
  /** The author. */
  manager?: string | null
  text?: string | null
  updated_at?: string | null
  formatted_updated_at?: string | null
  /** Image URLs. */
  files?: string[] | null
}

export const memoPaths = {
  'GET /comment/:orderId': accepts().returns({ comment: list<OrderMemo>() }),
  'POST /comment/:orderId': accepts<{ manager: string; text: string; files?: File[] }>(null, {
    sends: 'form',
  }),
  'POST /comment/:orderId/:num': accepts<{ text: string }>(null, { sends: 'form' }).edits(),
  'DELETE /comment/:orderId/:num': accepts(),
  'GET /getFeedback/:orderId': accepts(null, { envelope: 'doubled' }).returns({ data: list<Feedback>() }),
  'POST /createFeedback': accepts<{
    title: string
    content: string
    orderId: number
    commentId: number
    manager: string
  }>('companykey', { envelope: 'doubled' }).returns({ data: record<Feedback>() }),
  'DELETE /deleteFeedback/:orderId': accepts<{ commentId: number }>(null, { envelope: 'doubled' }),
  'GET /getAllFeedbacks': accepts('companykey', { envelope: 'doubled' }).returns({ data: list<Feedback>() }),
  'PUT /updateFeedback/:id': accepts<{ readStatus: 0 | 1 }>(null, { envelope: 'doubled' }).overwrites(),
}
