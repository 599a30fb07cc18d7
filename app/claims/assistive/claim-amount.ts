/*
 * Calculates how much of a device's price the insurer pays and how much is left for the patient.
 * The device name leads to a row of the support table, whose amount is the limit. The lowest of
 * limit, notice price and purchase price is the basis for the insurer's share. The claim form and
 * the check of stored claims both go through calcAssistiveClaimAmount, so they cannot differ in
 * their rules. Inputs may be numbers or text such as "450,000원".
 */
import { percentOf } from '@/core'
import { paysNoShare } from '@/core/order/insured-share'
import { ASSISTIVE_SUPPORT_AMOUNTS, type SupportAmount } from './support-amounts'

export const MISSING_DEVICE_NAME_LABEL = '보조기기 명칭'
export const MISSING_BASE_AMOUNT_LABEL = '기준액'
const MISSING_PURCHASE_AMOUNT_LABEL = '실구입금액'

/**
 * Makes spellings comparable: "수동휠체어-틸딩형" and "수동휠체어 (틸딩형)" both become "수동휠체어틸딩형".
 */
export const normalizeDeviceText = (text: unknown): string =>
  String(text ?? '')
    .replace(/[\s\-·()（），,]/g, '')
    .toLowerCase()

/** The row with the same name as a device such as "1100 손가락의지-미관형", else with the longest name it contains. */
export function findSupportAmountEntry(device: unknown): SupportAmount | null {
  // The leading number must go before the comparison, or no name with a number could be equal to a
  // row.
  const item = normalizeDeviceText(String(device ?? '').replace(/^\d+\s*/, ''))
  // Every string includes the empty one, so an empty name would otherwise match the first row.
  if (!item) return null
  const named = ASSISTIVE_SUPPORT_AMOUNTS.map((row) => ({ row, name: normalizeDeviceText(row.itemName) }))
  // The longest name comes first, so a specific row wins over a general one whose name is part of
  // it.
  const contained = named
    .filter(({ name }) => item.includes(name))
    .sort((one, other) => other.name.length - one.name.length)
  // The last attempt looks the other way round, for a row whose name contains the given text.
  // There the order of the table decides.
  const found =
    named.find(({ name }) => name === item) ?? contained[0] ?? named.find(({ name }) => name.includes(item))
  return found?.row ?? null
}

/** "약 -12,000원" → 12000; 0 without digits. */
export const unsignedAmount = (value: unknown): number =>
  Number.parseFloat(String(value ?? '').replace(/[^\d.]/g, '')) || 0

/**
 * Keeps "nothing saved" apart from a saved zero: '' gives null, but '0' gives 0.
 */
const parseOptionalAmount = (value: unknown): number | null =>
  value === null || value === undefined || value === '' ? null : unsignedAmount(value)

const assistiveInsurerRate = (patientType: unknown): 1 | 0.9 => (paysNoShare(String(patientType)) ? 1 : 0.9)

/** "[선택]" is the placeholder of the claim form's list. */
const isDeviceChosen = (device: unknown): boolean => Boolean(device) && device !== '[선택]'

interface AssistiveClaimInput {
  deviceName?: unknown
  /**
   * Used if the support table has no row for the device.
   */
  savedBaseAmount?: unknown
  /**
   * Replaced by the purchase price if it is missing or 0.
   */
  noticeAmount?: unknown
  actualPurchaseAmount?: unknown
  patientType?: string | null
}

interface Unready {
  ready: false
  /**
   * Labels of the missing inputs, ready for display.
   */
  missing: string[]
  deviceName: string
  guideEntry: SupportAmount | null
}
interface Ready {
  ready: true
  deviceName: string
  guideEntry: SupportAmount | null
  /**
   * Can be 0 if a saved limit has no digits. It then does not limit the basis.
   */
  baseAmount: number
  baseSource: 'guide' | 'saved'
  noticeAmount: number
  noticeSource: 'saved' | 'purchase'
  purchaseAmount: number
  payBasis: number
  /**
   * The amount that set the basis. If several are equal, the limit is named first, then a given
   * notice price, then the purchase price.
   */
  payBasisFrom: 'base' | 'notice' | 'purchase'
  patientType: string
  insurerRate: 1 | 0.9
  insurerPercent: number
  insurerAmount: number
  patientAmount: number
}
export type AssistiveClaimCalculation = Unready | Ready

/** Splits the price of a device between insurer and patient. */
export function calcAssistiveClaimAmount(input: AssistiveClaimInput): AssistiveClaimCalculation {
  const isChosen = isDeviceChosen(input.deviceName)
  const deviceName = String(input.deviceName ?? '')
  const guideEntry = isChosen ? findSupportAmountEntry(deviceName) : null
  const purchaseAmount = unsignedAmount(input.actualPurchaseAmount)
  // Collects all gaps at once, so the user does not learn of them one by one. A saved limit makes
  // up for a device without a row in the table.
  const missing = [
    !isChosen && MISSING_DEVICE_NAME_LABEL,
    !guideEntry && !input.savedBaseAmount && MISSING_BASE_AMOUNT_LABEL,
    purchaseAmount <= 0 && MISSING_PURCHASE_AMOUNT_LABEL,
  ].filter((label): label is string => Boolean(label))
  if (missing.length > 0) return { ready: false, missing, deviceName, guideEntry }

  // The table wins over a saved limit.
  const baseAmount = guideEntry ? guideEntry.supportAmount : unsignedAmount(input.savedBaseAmount)
  const givenNotice = unsignedAmount(input.noticeAmount)
  const noticeAmount = givenNotice > 0 ? givenNotice : purchaseAmount
  // A limit of 480,000, a notice price of 450,000 and a purchase price of 500,000 give a basis of
  // 450,000. At 90 % the insurer pays 405,000. The patient pays 95,000, because the share is taken
  // from the full purchase price and not from the basis.
  const payBasis = Math.min(...(baseAmount > 0 ? [baseAmount] : []), noticeAmount, purchaseAmount)
  const patientType = input.patientType || '일반'
  const insurerRate = assistiveInsurerRate(patientType)
  const insurerAmount = insurerRate === 1 ? payBasis : percentOf(payBasis, 90)
  return {
    ready: true,
    deviceName,
    guideEntry,
    baseAmount,
    baseSource: guideEntry ? 'guide' : 'saved',
    noticeAmount,
    noticeSource: givenNotice > 0 ? 'saved' : 'purchase',
    purchaseAmount,
    payBasis,
    payBasisFrom:
      baseAmount > 0 && payBasis === baseAmount
        ? 'base'
        : givenNotice > 0 && payBasis === noticeAmount
          ? 'notice'
          : 'purchase',
    patientType,
    insurerRate,
    insurerPercent: insurerRate * 100,
    insurerAmount,
    patientAmount: Math.max(0, purchaseAmount - insurerAmount),
  }
}

/**
 * The form holds its amounts as text, and '' means that none is entered. Comparisons in chooseItem
 * are therefore between strings.
 */
type AmountFields = Record<
  'deviceItem' | 'baseAmount' | 'noticeAmount' | 'actualPurchaseAmount' | 'personalAmount' | 'claimAmount',
  string
>
export const calcFormAmounts = (claim: AmountFields, patientType: string): AssistiveClaimCalculation =>
  calcAssistiveClaimAmount({
    ...claim,
    deviceName: claim.deviceItem,
    savedBaseAmount: claim.baseAmount,
    patientType,
  })

/** Changes the device, and its limit and shares unless they were entered by hand. */
export function chooseItem(claim: AmountFields, item: string, patientType: string): void {
  const limitOf = (device: string) => String(findSupportAmountEntry(device)?.supportAmount ?? '')
  // Reads the claim at the time of the call. It is called once before the change, to recognise
  // calculated amounts, and once after it.
  const shares = () => {
    const found = calcFormAmounts(claim, patientType)
    const [personal, claimed] = found.ready ? [found.patientAmount, found.insurerAmount] : ['', '']
    return { personalAmount: String(personal), claimAmount: String(claimed) }
  }
  const { personalAmount, claimAmount } = shares()
  // Both amounts must equal the calculation for the old device. One amount entered by hand keeps
  // both from being replaced.
  const areCalculated = claim.personalAmount === personalAmount && claim.claimAmount === claimAmount
  // Must run before deviceItem changes, because the old device tells whether the limit came from
  // the table. A new device without a row empties such a limit.
  if (claim.baseAmount && claim.baseAmount === limitOf(claim.deviceItem)) claim.baseAmount = limitOf(item)
  claim.deviceItem = item
  // If the old claim could not be calculated, its amounts stay. If the new one cannot be, both are
  // emptied.
  if (claimAmount && areCalculated) Object.assign(claim, shares())
}

/** Calculates a stored claim again and compares the result with its saved amounts. */
export function checkAssistiveClaimAmount(
  record: Record<string, unknown> | null | undefined,
  { patientType }: { patientType?: string | null } = {},
) {
  if (!record) return null
  const result = calcAssistiveClaimAmount({
    deviceName: record.assistance_device_category ?? '',
    savedBaseAmount: record.base_amount ?? '',
    noticeAmount: record.notice_amount ?? '',
    actualPurchaseAmount: record.actual_purchase_amount ?? '',
    patientType,
  })
  // An incomplete claim is returned with its missing labels and without matchesSaved.
  if (!result.ready) return result
  const savedClaimAmount = parseOptionalAmount(record.claim_amount)
  const savedPersonalAmount = parseOptionalAmount(record.personal_amount)
  // An amount that was not saved cannot disagree. Otherwise the numbers must be equal to the won.
  const agrees = (saved: number | null, calculated: number) => saved === null || saved === calculated
  // Null means that there was nothing to compare, which is different from a mismatch.
  const matchesSaved =
    savedClaimAmount === null && savedPersonalAmount === null
      ? null
      : agrees(savedClaimAmount, result.insurerAmount) && agrees(savedPersonalAmount, result.patientAmount)
  return { ...result, savedClaimAmount, savedPersonalAmount, matchesSaved }
}
