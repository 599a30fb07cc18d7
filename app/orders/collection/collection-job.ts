import { $notify, ask, RefusedPayload, resumableJob } from '@/core'
import { dayOf } from '@/core/days'
import { terminateAutoDebits } from './auto-debit'

/** A collection, and the automatic transfers that end with it. */
interface Collection {
  orderId: number
  /** "YYYY-MM-DD" */
  returnDate: string
  /** Partial collections that existed before. */
  earlier: number[]
  memberIds: string[]
  /** False while the response is missing. */
  isRegistered: boolean
}

const readCollection = (orderId: number) =>
  ask('GET /checkReturnStatus/:orderId', { orderId }, { silent: true })

/** A colleague may have collected other devices on another day. */
async function exists({ orderId, earlier, returnDate }: Collection): Promise<boolean> {
  const { isReturned, returnInfo, partialReturns } = await readCollection(orderId)
  const added = (partialReturns ?? []).filter(({ num }) => !earlier.includes(num))
  const found = isReturned && returnInfo ? [returnInfo, ...added] : added
  return found.some((one) => dayOf(one.returnDate) === returnDate)
}

/** Replaced by the request itself, whose input holds names. After an interruption nothing is sent again. */
async function findRegistered(work: Collection) {
  if (!(await exists(work))) throw new RefusedPayload('회수가 등록되어 있지 않습니다.')
  return { isRegistered: true }
}

async function endTransfers(work: Collection): Promise<void> {
  const { orderId, memberIds } = work
  try {
    // A colleague may have cancelled the collection.
    if (memberIds.length && (await exists(work))) await terminateAutoDebits(orderId, memberIds)
  } catch (error) {
    const text = `주문번호 ${orderId}\n자동이체가 해지되었는지 알 수 없습니다. 프로그램을 다시 시작하면 이어서 해지합니다.`
    $notify('warning', 'CMS 자동이체 해지 확인 필요', text)
    throw error
  }
}

export const collection = resumableJob<Collection>('collection', [findRegistered, endTransfers])

/** Resolves when the collection is registered. The transfers end afterwards, also if the program is closed. */
export async function registerCollection(
  { orderId, returnDate }: Pick<Collection, 'orderId' | 'returnDate'>,
  memberIds: string[],
  send: () => Promise<unknown>,
): Promise<void> {
  const { partialReturns } = await readCollection(orderId)
  const earlier = (partialReturns ?? []).map(({ num }) => num)
  await new Promise<void>((resolve, reject) => {
    const register = async () => {
      await send()
      resolve()
      return { isRegistered: true }
    }
    const work = { orderId, returnDate, earlier, memberIds, isRegistered: false }
    collection.run(`${orderId}-${Date.now()}`, work, register).catch(reject)
  })
}

/** Whether an earlier try without a response has registered the collection. Its transfers then end, too. */
export async function wasRegistered(orderId: number): Promise<boolean> {
  for (const id of collection.pendingIds().filter((one) => Number.parseInt(one) === orderId)) {
    const work = collection.pending(id)
    if (!work || work.isRegistered) continue
    const isFound = await exists(work)
    void collection.resume(id).catch((error: Error) => console.error('회수 확인:', error.message))
    if (isFound) return true
  }
  return false
}
