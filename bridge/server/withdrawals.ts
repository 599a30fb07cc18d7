import { accepts, record } from './path'

/** Identifies a withdrawal of the company. */
interface WithdrawalKey {
  /** "YYYYMMDD" */
  withdrawDate: string
  messageNo: string
}

/** Orders to the bank. `GET /thebill/getCmsWithdrawals` returns the results. */
export const withdrawalPaths = {
  'POST /thebill/registerWithdrawal': accepts<{
    /** "YYYYMMDD", a day of the bank's schedule. */
    withdrawDate: string
    memberId: string
    memberName: string
    reqAmt: number
    /** Two digits at most, for the member's bankbook. */
    accountDesc: string
  }>('companykey').returns({ data: record<{ messageNo: string }>() }),
  /** Cancels the withdrawal at the bank. */
  'DELETE /thebill/deleteWithdrawal': accepts<WithdrawalKey>('companykey'),
  /** Only removes it from the list, whatever the bank has done. */
  'DELETE /thebill/deleteWithdrawalRecord': accepts<WithdrawalKey>('companykey'),
}
