import { list, takes } from './path'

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

export const memoPaths = {
  'POST /comment/:orderId': takes<{ manager: string; text: string; files?: File[] }>(null, { sends: 'form' }),
  'GET /getAllFeedbacks': takes('companykey', { frame: 'doubled' }).gives({ data: list<Feedback>() }),
  'PUT /updateFeedback/:id': takes<{ readStatus: 0 | 1 }>(null, { frame: 'doubled' }),
}
