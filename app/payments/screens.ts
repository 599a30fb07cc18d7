import type { CmsAgreementForm, CmsMember, VirtualAccountRecord } from '@bridge/server'
import type { PayableLine } from './accounts/issue-rules'
import type { AccountHolder } from './accounts/record'

export interface AccountSentForOrder {
  paymentAmount: number
  /** "신규생성" while the number of a new account is unknown. */
  vano: string
  bank: string
  /** Resolves when the bank lists the account; undefined if it can't be identified. */
  row: Promise<VirtualAccountRecord | undefined>
}

/** The screens of this area, what they are given and what they answer. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    /** Opens an account for what an order costs and sends its number to the customer. */
    'virtual-account': (props: {
      orderId: number
      customer: AccountHolder
      lines: readonly PayableLine[]
      /** The patient pays a tenth. */
      isOxygenTherapy: boolean
      onVirtualAccountSent?: (sent: AccountSentForOrder) => void
    }) => void
    /** Registers who pays by automatic transfer, or shows a member. */
    'cms-member': (props?: { member?: CmsMember }) => void
    /** With a member in its form, or with the draft of a month ("YYYY-MM"). */
    'cms-withdrawal': (props?: { preselectedMember?: CmsMember | null; draftMonth?: string }) => void
    /** The application for the automatic transfer, as a file of at most 300 KB and as a record. */
    'cms-agreement': (props: { memberId: string; stored?: Partial<CmsAgreementForm> | null }) => {
      pdf: File
      form: CmsAgreementForm
    }
  }
}
declare module '@/core/page/page-events' {
  interface PageEvents {
    /** An account was sent elsewhere: their page looks again. */
    'refresh-virtual-accounts': void
    /** The server holds something new of those who pay by automatic transfer. */
    'refresh-cms-members': void
    /** Something was ordered from the bank, taken back or deleted. */
    'refresh-cms-withdrawals': void
  }
}
