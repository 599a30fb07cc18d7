import { list, maybe, record, takes } from './path'

/** What staff write down of a payment. */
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
  'GET /payment/getDeposits': takes().gives({ data: maybe<DepositEntry[]>() }),
  'POST /payment/registerDeposit': takes<DepositFields>().gives({ data: record<DepositEntry>() }),
  /** All or none. A no carries `rowErrors`: "2번째 줄: ..." */
  'POST /payment/registerDeposits': takes<{ entries: DepositFields[] }>().gives({
    data: list<DepositEntry>(),
  }),
  'PUT /payment/updateDeposit/:num': takes<DepositFields>().gives({ data: record<DepositEntry>() }),
  'DELETE /payment/deleteDeposit/:num': takes(),
}
