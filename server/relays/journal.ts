import type { Route, Row, Scope, Upload } from '../engine'

/** Text, picture and notice messages, faxes, tax documents and bank orders. */
export type Channel = 'sms' | 'mms' | 'notice' | 'fax' | 'taxinvoice' | 'cashbill' | 'statement' | 'bank'

interface Outgoing {
  /** Phone, fax or business number, or the member id of an automatic transfer. */
  receiver: unknown
  receiver_name?: unknown
  text: unknown
  /** Id given by the sender. */
  request_num?: string
  /** The request as sent. */
  content?: Row
}

/** Nothing leaves this server: outgoing messages are only recorded. `GET /journal` lists them, newest first. */
export function sendOut(scope: Scope, kind: Channel, message: Outgoing, files: Upload[] = []): Row {
  const receipt_num = `${Date.now()}${Math.floor(Math.random() * 900 + 100)}`
  const entry = scope.records.add('journal', { kind, receipt_num, sender: scope.user.name, ...message })
  for (const file of files) scope.files.store(file, { kind: 'message', owner: entry.id })
  return entry
}

export const journalRoutes: Route[] = [
  {
    on: 'GET /journal',
    run: ({ records, files, input }) => ({
      data: records
        .list('journal', { kind: input.kind || undefined }, { sort: 'id desc', limit: 200 })
        .map((entry) => ({
          ...entry,
          files: files.list('message', entry.id).map(({ name, url }) => ({ name, url })),
        })),
    }),
  },
]
