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
export function written({ records, input, sent }: Call, table: string, only?: string[]): Row {
  const { renames = {}, secret = [], names } = records.tables[table]
  const key = records.key(table)
  return Object.fromEntries(
    Object.entries(names === 'as sent' ? sent : input)
      .filter(([name]) => name !== key && !steering.has(name) && (!only || only.includes(name)))
      .filter(([name, value]) => !(secret.includes(name) && value === ''))
      .map(([name, value]) => [renames[name] ?? name, value]),
  )
}

/** A record as pages read it. */
export function shown(records: Records, table: string, row: Row): Row {
  const { secret = [], names } = records.tables[table]
  const open = secret.length
    ? Object.fromEntries(Object.entries(row).filter(([name]) => !secret.includes(name)))
    : row
  return names === 'camel' ? inCamelCase(open) : open
}

function place(as: string, value: unknown): Row {
  const [name, ...inner] = as.split('.')
  return { [name]: inner.length ? place(inner.join('.'), value) : value }
}

/** Carries out the action of a route and answers the fields of its reply. */
export function perform(route: Route, call: Call): unknown {
  if ('run' in route) return route.run(call) ?? {}
  if ('answer' in route) return structuredClone(route.answer)

  const { records, input } = call
  const { as = 'data', by = [], where = {} } = route
  const picked = Object.fromEntries(by.map((name) => [name, input[name]]))
  const number = (table: string) => input[route.key ?? records.key(table)] ?? input.num ?? input.id
  const show = (table: string, row: Row) => place(as, shown(records, table, row))

  if ('list' in route) {
    const search = route.search && { text: input.search ?? input.query, in: route.search }
    const rows = records.list(route.list, { ...picked, ...where }, { sort: route.sort, search })
    return place(
      as,
      rows.map((row) => shown(records, route.list, row)),
    )
  }
  if ('get' in route) {
    const row = by.length
      ? records.first(route.get, picked, { sort: route.sort })
      : records.get(route.get, number(route.get))
    return row ? show(route.get, row) : place(as, null)
  }
  if ('create' in route) {
    const row = records.add(route.create, { ...written(call, route.create, route.only), ...where })
    const insertId = row[records.key(route.create)]
    return {
      message: '등록되었습니다.',
      ...show(route.create, row),
      insertId,
      affectedRows: 1,
      ...route.after?.(call, row),
    }
  }
  if ('update' in route) {
    const values = { ...written(call, route.update, route.only), ...where }
    const row = records.change(route.update, number(route.update), values)
    if (!row) refuse(404, '해당 정보를 찾을 수 없습니다.')
    return {
      message: '저장되었습니다.',
      ...show(route.update, row),
      affectedRows: 1,
      ...route.after?.(call, row),
    }
  }
  if ('save' in route) {
    const row = records.save(route.save, { ...picked, ...where }, written(call, route.save, route.only))
    return {
      message: '저장되었습니다.',
      ...show(route.save, row),
      affectedRows: 1,
      ...route.after?.(call, row),
    }
  }
  const table = route.remove
  const gone = by.length
    ? records.list(table, { ...picked, ...where })
    : records.list(table, { [records.key(table)]: number(table) ?? null })
  if (!gone.length && !by.length) refuse(404, '해당 정보를 찾을 수 없습니다.')
  for (const row of gone) records.remove(table, { [records.key(table)]: row[records.key(table)] })
  const more = gone.map((row) => route.after?.(call, row))
  return { message: '삭제되었습니다.', affectedRows: gone.length, ...Object.assign({}, ...more) }
}
