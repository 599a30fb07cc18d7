import { setTimeout as pause } from 'node:timers/promises'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Row } from './store'

/** Overrides the next response of a path, for tests and to try out a screen. */
export interface NextResponse {
  /** The request is executed, but the connection breaks before the response. */
  lost?: boolean
  /** The request is executed, and the response arrives this many milliseconds later. */
  late?: number
  /** The request is not executed, and the response has this HTTP status. */
  refused?: number
  /** Merged into the body of the response. */
  reply?: Row
  /** Number of responses to override; default 1. */
  times?: number
}

export type SetNextResponse = (on: string, next: NextResponse) => void

const isRecord = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function mergeDeep(below: unknown, above: Row): Row {
  const record = isRecord(below) ? below : {}
  const fields = Object.entries(above).map(([name, value]) => [
    name,
    isRecord(value) ? mergeDeep(record[name], value) : value,
  ])
  return { ...record, ...Object.fromEntries(fields) }
}

/** Applies the overrides. `on` is the path of a route, or a requested path such as "DELETE /order/7". */
export function overrideResponses(app: FastifyInstance): SetNextResponse {
  const overrides = new Map<string, NextResponse[]>()
  const current = new WeakMap<FastifyRequest, NextResponse>()

  app.addHook('preHandler', async (request, reply) => {
    const names = [request.url.split('?')[0], request.routeOptions.url ?? '']
    const [override] = names.flatMap(
      (path) => overrides.get(`${request.method} ${path.replace(/^\/api/, '')}`) ?? [],
    )
    if (!override) return
    override.times = (override.times ?? 1) - 1
    if (!override.times) for (const list of overrides.values()) list.splice(0, Number(list[0] === override))
    current.set(request, override)
    if (override.refused) {
      await reply.status(override.refused).send({ success: false, message: '요청이 거절되었습니다.' })
    }
  })
  app.addHook('preSerialization', async (request, _reply, answer) => {
    const { reply } = current.get(request) ?? {}
    return reply ? mergeDeep(answer, reply) : answer
  })
  app.addHook('onSend', async (request, reply, payload) => {
    const { late, lost } = current.get(request) ?? {}
    if (late) await pause(late)
    if (lost) reply.raw.destroy()
    return payload
  })
  return (on, next) => void overrides.set(on, [...(overrides.get(on) ?? []), { ...next }])
}
