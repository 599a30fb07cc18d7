/** Ignores field order and leading zeros. Identifies a stored claim whose id got lost with the response. */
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
