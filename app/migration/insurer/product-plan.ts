import type { NhisOxygenProduct, OxygenDevice } from '@bridge/server'

export type DeviceType = '가정용' | '휴대용'

/** The fetched devices of one name. */
export interface OxygenProductPlanEntry {
  /** Unchanged from the insurer's list. */
  name: string
  total: number
  /** Devices that are not registered yet. */
  newCount: number
  /** The kind of most registered devices of that name. */
  matchedType: DeviceType | null
  type: DeviceType
  /** No choice needed: no new devices, and the kind is known. */
  locked: boolean
}

const normalizeProductName = (name: unknown): string =>
  String(name ?? '')
    .trim()
    .replace(/\s+/g, ' ')

const isNothing = (value: unknown) => value === null || value === undefined || value === ''

/** The kind of most registered devices by name. A tie counts as home. */
function productTypeByMajority(devices: readonly OxygenDevice[]): Map<string, DeviceType> {
  const portable = new Map<string, number>()
  for (const { oxy_name, oxy_rental_type: kind } of devices) {
    const name = normalizeProductName(oxy_name)
    if (!name || isNothing(kind)) continue
    portable.set(name, (portable.get(name) ?? 0) + (Number(kind) === 0 ? 1 : -1))
  }
  return new Map([...portable].map(([name, lead]) => [name, lead > 0 ? '휴대용' : '가정용']))
}

export function planOxygenProductImport(
  products: readonly NhisOxygenProduct[],
  devices: readonly OxygenDevice[],
): OxygenProductPlanEntry[] {
  const types = productTypeByMajority(devices)
  const registered = new Set(devices.map(({ oxy_number }) => String(oxy_number ?? '').trim()))
  const plan = new Map<string, OxygenProductPlanEntry>()
  for (const { productName, productNumber } of products) {
    const name = productName ?? ''
    const matchedType = types.get(normalizeProductName(name)) ?? null
    const entry = plan.get(name) ?? {
      name,
      total: 0,
      newCount: 0,
      matchedType,
      type: matchedType ?? '가정용',
      locked: false,
    }
    const number = String(productNumber ?? '').trim()
    entry.total++
    if (!number || !registered.has(number)) entry.newCount++
    plan.set(name, entry)
  }
  return [...plan.values()].map((entry) => ({
    ...entry,
    locked: entry.newCount === 0 && entry.matchedType !== null,
  }))
}

/** Texts above the choice of kinds; "**" marks bold text. */
export function planLines(plan: readonly OxygenProductPlanEntry[]): string[] {
  const sum = (count: (entry: OxygenProductPlanEntry) => number) =>
    plan.reduce((total, entry) => total + count(entry), 0)
  const [fetched, fresh] = [sum(({ total }) => total), sum(({ newCount }) => newCount)]
  const matched = plan.filter(({ matchedType }) => matchedType).length
  const locked = plan.filter(({ locked }) => locked).length
  return [
    fresh
      ? `가져온 ${fetched}개 중 산소발생기 **${fresh}개**가 새로 등록됩니다.`
      : `가져온 ${fetched}개는 모두 산소발생기로 등록되어 있습니다 (새로 등록될 기기 없음).`,
    matched ? `기존 등록분에서 제품 **${matched}종**의 타입을 자동매칭했습니다.` : '',
    locked
      ? `그중 **${locked}종**은 새로 등록될 기기가 없어 잠갔습니다 — 타입을 다시 고르지 않아도 됩니다.`
      : '',
    locked < plan.length ? '나머지 제품은 타입을 선택해주세요.' : '',
    '중복은 저장되지 않습니다.',
  ].filter(Boolean)
}
