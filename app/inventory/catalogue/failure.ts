/** An answer without `success` is a refusal, whatever its status. */
export function refuseUnless(success: unknown, message?: unknown): asserts success {
  if (!success) throw Object.assign(new Error('refused'), { response: { data: { message } } })
}
