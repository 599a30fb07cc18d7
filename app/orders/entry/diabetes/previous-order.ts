/*
 * Translates diabetes types between the calculation and the claim, and takes prescription
 * conditions and doctor data out of a stored claim, without keeping any state.
 */
import type { DiabetesClaim } from '@bridge/server'
import type { DiabetesType } from '../../shared/diabetes-support'
import type { DiabetesCalc, DiabetesClaimInfo } from '../order-draft'

/** The claim's names of the types, and the calculation's. */
const CLAIM_TYPES = { 제1형: '제1형당뇨', 제2형: '제2형당뇨', 임신중: '임신성당뇨' } as const

/**
 * "제1형" becomes "제1형당뇨"; an unknown or empty type gives "".
 */
export const claimTypeOf = (type: string): DiabetesClaimInfo['diabetesType'] =>
  CLAIM_TYPES[type as keyof typeof CLAIM_TYPES] ?? ''

/**
 * Searches the same table backwards, so "임신성당뇨" becomes "임신중".
 */
export const calcTypeOf = (claimType: string): DiabetesType =>
  (Object.entries(CLAIM_TYPES).find(([, name]) => name === claimType)?.[0] ?? '') as DiabetesType

/** Prescription conditions out of a stored claim; what it does not hold stays as it was. */
export function conditionsOf(claim: Partial<DiabetesClaim>): Partial<DiabetesCalc> {
  const conditions: Partial<DiabetesCalc> = {}
  if (claim.diabetes_type) conditions.diabetesType = calcTypeOf(claim.diabetes_type)
  if (claim.insulin_type) conditions.insulinUsage = claim.insulin_type
  // The numbers are compared with null, so that a stored 0 is taken over.
  if (claim.payment_days != null) conditions.totalPeriodDays = claim.payment_days
  if (claim.blood_count != null) conditions.bloodTestCount = claim.blood_count
  if (claim.insulin_count != null) conditions.insulinCount = claim.insulin_count
  return conditions
}

/**
 * Missing values become "", so assigning the result also clears what was entered before.
 */
export const doctorOf = (claim: DiabetesClaim) => ({
  diseaseCode: String(claim.disease_code ?? ''),
  doctorLicense: String(claim.doctor_number ?? ''),
  specialistLicense: String(claim.specialist_number ?? ''),
})
