import { administrationPaths } from './administration'
import { afterSalesPaths } from './after-sales'
import { announcementPaths } from './announcements'
import { assistivePaths } from './assistive'
import { claimGroupPaths } from './claim-groups'
import { bankLogPaths } from './bank-log'
import { carePaths } from './care'
import { claimProgressPaths } from './claim-progress'
import { claimPaths } from './claims'
import { clientPaths } from './clients'
import { cmsMemberPaths } from './cms-members'
import { companyPaths } from './company'
import { devicePaths } from './devices'
import { documentPaths } from './documents'
import { eDocumentPaths } from './e-documents'
import { institutionPaths } from './institutions'
import { intakePaths } from './intake'
import { insurerHistoryPaths } from './insurer-history'
import { ledgerPaths } from './ledger'
import { memoPaths } from './memos'
import { messagePaths } from './messages'
import { migrationPaths } from './migration'
import { orderPagePaths } from './order-page'
import { orderPaths } from './orders'
import { partnerOrderPaths } from './partner-orders'
import { rentalPaths } from './rentals'
import { sessionPaths } from './session'
import { signaturePaths } from './signatures'
import { stockPaths } from './stock'
import { withdrawalPaths } from './withdrawals'
import { virtualAccountPaths } from './virtual-accounts'
import { visitPaths } from './visits'
import { workbookPaths } from './workbooks'

/** All paths of the central server that pages use. */
export const serverPaths = {
  ...administrationPaths,
  ...afterSalesPaths,
  ...announcementPaths,
  ...assistivePaths,
  ...claimGroupPaths,
  ...bankLogPaths,
  ...carePaths,
  ...claimProgressPaths,
  ...claimPaths,
  ...clientPaths,
  ...cmsMemberPaths,
  ...companyPaths,
  ...devicePaths,
  ...documentPaths,
  ...eDocumentPaths,
  ...institutionPaths,
  ...intakePaths,
  ...insurerHistoryPaths,
  ...ledgerPaths,
  ...memoPaths,
  ...messagePaths,
  ...migrationPaths,
  ...orderPaths,
  ...orderPagePaths,
  ...partnerOrderPaths,
  ...rentalPaths,
  ...sessionPaths,
  ...signaturePaths,
  ...stockPaths,
  ...withdrawalPaths,
  ...virtualAccountPaths,
  ...visitPaths,
  ...workbookPaths,
}

type Paths = typeof serverPaths
/** Such as "GET /getAllFeedbacks". */
export type PathName = keyof Paths

type NamesIn<Url> = Url extends `${string}:${infer Name}/${infer Rest}`
  ? Name | NamesIn<`/${Rest}`>
  : Url extends `${string}:${infer Name}`
    ? Name
    : never

/** The input of a path: the parameters of its URL and its own fields. The company is added automatically. */
export type Input<On extends PathName> = Paths[On]['takes'] & {
  [Name in Exclude<NamesIn<On>, 'companykey'>]: number | string
}
export type Reply<On extends PathName> = Paths[On]['reply']
/** 'edit' or 'overwrite'; unknown for a path that declares neither. */
export type Change<On extends PathName> = Paths[On]['change']

export type * from './administration'
export type * from './after-sales'
export type * from './announcements'
export type * from './assistive'
export type * from './claim-groups'
export type * from './bank-log'
export type * from './care'
export type * from './claim-progress'
export type * from './claims'
export type * from './clients'
export type * from './cms-members'
export type * from './company'
export type * from './devices'
export type * from './documents'
export type * from './e-documents'
export type * from './institutions'
export type * from './intake'
export type * from './insurer-history'
export type * from './ledger'
export type * from './memos'
export type * from './messages'
export type * from './migration'
export type * from './order-page'
export type * from './orders'
export type * from './partner-orders'
export type * from './rentals'
export type * from './session'
export type * from './stock'
export type * from './virtual-accounts'
export type * from './visits'
export type * from './workbooks'
export { readReply, type ServerPath } from './path'
export type { Refusal } from './refusal'
