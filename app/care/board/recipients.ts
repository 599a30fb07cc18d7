import type { BasicRecipient } from '@bridge/server'

/** A recipient of basic livelihood with the units that his claims are about; what is not known is "". */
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

const text = (value: unknown) => String(value ?? '').trim()

/** Which units count: what the receipt says, else the numbers that are there; "" where neither tells. */
function kindOf(receipt: string, home: string, mobile: string): string {
  if (home && mobile && (!receipt || receipt.includes('동시접수'))) return '동시접수'
  if (receipt.includes('가정용') || (!receipt && home && !mobile)) return '가정용'
  return receipt.includes('휴대용') || (!receipt && !home && mobile) ? '휴대용' : ''
}

export function recipientOf(record: BasicRecipient): Recipient {
  const receipt = text(record.receipt_type)
  const [home, mobile] = [text(record.home_oxygen_number), text(record.mobile_oxygen_number)]
  const kind = kindOf(receipt, home, mobile)
  const ofKind = (atHome: unknown, onTheWay: unknown) => {
    const texts = [text(atHome), text(onTheWay)]
    if (kind === '가정용') return texts[0]
    // The two units may be the same product.
    return kind === '휴대용' ? texts[1] : texts.filter(Boolean).join(', ')
  }
  return {
    num: record.num,
    name: text(record.patient_name),
    rentalType: receipt || kind,
    oxyNumber: ofKind(home, mobile),
    productName: ofKind(record.home_product_name, record.mobile_product_name),
    guaranteeInstitution: text(record.guarantee_institution),
    medicalAidInstitution: text(record.medical_aid_institution),
    medicalInstitutionCode: text(record.medical_institution_code),
    record,
  }
}
