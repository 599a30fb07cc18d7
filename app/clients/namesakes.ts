type Text = string | null | undefined

/** The birthday that a resident number begins with, as "48.09.02"; of any other number its first letters. */
export const birthText = (number: Text): string =>
  (number ?? '').slice(0, 6).replace(/^(\d\d)(\d\d)(\d\d)$/, '$1.$2.$3')

/** Names that several of them have. */
export function sharedNames(people: readonly { name?: Text }[]): Set<string> {
  const [met, shared] = [new Set<string>(), new Set<string>()]
  for (const { name } of people) if (name) (met.has(name) ? shared : met).add(name)
  return shared
}
