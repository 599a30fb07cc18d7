import type { Category } from '@bridge/imports/paper-numbers'
import { invoiceTariff, receiptTariff, type OxygenKind } from '@/core/order/insured-share'

/** Devices by the amount for a month. */
const byAmount = <Of>(
  amountOf: (kind: OxygenKind, isShort?: boolean) => number,
  entryOf: (category: Category) => Of,
): [number, Of][] => {
  const home = amountOf('home')
  return [
    [home, entryOf('가정용')],
    ...[false, true].flatMap((isShort): [number, Of][] => {
      const mobile = amountOf('mobile', isShort)
      return [
        [mobile, entryOf('휴대용')],
        [home + mobile, entryOf('동시접수')],
      ]
    }),
  ]
}

/** Eligibility and device by the amount of an oxygen tax invoice. "차상위" also stands for 기초 and 의료급여. */
export const OXYGEN_TAX_INVOICE_TARIFF = new Map(
  ['일반', '차상위'].flatMap((subType) =>
    byAmount(
      (kind, isShort) => invoiceTariff(kind, subType, isShort),
      (category) => ({ subType, category }),
    ),
  ),
)

/** Device by the patient's share of a month. */
export const CASH_RECEIPT_TARIFF = new Map(
  byAmount(receiptTariff, (category) => ({ status: '일반', category })),
)
