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

/** The screens of this area, with their props and results. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    /** Opens a virtual account for the amount of an order and sends its number to the customer. */
    'virtual-account': (props: {
      orderId: number
      customer: AccountHolder
      lines: readonly PayableLine[]
      /** The patient pays a tenth. */
      isOxygenTherapy: boolean
      onVirtualAccountSent?: (sent: AccountSentForOrder) => void
    }) => void
    /** Registers a member for automatic transfer, or shows one. */
    'cms-member': (props?: { member?: CmsMember }) => void
    /** Opens with a member selected, or with the draft of a month ("YYYY-MM"). */
    'cms-withdrawal': (props?: { preselectedMember?: CmsMember | null; draftMonth?: string }) => void
    /** The application for automatic transfer: a PDF of at most 300 KB, and its fields. */
    'cms-agreement': (props: { memberId: string; stored?: Partial<CmsAgreementForm> | null }) => {
      pdf: File
      form: CmsAgreementForm
    }
  }
}
declare module '@/core/page/page-events' {
  interface PageEvents {
    /** Virtual accounts were sent or deleted: lists reload. */
    'refresh-virtual-accounts': void
    /** Members have changed on the server. */
    'refresh-cms-members': void
    /** Withdrawals were ordered, cancelled or deleted. */
    'refresh-cms-withdrawals': void
  }
}
