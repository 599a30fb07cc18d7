import { accepts, list, optional, record } from './path'

/** A payment as entered by staff. */
export interface DepositFields {
  type: '입금' | '출금'
  status: '대기' | '완료'
  /** "YYYY-MM-DD", never after today. */
  paidAt: string
  method: '무통장' | 'CMS' | '카드' | '현금' | '기타'
  /** "YYYY-MM" */
  billingMonth: string
  /** Whole won. */
  amount: number
  memo: string
}
export interface DepositEntry extends DepositFields {
  num: number
}

export const ledgerPaths = {
  'GET /payment/getDeposits': accepts().returns({ data: optional<DepositEntry[]>() }),
  'POST /payment/registerDeposit': accepts<DepositFields>().returns({ data: record<DepositEntry>() }),
  /** Stores all entries or none. A refusal has `rowErrors`: "2번째 줄: ..." */
  'POST /payment/registerDeposits': accepts<{ entries: DepositFields[] }>().returns({
    data: list<DepositEntry>(),
  }),
  'PUT /payment/updateDeposit/:num': accepts<DepositFields>()
    .returns({ data: record<DepositEntry>() })
    .edits(),
  'DELETE /payment/deleteDeposit/:num': accepts(),
}
