/*
 * Sends a prescription file to the server for OCR and brings the differing shapes of the answer
 * into one list of labels and texts.
 */
import type { Recognised, RecognisedField } from '@bridge/server'
import { ask, type AskOptions } from '@/core'

/** The server returns a list of fields, or an object with values by name. */
function recognisedFields(data: Recognised | null | undefined): RecognisedField[] {
  if (Array.isArray(data)) return data
  if (typeof data !== 'object' || data === null) return []
  // Fields at the top level come before those of the first image.
  const inside = data.fields ?? data.images?.[0]?.fields
  if (Array.isArray(inside)) return inside
  // Nested objects, booleans and nulls are dropped, and numbers become text.
  return Object.entries(data).flatMap(([name, value]) =>
    typeof value === 'string' || typeof value === 'number' ? [{ name, inferText: String(value) }] : [],
  )
}

export async function recognisePrescription(file: File, options?: AskOptions): Promise<RecognisedField[]> {
  // The options come last, so a caller's timeout replaces this one.
  const { data } = await ask('POST /diabetesAnalyzePrescription', { file }, { timeout: 60_000, ...options })
  return recognisedFields(data)
}
