import type { DiabetesClaim, StoredOrder } from '@bridge/server'

/**
 * The prescription that was entered with an order. It prefills the first claim if the order has none, for example because it
 * is a copy or came from a consultation, or because saving the claim failed.
 */
export function enteredClaim(order: Partial<StoredOrder> | null): Partial<DiabetesClaim> | undefined {
  const info = order?.diabetes_claim_info
  if (!info) return
  return {
    diabetes_date: info.prescriptionDate,
    diabetes_type: info.diabetesType,
    insulin_type: info.insulinType,
    disease_code: info.diseaseCode,
    doctor_number: info.doctorLicense,
    specialist_number: info.specialistLicense,
    purchase_date: info.purchaseDate,
    use_start_date: info.useStartDate,
    payment_days: info.paymentDays,
    blood_count: info.bloodSugarCount,
    insulin_count: info.insulinInjectionCount,
    continuous_glucose: info.useCGM,
  }
}
