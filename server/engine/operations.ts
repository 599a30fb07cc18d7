/*
 * Turns a declared route and a call into the fields of a response. A `run` function or a fixed
 * `answer` supplies them directly; the other actions build a filter from `matchBy` and `where`,
 * work through the records in the call, and pass single rows or lists through `serialize`. Create,
 * save and update take their values from `writableFields`. Nothing here waits, since the caller
 * runs it inside a transaction, where a refusal also undoes earlier writes.
 */
import { refuse, type Call } from './call'
import { inCamelCase } from './names'
import type { Route } from './route'
import type { Records, Row } from './store'

/** Fields of a request that are not stored, unless the table declares them. */
const UNSTORED = new Set([
  'companykey',
  'companyKey',
  'company_key',
  'created_at',
  'updated_at',
  'force',
  'check_only',
])

/** The fields that the request may write, under the table's names. The record's own number is left out. */
export function writableFields({ records, input, sent }: Call, table: string, only?: string[]): Row {
  const { renames = {}, secret = [], names, columns = {} } = records.tables[table]
  const key = records.key(table)
  const isProtected = (name: string) => name === key || (UNSTORED.has(name) && !(name in columns))
  // `only` and `secret` are compared before `renames` applies, so they must list the names used in
  // the request. An empty secret is dropped: responses omit secrets, so a form that sends the
  // blank field back keeps the stored value.
  return Object.fromEntries(
    Object.entries(names === 'as sent' ? sent : input)
      .filter(([name]) => !isProtected(name) && (!only || only.includes(name)))
      .filter(([name, value]) => !(secret.includes(name) && value === ''))
      .map(([name, value]) => [renames[name] ?? name, value]),
  )
}

/** The record for a response: without secret fields, and with the names that clients expect. */
export function serialize(records: Records, table: string, row: Row): Row {
  const { secret = [], names } = records.tables[table]
  // Secrets go first because they are listed under stored names, which no longer match after the
  // change to camelCase.
  const visible = secret.length
    ? Object.fromEntries(Object.entries(row).filter(([name]) => !secret.includes(name)))
    : row
  return names === 'camel' ? inCamelCase(visible) : visible
}

/** Runs a route's action. Returns the fields of the response. */
export function runAction(route: Route, call: Call): unknown {
  if ('run' in route) return route.run(call) ?? {}
  if ('answer' in route) return route.answer

  const { records, input, sent } = call
  const { where = {}, only, sort } = route
  // `input` has only snake_case names, so a `matchBy` name such as `orderId` is found in `sent`.
  const filters = (route.matchBy ?? []).map((name) => [name, input[name] ?? sent[name]])

  if ('list' in route) {
    const table = route.list
    const search = route.search && { text: input.search ?? input.query, in: route.search }
    // `where` is spread last, so a request cannot replace its fixed values.
    const rows = records.list(table, { ...Object.fromEntries(filters), ...where }, { sort, search })
    return { data: rows.map((row) => serialize(records, table, row)) }
  }

  // From here on a missing field matches no record, instead of all.
  const picked = { ...Object.fromEntries(filters.map(([name, value]) => [name, value ?? null])), ...where }
  const byNumber = (table: string) => {
    const key = records.key(table)
    // With `key: 'order_id'` on a table numbered by `id`, the input `{ order_id: 7 }` gives `{ id:
    // 7 }`. Without a number the null matches no record.
    return { [key]: input[route.key ?? key] ?? input.num ?? input.id ?? null }
  }
  // `data` is built before `after` runs, so what `after` writes to the table does not show unless
  // it returns its own `data`, which replaces this one.
  const done = (message: string, table: string, row: Row) => ({
    message,
    data: serialize(records, table, row),
    affectedRows: 1,
    ...route.after?.(call, row),
  })

  if ('get' in route) {
    const row = records.first(route.get, filters.length ? picked : byNumber(route.get), { sort })
    return { data: row ? serialize(records, route.get, row) : null }
  }
  if ('create' in route) {
    const row = records.add(route.create, { ...writableFields(call, route.create, only), ...where })
    return { insertId: row[records.key(route.create)], ...done('등록되었습니다.', route.create, row) }
  }
  if ('save' in route) {
    return done(
      '저장되었습니다.',
      route.save,
      records.save(route.save, picked, writableFields(call, route.save, only)),
    )
  }
  if ('update' in route) {
    const [number] = Object.values(byNumber(route.update))
    // `where` comes after the request's fields here: it is written, and does not restrict which
    // record is found.
    const row = records.change(route.update, number, {
      ...writableFields(call, route.update, only),
      ...where,
    })
    return done('저장되었습니다.', route.update, row ?? refuse(404, '해당 정보를 찾을 수 없습니다.'))
  }

  const removed = records.list(route.remove, filters.length ? picked : byNumber(route.remove))
  // Only a removal by number must find something; one by `matchBy` may remove nothing and reports
  // 0.
  if (!removed.length && !filters.length) refuse(404, '해당 정보를 찾을 수 없습니다.')
  const key = records.key(route.remove)
  // Rows are removed one at a time so that `after` receives each of them, already deleted. The
  // fields it returns are not used here.
  for (const row of removed) {
    records.remove(route.remove, { [key]: row[key] })
    route.after?.(call, row)
  }
  return { message: '삭제되었습니다.', affectedRows: removed.length }
}
