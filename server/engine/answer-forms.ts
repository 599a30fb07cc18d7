import type { FastifyInstance } from 'fastify'

type Convert = (value: unknown) => unknown

const isEmptyList = (value: unknown) => Array.isArray(value) && !value.length
const isExact = (text: string) => /^[1-9]\d{0,14}$/.test(text)

/** How other servers over a relational database write the same answer. */
const FORMS = {
  /** No field for an empty list. */
  noLists: (value) => (isEmptyList(value) ? undefined : value),
  nullLists: (value) => (isEmptyList(value) ? null : value),
  /** Numbers as texts and digits as numbers. Flags are "1" and "0". */
  swapped: (value) =>
    typeof value === 'number' || typeof value === 'boolean'
      ? String(Number(value))
      : typeof value === 'string' && isExact(value)
        ? Number(value)
        : value,
  /** Columns of fixed width. */
  padded: (value) => (typeof value === 'string' ? `${value}  ` : value),
} satisfies Record<string, Convert>

export type AnswerForm = keyof typeof FORMS

function convertAll(value: unknown, convert: Convert): unknown {
  if (typeof value !== 'object' || value === null) return convert(value)
  if (Array.isArray(value)) return convert(value.map((item) => convertAll(item, convert)))
  // Objects such as dates have a JSON text of their own.
  if ('toJSON' in value) return value
  const fields = Object.entries(value).map(([name, inner]) => [name, convertAll(inner, convert)])
  return Object.fromEntries(fields)
}

/** Writes all answers in these forms, one after the other, except those of the mock insurer. */
export function writeAnswersAs(app: FastifyInstance, forms: readonly AnswerForm[]): void {
  app.addHook('preSerialization', async ({ url }, _reply, answer) =>
    url.startsWith('/insurer')
      ? answer
      : forms.reduce<unknown>((answer, form) => convertAll(answer, FORMS[form]), answer),
  )
}
