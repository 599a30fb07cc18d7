import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import cors from '@fastify/cors'
import multipart from '@fastify/multipart'
import fastify, { type FastifyRequest } from 'fastify'
import { writeAnswersAs, type AnswerForm } from './answer-forms'
import { OPERATOR, refuse, Refusal, type Call, type Scope, type User } from './call'
import { SqlFile } from './database'
import { Files, fileTables, type Upload } from './files'
import { deleteUploads, readBodies, readRequest, sendAnswer, sendBytes, sendFailure, sendFile } from './http'
import { inSnakeCase } from './names'
import { checkNumbers, checkRequired } from './required-fields'
import { overrideResponses, type SetNextResponse } from './next-response'
import { runAction } from './operations'
import type { Route } from './route'
import { FieldCipher, Tokens, type Claims } from './secrets'
import { prepareTables, Records, type Row, type Tables } from './store'

export interface ServeOptions {
  port?: number
  /** Folder of the records, the files and the keys; created if missing. */
  dataDir: string
  /** No log lines. */
  quiet?: boolean
  /** For tests: writes all answers as other servers would. */
  answersAs?: readonly AnswerForm[]
}

/** What the engine serves. */
interface Definition {
  tables: Tables
  routes: Route[]
  /** The account of a session; undefined if it no longer exists. */
  userOf(records: Records, claims: Claims): User | undefined
  /** Fills an empty database; `as` returns the scope of a company. */
  firstRecords(as: (company: number) => Scope): void
  /** Draws a file that was stored as a sketch. */
  draw?: (sketch: Row) => Uint8Array
}

export interface RunningServer {
  /** Such as "http://127.0.0.1:4100"; the API is under "/api". */
  url: string
  close(): Promise<void>
  /** The scope of a company, for tests and other code outside a request. */
  as(company: number): Scope
  /** Overrides the next response of a path: lost, late, refused or changed. */
  next: SetNextResponse
}

const megabyte = 1024 ** 2
/** In megabytes: a body with a login, a body without one, and one uploaded file. */
const limits = { session: 64, everybody: 1, file: 1024 }
const anonymous: User = { num: 0, userId: '', name: '', role: '', superadmin: false, home: null }

export function isAdministrator(user: User): boolean {
  return user.superadmin || ['admin', 'master', 'manufacturer'].includes(user.role)
}

/** Guests in the operator's company do not have its rights over other companies. */
export function isOperator({ company, user }: Pick<Scope, 'company' | 'user'>): boolean {
  return company === OPERATOR && (user.home === OPERATOR || user.superadmin)
}

export async function serve(definition: Definition, options: ServeOptions): Promise<RunningServer> {
  const log = (text: string) => options.quiet || console.log(`[Server] ${text}`)
  mkdirSync(options.dataDir, { recursive: true })
  const file = new SqlFile(join(options.dataDir, 'records.db'))
  file.cipher = new FieldCipher(options.dataDir)
  const tables = { ...fileTables, ...definition.tables }
  file.transaction(() => prepareTables(file, tables))
  const allRecords = new Records(file, tables)
  const tokens = new Tokens(options.dataDir)
  const folder = join(options.dataDir, 'files')

  const app = fastify({
    exposeHeadRoutes: false,
    forceCloseConnections: true,
    // Some callers append "/api/..." to a base that ends in "/api" already.
    rewriteUrl: (request) => request.url!.replace(/^(\/api)+(?=\/)/, '/api'),
  })
  await app.register(cors, { origin: true, credentials: true, methods: ['GET', 'POST', 'PUT', 'DELETE'] })
  readBodies(app)
  sendBytes(app)
  // A browser silently repeats requests that fail on a reused connection, so connections are not reused.
  app.addHook('onRequest', async ({ headers }, reply) => {
    if (headers.origin) reply.header('connection', 'close')
  })
  await app.register(multipart, {
    limits: { fileSize: limits.file * megabyte, fieldSize: limits.session * megabyte, files: 50 },
  })
  const next = overrideResponses(app)
  writeAnswersAs(app, options.answersAs ?? [])

  const address = { origin: '' }
  const allFiles = new Files(folder, address, allRecords, definition.draw)
  const scope = (company: number, user: User): Scope => {
    const records = allRecords.of(company)
    return { company, user, records, allRecords, files: allFiles.of(records), tokens, origin: address.origin }
  }

  /** Checks the login and the rights before the body is read. */
  function admit(route: Route, request: FastifyRequest): Scope {
    const token = /^Bearer (\S+)$/.exec(request.headers.authorization ?? '')?.[1]
    const claims = token ? tokens.read(token) : undefined
    const user = claims && definition.userOf(allRecords, claims)
    const company = claims?.companykey ?? 0
    if (route.for === 'everybody') return scope(user ? company : 0, user ?? anonymous)
    if (!user) throw new Refusal(401, '로그인이 필요합니다.')
    if (route.for === 'superadmins' && !user.superadmin) refuse(403, '슈퍼관리자 권한이 필요합니다.')
    if (!company && route.for !== 'superadmins' && !route.otherCompany)
      refuse(403, '업체를 먼저 선택해주세요.')
    if (route.for?.startsWith('operator') && !isOperator({ company, user }))
      refuse(403, '운영사만 사용할 수 있습니다.')
    if (route.for?.endsWith('administrators') && !isAdministrator(user))
      refuse(403, '관리자 권한이 필요합니다.')
    return scope(company, user)
  }

  /** The request for its handler. If it names a company, that must be the session's. */
  function callOf(route: Route, scope: Scope, sent: Row, uploads: Upload[]): Call {
    const { companykey, company_key, ...input } = inSnakeCase(sent)
    const named = Number(companykey || company_key) || 0
    if (named && named !== scope.company && !route.otherCompany && route.for !== 'everybody') {
      refuse(403, '다른 업체의 정보에는 접근할 수 없습니다.')
    }
    return { ...scope, input, sent, uploads, named }
  }

  const admitted = new WeakMap<FastifyRequest, Scope>()
  const nextRoute: Route = { on: 'POST /next', run: ({ sent }) => next(sent.on, sent) }
  for (const route of [...definition.routes, nextRoute]) {
    const [method, path] = route.on.split(' ')
    app.route({
      method: method as 'GET',
      url: route.site ? path : `/api${path}`,
      bodyLimit: (route.limit ?? limits[route.for === 'everybody' ? 'everybody' : 'session']) * megabyte,
      onRequest: async (request) => void admitted.set(request, admit(route, request)),
      handler: async (request, reply) => {
        // Uploads need a session.
        if (route.for === 'everybody' && request.isMultipart()) refuse(400, '로그인 후 파일을 보내주세요.')
        const { sent, uploads } = await readRequest(request, join(folder, 'incoming'))
        try {
          const call = callOf(route, admitted.get(request)!, sent, uploads)
          const answer = allRecords.transaction(() => {
            checkNumbers(call)
            if (route.required) checkRequired(route.required, call)
            route.before?.(call)
            const fields = runAction(route, call)
            // The transaction would be over before the work is done.
            if (fields instanceof Promise) throw new Error(`${route.on} must not wait`)
            return fields
          })
          if (route.status) reply.status(route.status)
          return await sendAnswer(reply, answer, route.envelope)
        } finally {
          deleteUploads(uploads)
        }
      },
    })
  }
  app.get<{ Params: { key: string } }>('/files/:key/:name', (request, reply) => {
    const stored = allFiles.get(request.params.key)
    if (!stored || !allFiles.exists(stored.key)) return reply.status(404).type('text/plain').send('Not found')
    return sendFile(reply, allFiles.pathOf(stored.key), stored.type, stored.name)
  })
  app.setNotFoundHandler((request, reply) => {
    log(`unknown path: ${request.method} ${request.url.split('?')[0]}`)
    const message = `알 수 없는 경로입니다: ${request.method} ${request.url.split('?')[0]}`
    return reply.status(404).send({ success: false, statusCode: 404, message })
  })
  app.setErrorHandler((error, request, reply) =>
    sendFailure(reply, error, `${request.method} ${request.url}`),
  )

  const as = (company: number) => scope(company, { ...anonymous, name: '시스템', role: 'admin' })
  if (!allRecords.query('select 1 from numbers limit 1').length) {
    allRecords.transaction(() => definition.firstRecords(as))
  }
  // Helps the database to choose indexes, which depends on the size of the tables.
  file.define('pragma analysis_limit = 1000; analyze')
  allFiles.sweep()
  address.origin = await app.listen({ port: options.port ?? 0, host: '127.0.0.1' })
  log(`ready at ${address.origin}`)
  return {
    url: address.origin,
    as,
    next,
    async close() {
      await app.close()
      file.close()
    },
  }
}
