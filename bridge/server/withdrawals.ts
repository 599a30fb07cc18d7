import { accepts, record } from './path'

/** Which of the company's withdrawals. */
interface WithdrawalKey {
  /** "YYYYMMDD" */
  withdrawDate: string
  messageNo: string
}

/** Orders to the bank. What it made of them stands in `GET /thebill/getCmsWithdrawals`. */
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
  /** The bank will not draw it. */
  'DELETE /thebill/deleteWithdrawal': accepts<WithdrawalKey>('companykey'),
  /** Takes it off the list, whatever the bank has done. The server still knows what was drawn. */
  'DELETE /thebill/deleteWithdrawalRecord': accepts<WithdrawalKey>('companykey'),
}
