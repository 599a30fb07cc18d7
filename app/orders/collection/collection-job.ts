import { $notify, ask, HttpError, RefusedPayload, resumableJob } from '@/core'
import { REQUEST_LIFETIME_MS } from '@/core/http/write'
import { isCollected } from '@/core/order/line'
import { lineOfStored } from '@/core/order/line-sources'
import { terminateAutoDebits } from './auto-debit'

/** A collection, and the automatic transfers that end with it. */
interface Collection {
  orderId: number
  /** Numbers of the order's lines that come back. */
  lines: (number | null)[]
  memberIds: string[]
  sentAt: number
  /** False while the response is missing. */
  isRegistered: boolean
}

/** A colleague may have cancelled the collection, or collected other devices of the order. */
async function exists({ orderId, lines }: Collection): Promise<boolean> {
  const { products } = await ask('GET /orderDetail/:id', { id: orderId }, { silent: true })
  const collected = products.map(lineOfStored).filter(isCollected)
  return lines.every((num) => collected.some((line) => line.num === num))
}

/** After an interruption, checks the order but sends nothing. The request contains names, so it is not stored. */
async function findRegistered(work: Collection) {
  if (await exists(work)) return { isRegistered: true }
  // The outcome is still unknown, so the job stays.
  if (Date.now() < work.sentAt + REQUEST_LIFETIME_MS) throw new HttpError('no response yet', { url: '' })
  throw new RefusedPayload('회수가 등록되어 있지 않습니다.')
}

async function endTransfers(work: Collection): Promise<void> {
  const { orderId, memberIds } = work
  try {
    if (memberIds.length && (await exists(work))) await terminateAutoDebits(orderId, memberIds)
  } catch (error) {
    const text = `주문번호 ${orderId}\n자동이체가 해지되었는지 알 수 없습니다. 프로그램을 다시 시작하면 이어서 해지합니다.`
    $notify('warning', 'CMS 자동이체 해지 확인 필요', text)
    throw error
  }
}

export const collection = resumableJob<Collection>('collection', [findRegistered, endTransfers])

/**
 * Resolves when the collection is registered: true if an earlier try without a response has done it. The transfers end
 * afterwards, also if the program is closed.
 */
export function registerCollection(
  about: Pick<Collection, 'orderId' | 'lines' | 'memberIds'>,
  send: () => Promise<unknown>,
): Promise<boolean> {
  const { orderId } = about
  const id = `${orderId}-${Date.now()}`
  const work = { ...about, sentAt: Date.now(), isRegistered: false }
  const earlier = collection
    .pendingIds()
    .filter((one) => Number.parseInt(one) === orderId && !collection.pending(one)?.isRegistered)
  const isDoneEarlier = async () => earlier.length > 0 && (await exists(work))
  return new Promise((resolve, reject) => {
    async function register() {
      // The user has decided again which transfers end.
      earlier.forEach(collection.discard)
      let isEarlier = await isDoneEarlier()
      if (!isEarlier)
        await send().catch(async (error) => {
          isEarlier = await isDoneEarlier()
          if (!isEarlier) throw error
        })
      resolve(isEarlier)
      return { isRegistered: true }
    }
    collection.run(id, work, register).catch((error) => {
      reject(error)
      const resume = () =>
        collection.resume(id).catch((fault: Error) => console.error('회수 확인:', fault.message))
      if (collection.pending(id)) setTimeout(resume, REQUEST_LIFETIME_MS)
    })
  })
}
