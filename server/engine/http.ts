import { createReadStream, createWriteStream, rmSync, statSync, writeFileSync } from 'node:fs'
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { Refusal, Reply } from './call'
import { decodeDataUrl, typeOfFile, type Upload } from './files'
import type { Row } from './store'

/** Parses every type of body that pages, the host and scripts send. An empty body becomes an empty record. */
export function readBodies(app: FastifyInstance): void {
  const json = app.getDefaultJsonParser('error', 'error')
  app.removeAllContentTypeParsers()
  app.addContentTypeParser('application/json', { parseAs: 'string' }, (request, body, done) => {
    if (!String(body).trim()) done(null, {})
    else void json(request, String(body), done)
  })
  app.addContentTypeParser(
    'application/x-www-form-urlencoded',
    { parseAs: 'string' },
    async (_: FastifyRequest, body: string) => Object.fromEntries(new URLSearchParams(String(body))),
  )
  app.addContentTypeParser('*', { parseAs: 'string' }, async (_: FastifyRequest, body: string) => ({
    text: body,
  }))
}

const encoder = new TextEncoder()

/** Encodes responses before they are sent: the socket takes ten times as long for Korean text. */
export function sendBytes(app: FastifyInstance): void {
  app.addHook('onSend', async (_request, _reply, payload) =>
    typeof payload === 'string' ? Buffer.from(encoder.encode(payload).buffer) : payload,
  )
}

/** Merges path, query and body into one record, in which the path wins. Files are stored in `incoming`. */
export async function readRequest(
  request: FastifyRequest,
  incoming: string,
): Promise<{ sent: Row; uploads: Upload[] }> {
  const uploads: Upload[] = []
  let body: Row = {}
  const uploadFor = (field: string, name: string, type: string): Upload => ({
    field,
    name: name.split(/[\\/]/).pop() || 'file',
    type: typeOfFile(name, type),
    size: 0,
    path: join(incoming, randomUUID()),
  })
  if (request.isMultipart()) {
    for await (const part of request.parts()) {
      if (part.type === 'field') body[part.fieldname] = part.value
      else {
        const upload = uploadFor(part.fieldname, part.filename, part.mimetype)
        await pipeline(part.file, createWriteStream(upload.path))
        uploads.push({ ...upload, size: statSync(upload.path).size })
      }
    }
  } else {
    body = (Array.isArray(request.body) ? { list: request.body } : (request.body as Row)) ?? {}
    for (const [field, value] of Object.entries(body)) {
      // The desktop program sends files as records with a data URL.
      if (!value?.isFile) continue
      const { bytes, type } = decodeDataUrl(value.fileData)
      const upload = uploadFor(field, String(value.fileName ?? field), value.fileType || type)
      writeFileSync(upload.path, bytes)
      uploads.push({ ...upload, size: bytes.length })
    }
  }
  return { sent: { ...(request.query as Row), ...body, ...(request.params as Row) }, uploads }
}

export function deleteUploads(uploads: Upload[]): void {
  for (const { path } of uploads) rmSync(path, { force: true })
}

/** The browser displays the file by its type, but never runs scripts in it. */
export function sendFile(reply: FastifyReply, path: string, type: string, name: string): FastifyReply {
  return fileHeaders(reply, type, name)
    .header('Content-Length', statSync(path).size)
    .send(createReadStream(path))
}

function fileHeaders(reply: FastifyReply, type: string, name: string): FastifyReply {
  if (/html|svg|xml(?!formats)/.test(type)) reply.header('Content-Security-Policy', 'sandbox')
  return reply
    .type(type)
    .header('Content-Disposition', `inline; filename*=UTF-8''${encodeURIComponent(name)}`)
    .header('X-Content-Type-Options', 'nosniff')
}

const SUCCESS = { success: true, code: 200, statusCode: 200 }

/** Sends an answer in its envelope. The usual one has the success fields that nearly all clients check. */
export async function sendAnswer(
  reply: FastifyReply,
  answer: unknown,
  envelope?: 'doubled',
): Promise<FastifyReply> {
  if (answer instanceof Reply) {
    const { status = 200, type, name = 'file', path } = answer.options
    if (path) return sendFile(reply, path, type!, name)
    const body = await answer.body
    if (!type) return reply.status(status).send(body)
    if (typeof body === 'string') return reply.status(status).type(type).send(body)
    return fileHeaders(reply, type, name).send(Buffer.from(body as Uint8Array))
  }
  const fields = answer as Row
  if (envelope === 'doubled') {
    const { message, ...inner } = fields
    return reply.send({ status: 'success', message, data: { success: true, ...inner } })
  }
  return reply.send({ ...SUCCESS, ...fields })
}

/** A `Refusal` is sent with its status and message. Other errors get a general message; server errors are logged. */
export function sendFailure(reply: FastifyReply, error: unknown, where: string): FastifyReply {
  const known = error instanceof Refusal ? error : undefined
  const status = known?.status ?? (error as { statusCode?: number }).statusCode ?? 500
  if (status >= 500) console.error(`[Server] ${where}:`, error)
  const message =
    known?.message ??
    (status >= 500
      ? '서버에서 오류가 발생했습니다.'
      : status === 413
        ? '보낸 내용이 너무 큽니다.'
        : '요청을 읽을 수 없습니다.')
  return reply.status(status).send({ success: false, statusCode: status, message, ...known?.fields })
}
