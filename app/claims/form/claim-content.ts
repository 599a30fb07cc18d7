/** What a claim says, however the server writes its numbers: by this a claim is known whose number never arrived. */
export const normalizedContent = (sent: object): string =>
  JSON.stringify(
    Object.entries(sent)
      .map(([name, value]) => [
        name,
        value && typeof value === 'object'
          ? normalizedContent(value)
          : String(value ?? '')
              .trim()
              .replace(/^0+(?=\d)/, ''),
      ])
      .sort(),
  )
