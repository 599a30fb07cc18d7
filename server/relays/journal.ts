import type { Route, Row, Scope, Upload } from '../engine'

/** Text, picture and notice messages, faxes, tax documents, and what the bank is asked for. */
export type Channel = 'sms' | 'mms' | 'notice' | 'fax' | 'taxinvoice' | 'cashbill' | 'statement' | 'bank'

interface Outgoing {
  /** A telephone, fax or business number, or the member of the automatic transfer. */
  receiver: unknown
  receiver_name?: unknown
  text: unknown
  /** By which the sender knows it. */
  request_num?: string
  /** As it came from the page. */
  content?: Row
}

/**
 * Nothing leaves this server. What a real one would send to somebody stands in this journal instead, which
 * `GET /journal` shows, newest first.
 */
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
