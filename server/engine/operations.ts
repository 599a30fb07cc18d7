import { refuse, type Call } from './call'
import { inCamelCase } from './names'
import type { Route } from './route'
import type { Records, Row } from './store'

/** Fields that steer a request and are never part of a record. */
const steering = new Set([
  'companykey',
  'companyKey',
  'company_key',
  'created_at',
  'updated_at',
  'force',
  'check_only',
])

/** What the request wrote, under the names of the table; the record's own number stays out. */
export function writableFields({ records, input, sent }: Call, table: string, only?: string[]): Row {
  const { renames = {}, secret = [], names, columns = {} } = records.tables[table]
  const key = records.key(table)
  // The time of creation is ours, except where the table says that people write it.
  const own = (name: string) => name === key || (steering.has(name) && !(name in columns))
  return Object.fromEntries(
    Object.entries(names === 'as sent' ? sent : input)
      .filter(([name]) => !own(name) && (!only || only.includes(name)))
      .filter(([name, value]) => !(secret.includes(name) && value === ''))
      .map(([name, value]) => [renames[name] ?? name, value]),
  )
}

/** A record as pages read it. */
export function serialize(records: Records, table: string, row: Row): Row {
  const { secret = [], names } = records.tables[table]
  const open = secret.length
    ? Object.fromEntries(Object.entries(row).filter(([name]) => !secret.includes(name)))
    : row
  return names === 'camel' ? inCamelCase(open) : open
}

/** Carries out the action of a route and answers the fields of its reply. */
export function runAction(route: Route, call: Call): unknown {
  if ('run' in route) return route.run(call) ?? {}
  if ('answer' in route) return route.answer

  const { records, input, sent } = call
  const { where = {}, only, sort } = route
  const chosen = (route.matchBy ?? []).map((name) => [name, input[name] ?? sent[name]])

  if ('list' in route) {
    const table = route.list
    const search = route.search && { text: input.search ?? input.query, in: route.search }
    const rows = records.list(table, { ...Object.fromEntries(chosen), ...where }, { sort, search })
    return { data: rows.map((row) => serialize(records, table, row)) }
  }

  // From here on the request must say which record: a missing field fits none, instead of all.
  const picked = { ...Object.fromEntries(chosen.map(([name, value]) => [name, value ?? null])), ...where }
  const numbered = (table: string) => {
    const key = records.key(table)
    return { [key]: input[route.key ?? key] ?? input.num ?? input.id ?? null }
  }
  const done = (message: string, table: string, row: Row) => ({
    message,
    data: serialize(records, table, row),
    affectedRows: 1,
    ...route.after?.(call, row),
  })

  if ('get' in route) {
    const row = records.first(route.get, chosen.length ? picked : numbered(route.get), { sort })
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
    const [number] = Object.values(numbered(route.update))
    const row = records.change(route.update, number, {
      ...writableFields(call, route.update, only),
      ...where,
    })
    return done('저장되었습니다.', route.update, row ?? refuse(404, '해당 정보를 찾을 수 없습니다.'))
  }

  const gone = records.list(route.remove, chosen.length ? picked : numbered(route.remove))
  if (!gone.length && !chosen.length) refuse(404, '해당 정보를 찾을 수 없습니다.')
  const key = records.key(route.remove)
  for (const row of gone) {
    records.remove(route.remove, { [key]: row[key] })
    route.after?.(call, row)
  }
  return { message: '삭제되었습니다.', affectedRows: gone.length }
}
