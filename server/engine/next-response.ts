import { setTimeout as pause } from 'node:timers/promises'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Row } from './store'

/** How the next answer of a path comes out: for tests, and to see what a screen does then. */
export interface NextResponse {
  /** The work is done, but its answer never arrives. */
  lost?: boolean
  /** The work is done, and its answer arrives that many milliseconds later. */
  late?: number
  /** Nothing is done, and the answer has this HTTP status. */
  refused?: number
  /** Laid over what the answer says. */
  reply?: Row
  /** For how many answers that holds; one where nothing is said. */
  times?: number
}

export type SetNextResponse = (on: string, next: NextResponse) => void

const isRecord = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function laidOver(below: unknown, above: Row): Row {
  const record = isRecord(below) ? below : {}
  const fields = Object.entries(above).map(([name, value]) => [
    name,
    isRecord(value) ? laidOver(record[name], value) : value,
  ])
  return { ...record, ...Object.fromEntries(fields) }
}

/** Lets answers come out as they were said to; a path is named as in the routes, or as it is asked ("DELETE /order/7"). */
export function overrideResponses(app: FastifyInstance): SetNextResponse {
  const said = new Map<string, NextResponse[]>()
  const current = new WeakMap<FastifyRequest, NextResponse>()

  app.addHook('preHandler', async (request, reply) => {
    const names = [request.url.split('?')[0], request.routeOptions.url ?? '']
    const [waiting] = names.flatMap(
      (path) => said.get(`${request.method} ${path.replace(/^\/api/, '')}`) ?? [],
    )
    if (!waiting) return
    waiting.times = (waiting.times ?? 1) - 1
    if (!waiting.times) for (const list of said.values()) list.splice(0, Number(list[0] === waiting))
    current.set(request, waiting)
    if (waiting.refused) {
      await reply.status(waiting.refused).send({ success: false, message: '요청이 거절되었습니다.' })
    }
  })
  app.addHook('preSerialization', async (request, _reply, answer) => {
    const { reply } = current.get(request) ?? {}
    return reply ? laidOver(answer, reply) : answer
  })
  app.addHook('onSend', async (request, reply, payload) => {
    const { late, lost } = current.get(request) ?? {}
    if (late) await pause(late)
    if (lost) reply.raw.destroy()
    return payload
  })
  return (on, next) => void said.set(on, [...(said.get(on) ?? []), { ...next }])
}
