import type { StoredOrder } from '@bridge/server'
import { ask, createOnce, RefusedPayload } from '@/core'
import { dayOf } from '@/core/days'

const read = async (id: number) => (await ask('GET /orderDetail/:id', { id }, { silent: true })).order
const endOf = ({ rental_end }: StoredOrder) => dayOf(rental_end)

/**
 * Moves the end of a rental once, counted from the end that the user has `seen`: what a colleague has extended meanwhile is
 * not topped, and without an answer the server is asked how the rental stands. `move` is given the order as it is now.
 */
export async function moveEnd(
  id: number,
  seen: string,
  move: (now: StoredOrder) => Promise<unknown>,
): Promise<void> {
  const now = await read(id)
  if (endOf(now) !== seen)
    throw new RefusedPayload(`대여 종료일이 이미 ${endOf(now) || '없음'}(으)로 바뀌어 연장하지 않았습니다.`)
  await createOnce(
    async () => (await move(now), true),
    async () => endOf(await read(id)) !== seen || undefined,
  )(undefined)
}
