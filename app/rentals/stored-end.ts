import { ask, createOnce, RefusedPayload } from '@/core'
import { dayOf } from '@/core/days'

/** The end of a rental as the server has it now, "YYYY-MM-DD". */
async function storedEnd(id: number): Promise<string> {
  return dayOf((await ask('GET /orderDetail/:id', { id }, { silent: true })).order.rental_end)
}

/**
 * Moves the end of a rental once, counted from the end that the user has `seen`: what a colleague has extended meanwhile is
 * not topped, and without an answer the server is asked how the rental stands.
 */
export async function moveEnd(id: number, seen: string, move: () => Promise<unknown>): Promise<void> {
  const now = await storedEnd(id)
  if (now !== seen)
    throw new RefusedPayload(`대여 종료일이 이미 ${now || '없음'}(으)로 바뀌어 연장하지 않았습니다.`)
  await createOnce(
    async () => (await move(), true),
    async () => (await storedEnd(id)) !== seen || undefined,
  )(undefined)
}
