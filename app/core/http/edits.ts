import type { PathName } from '@bridge/server'

type Edits =
  | `PUT ${string}`
  | `POST /${string}${'update' | 'Update' | 'edit' | 'modify' | 'Memo'}${string}`
  | 'POST /comment/:orderId/:num'
  | 'POST /notification/toggle-auto-send'
  | 'POST /saveCatalogAccount'
  | 'POST /saveDrawing'
  | 'POST /saveOxygenCareList'
  | 'POST /thebill/saveAgreementForm'
  | 'POST /virtualaccount/remind_config'

/** They set one state, such as "완료", whatever it was before. */
type SetsState =
  | 'POST /oxygenClaimData/updateOxygenNumber'
  | 'POST /updateClaimDisplayStatus'
  | 'POST /updateFavorite/:companyId'
  | 'POST /updatePaymentStatus/:id'
  | 'PUT /assistanceClaimStatus/:num'
  | 'PUT /bulkUpdateTarget'
  | 'PUT /diabetesClaimStatus/:num'
  | 'PUT /order/:id/convertToOxygen'
  | 'PUT /order/:id/convertToRental'
  | 'PUT /order/:id/payment'
  | 'PUT /orderRestore/:id'
  | 'PUT /oxygenClaimPatientType/:num'
  | 'PUT /oxygenClaimStatus/:num'
  | 'PUT /recipientPatientType/:orderId'
  | 'PUT /thebill/memberRecipients'
  | 'PUT /updateAsStatus'
  | 'PUT /updateFeedback/:id'
  | 'PUT /updateInspectionStatus'
  | 'PUT /updateManagerRole/:id'
  | 'PUT /updateRentalHistoryPaymentStatus/:num'

/** Paths that replace fields of a stored record. Colleagues edit the same record. */
type EditName = Exclude<Extract<PathName, Edits>, SetsState>

/**
 * What `ask` needs for an `EditName`. `useForm`, `useList`, `editText` and `saveCompared` pass it to the function that saves,
 * after they have compared the record with the stored one.
 */
export interface EditRequest {
  silent: true
  edit: 'compared' | 'overwrite'
}

export const compared: EditRequest = { silent: true, edit: 'compared' }
/** For a record with a single author, or a value that the program computes: `ask('PUT /profile', fields, overwrite)`. */
export const overwrite: EditRequest = { silent: true, edit: 'overwrite' }

/** An edit without an `EditRequest` does not compile. */
export type NeedsComparison<On extends PathName> = On extends EditName ? true : false
