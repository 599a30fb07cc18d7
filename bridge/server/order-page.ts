import { some, takes } from './path'

/** What the order's own page asks besides the order. */
export const orderPagePaths = {
  /** Its kind, by what it holds now. */
  'GET /orderType/:id': takes().gives({
    hasRentalProduct: some<boolean>(),
    hasOxygenGenerator: some<boolean>(),
    hasDiabetesProduct: some<boolean>(),
    hasAssistanceProduct: some<boolean>(),
  }),
}
