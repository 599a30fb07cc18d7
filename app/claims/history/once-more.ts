import { mayBeCarriedOut } from '@/core'

/** For a request that does no harm twice: where its answer was lost, it is sent a second time, and that answer counts. */
export async function onceMore<T>(send: () => Promise<T>): Promise<T> {
  try {
    return await send()
  } catch (error) {
    if (!mayBeCarriedOut(error)) throw error
    return send()
  }
}
