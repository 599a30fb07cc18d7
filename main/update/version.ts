const VERSION = /^v?(\d+)\.(\d+)\.(\d+)$/i

/** "v1.2.3" → [1, 2, 3]. Null for other tags, such as "crawlers-latest". */
export const parseVersion = (text: unknown) =>
  VERSION.exec(String(text ?? '').trim())
    ?.slice(1)
    .map(Number) ?? null

export function isNewer(version: string, than: string): boolean {
  const [a, b] = [parseVersion(version), parseVersion(than)]
  if (!a || !b) return false
  const differing = a.findIndex((number, place) => number !== b[place])
  return differing >= 0 && a[differing] > b[differing]
}

/** A made-up next version for `previewUpdateFlow`. */
export function nextVersionLabel(version: string): string {
  const parts = version.split('.')
  if (parts.length < 3 || !/^\d+$/.test(parts[2])) return version || '0.0.1'
  return [parts[0], parts[1], Number(parts[2]) + 1, ...parts.slice(3)].join('.')
}
