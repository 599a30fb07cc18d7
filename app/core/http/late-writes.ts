import type { DepositFields, Input, OrderPayment, PathName } from '@bridge/server'
import { dayOf } from '../text/days'
import { companyKey } from '../session/global-state'
import { fingerprintOf } from './pending-writes'

/** An entry of a rental's history, of an order's payments or of the ledger. */
export interface ListEntry {
  day?: string | null
  /** Such as "카드". */
  kind?: string | null
  amount?: number | string | null
  memo?: string | null
}
type Payment = Pick<OrderPayment, 'paymentDate' | 'paymentType' | 'paymentAmount' | 'memo'>
export const entryOfPayment = ({ paymentDate, paymentType, paymentAmount, memo }: Payment): ListEntry => ({
  day: paymentDate,
  kind: paymentType,
  amount: paymentAmount,
  memo,
})
export const entryOfDeposit = ({
  paidAt,
  type,
  method,
  billingMonth,
  amount,
  memo,
}: DepositFields): ListEntry => ({
  day: paidAt,
  kind: `${type} ${method} ${billingMonth}`,
  amount,
  memo,
})

/** Equal for equal entries. The memo of a virtual account gets its number later. */
export const markOfEntry = ({ day, kind, amount, memo }: ListEntry): string =>
  fingerprintOf(dayOf(day), kind ?? '', Number(amount ?? 0), (memo ?? '').replace(/^가상계좌.*/, ''))

/**
 * A write without a response. The server may execute it minutes later: after it was sent again, or over a newer change.
 * `app/check-late-writes.ts` finds out. `orderId` is 0 for the ledger.
 */
export type LateWrite = { orderId: number; at: number } &
  /** `before`: numbers of the equal entries that were stored before the first try. */
  (
    | { kind: 'entries'; list: 'rental' | 'order' | 'ledger'; marks: string[]; before: number[] }
    /** `from`: the rental's end before the extension. */
    | { kind: 'extension'; from: string }
    /** `end`: the rental's end as sent. */
    | { kind: 'end'; end: string }
  )

type Without<Name extends string, Type> = Type extends unknown ? Omit<Type, Name> : never
type Noted = Without<'at', LateWrite> | null
const numbersIn = (keys: readonly unknown[]) => keys.join().split(',').filter(Boolean).map(Number)
const watched: { [On in PathName]?: (sent: Input<On>, before: readonly unknown[]) => Noted } = {
  'POST /saveRentalHistory': ({ orderId, date, paymentType, paymentAmount, memo }, before) => {
    const marks = [markOfEntry({ day: date, kind: paymentType, amount: paymentAmount, memo })]
    return { kind: 'entries', list: 'rental', orderId, marks, before: numbersIn(before) }
  },
  'POST /savePaymentHistory': ({ orderId, ...payment }, before) => {
    const marks = [markOfEntry(entryOfPayment(payment))]
    return { kind: 'entries', list: 'order', orderId, marks, before: numbersIn(before) }
  },
  'POST /payment/registerDeposit': (entry, before) => {
    const marks = [markOfEntry(entryOfDeposit(entry))]
    return { kind: 'entries', list: 'ledger', orderId: 0, marks, before: numbersIn(before) }
  },
  'POST /payment/registerDeposits': ({ entries }, before) => {
    const marks = entries.map((entry) => markOfEntry(entryOfDeposit(entry)))
    return { kind: 'entries', list: 'ledger', orderId: 0, marks, before: numbersIn(before) }
  },
  'POST /extendRental': ({ rental_id }, [from]) => {
    return { kind: 'extension', orderId: rental_id, from: dayOf(from) }
  },
  'POST /updateRental/:orderId': ({ orderId, rental_end }) => {
    return rental_end ? { kind: 'end', orderId: Number(orderId), end: dayOf(rental_end) } : null
  },
}

const storageKey = () => `lateWrites_${companyKey()}`
const contentOf = ({ at: _, ...write }: LateWrite) => JSON.stringify(write)
const othersThan = (write: LateWrite) => lateWrites.all().filter((one) => contentOf(one) !== contentOf(write))

function store(writes: readonly LateWrite[]): void {
  try {
    if (writes.length) localStorage.setItem(storageKey(), JSON.stringify(writes))
    else localStorage.removeItem(storageKey())
  } catch (error) {
    // On a full disk. The caller must still learn the outcome of its write.
    console.error('나중에 확인할 요청을 저장하지 못했습니다:', (error as Error).message)
  }
}

/** Stored on this computer, also after a logout: days, amounts as fingerprints, and numbers of orders. */
export const lateWrites = {
  all: (): LateWrite[] => JSON.parse(localStorage.getItem(storageKey()) ?? '[]'),
  /** `before`: what the retry policy found before the first try. A repeated write replaces its first note. */
  add(on: PathName, sent: object, before: readonly unknown[]): void {
    const noted = watched[on]?.(sent as never, before)
    if (!noted) return
    const write = { ...noted, at: Date.now() } as LateWrite
    store([...othersThan(write), write])
  },
  /** The user has recognised these entries of a list as a colleague's. */
  exclude(list: 'ledger', keys: readonly number[]): void {
    const exclude = (write: LateWrite): LateWrite =>
      write.kind === 'entries' && write.list === list
        ? { ...write, before: [...write.before, ...keys] }
        : write
    store(lateWrites.all().map(exclude))
  },
  remove: (write: LateWrite): void => store(othersThan(write)),
}
