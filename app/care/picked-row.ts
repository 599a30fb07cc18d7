/** A row of `PatientPicker`. Several units are joined by ", ". */
export interface PickedRow {
  name: string
  oxyNumber: string
  productName: string
  rentalType: string
}
