import type { BasicRecipient } from '@bridge/server'
import { textOf } from '../texts'

/** A recipient of basic livelihood with the claimed units. Unknown values are "". */
export interface Recipient {
  num: number
  name: string
  rentalType: string
  oxyNumber: string
  productName: string
  guaranteeInstitution: string
  medicalAidInstitution: string
  medicalInstitutionCode: string
  record: BasicRecipient
}

/** The kind of unit according to the receipt; without one, according to the numbers. */
function kindOf(receipt: string, home: string, mobile: string): string {
  if (home && mobile && (!receipt || receipt.includes('동시접수'))) return '동시접수'
  if (receipt.includes('가정용') || (!receipt && home && !mobile)) return '가정용'
  return receipt.includes('휴대용') || (!receipt && !home && mobile) ? '휴대용' : ''
}

export function recipientOf(record: BasicRecipient): Recipient {
  const receipt = textOf(record.receipt_type)
  const [home, mobile] = [textOf(record.home_oxygen_number), textOf(record.mobile_oxygen_number)]
  const kind = kindOf(receipt, home, mobile)
  const ofKind = (atHome: unknown, onTheWay: unknown) => {
    const texts = [textOf(atHome), textOf(onTheWay)]
    if (kind === '가정용') return texts[0]
    // Both units may be the same product: duplicates stay.
    return kind === '휴대용' ? texts[1] : texts.filter(Boolean).join(', ')
  }
  return {
    num: record.num,
    name: textOf(record.patient_name),
    rentalType: receipt || kind,
    oxyNumber: ofKind(home, mobile),
    productName: ofKind(record.home_product_name, record.mobile_product_name),
    guaranteeInstitution: textOf(record.guarantee_institution),
    medicalAidInstitution: textOf(record.medical_aid_institution),
    medicalInstitutionCode: textOf(record.medical_institution_code),
    record,
  }
}
