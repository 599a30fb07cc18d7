/** Amounts of documents in whole won. */
export interface Amounts {
  supply: number
  tax: number
  total: number
}

/** Tax invoices and statements use the first two, cash receipts the last. */
export const isTaxFree = (taxType: string): boolean => ['영세', '면세', '비과세'].includes(taxType)

/** The total includes the tax. */
export function splitTax(total: number, taxType = '과세'): Amounts {
  const supply = isTaxFree(taxType) ? total : Math.round(total / 1.1)
  return { supply, tax: total - supply, total }
}

/** Recomputes the other amounts after the user has entered one. Tax-free documents keep a tax of 0. */
export function enterAmount(amounts: Amounts, what: keyof Amounts, entered: number, taxType: string): void {
  const isFree = isTaxFree(taxType)
  if (what === 'total' || (isFree && what === 'supply')) Object.assign(amounts, splitTax(entered, taxType))
  else if (!isFree) {
    amounts[what] = entered
    amounts.total = amounts.supply + amounts.tax
  }
}

export function sumOf(amounts: readonly { supply: number; tax: number }[]): Amounts {
  const supply = amounts.reduce((sum, one) => sum + one.supply, 0)
  const tax = amounts.reduce((sum, one) => sum + one.tax, 0)
  return { supply, tax, total: supply + tax }
}

/** Distributes a total by weight. The last share takes the rounding difference. */
export function distribute(total: number, weights: readonly number[]): number[] {
  const sum = weights.reduce((all, weight) => all + weight, 0)
  let left = total
  return weights.map((weight, at) => {
    const share = Math.round(sum ? (total * weight) / sum : total / weights.length)
    const amount = at === weights.length - 1 ? left : share
    left -= amount
    return amount
  })
}
