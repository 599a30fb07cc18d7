import { concentratorsOf, deviceKindOf } from '@/core/order/oxygen-items'
import { isCollected, type OrderLine } from '@/core/order/line'
import { KIND_OF, type Side } from './sides'

interface Returns {
  /** The final collection, which includes all devices that were left. */
  whole: { returnDate: string } | null
  /** Devices that were returned before the others. */
  partial: readonly { productKind?: string; returnDate: string }[]
}

/** The day on which the last concentrator of each kind was returned; "" while the patient has one. */
export function returnedOn(lines: readonly OrderLine[], { whole, partial }: Returns): Record<Side, string> {
  const dayOf = (side: Side): string => {
    const kind = KIND_OF[side]
    const devices = concentratorsOf(lines).filter(({ item }) => deviceKindOf(item) === kind)
    if (devices.some((line) => !isCollected(line))) return ''
    const days = partial
      .filter(({ productKind }) => productKind === kind)
      .map(({ returnDate }) => returnDate)
      .sort()
    const isInWhole = !days.length || devices.length > days.length
    return (isInWhole && whole?.returnDate) || (days.at(-1) ?? '')
  }
  return { home: dayOf('home'), mobile: dayOf('mobile') }
}
