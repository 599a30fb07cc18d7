import { percentOf } from '@/core'
import { ASSISTIVE_SUPPORT_AMOUNTS } from '@/claims'
import { wholeNumber } from '@/core/order/order-record'

/** Without the last rows of the notice, which are consumables and batteries. */
export const CALCULATOR_DEVICES = ASSISTIVE_SUPPORT_AMOUNTS.slice(0, 81)
export const DEVICE_CATEGORIES = [...new Set(CALCULATOR_DEVICES.map((row) => row.disabilityType))]

export interface AssistiveInput {
  /** General patients pay a tenth themselves. */
  claimType: 'general' | 'basic'
  disabilityType: string
  type: string
  standardAmount: string
  /** Null until it is typed. */
  announcedAmount: string | null
}

/** `linesTotal` serves as notice price if none is typed. */
export function assistiveShares(input: AssistiveInput, linesTotal: number) {
  const standardAmount = wholeNumber(input.standardAmount)
  const announcedAmount = wholeNumber(input.announcedAmount) || linesTotal
  if (!input.disabilityType || !input.type || standardAmount <= 0 || announcedAmount <= 0) return null
  const paymentStandardAmount = Math.min(standardAmount, announcedAmount)
  const claimAmount =
    input.claimType === 'basic' ? paymentStandardAmount : percentOf(paymentStandardAmount, 90)
  return {
    standardAmount,
    announcedAmount,
    purchaseAmount: announcedAmount,
    patientAmount: Math.max(0, announcedAmount - claimAmount),
    claimAmount,
  }
}
