type Text = string | null | undefined

/** "480902-1000001" → "48.09.02". Of any other number, the first six characters. */
export const birthText = (number: Text): string =>
  (number ?? '').slice(0, 6).replace(/^(\d\d)(\d\d)(\d\d)$/, '$1.$2.$3')

/** The names that several people have. */
export function sharedNames(people: readonly { name?: Text }[]): Set<string> {
  const [seen, shared] = [new Set<string>(), new Set<string>()]
  for (const { name } of people) if (name) (seen.has(name) ? shared : seen).add(name)
  return shared
}
