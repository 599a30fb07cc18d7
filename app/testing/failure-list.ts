/*
 * Keeps failure records in one array that the test and the fake endpoints share, so a record added
 * through either is seen by both.
 */
import type { AutomationFailure } from '@bridge/server'

/** The server's failure list for `fakeServer`; a test adds what other computers have stored. */
export function failureList(stored: Partial<AutomationFailure>[] = []) {
  let last = 100
  const add = (failure: Partial<AutomationFailure>) => {
    // New records go to the front. The first gets number 101, the next 102.
    stored.unshift({ num: ++last, created_at: new Date().toISOString(), ...failure })
    return last
  }
  return {
    stored,
    add,
    answers: {
      'GET /automationFailure': () => ({ data: { failures: [...stored] } }),
      'POST /automationFailure': (sent: Record<string, any>) => ({
        data: {
          id: add({
            patient_id: sent.patientId,
            patient_name: sent.patientName,
            order_id: sent.orderId,
            failure_step: sent.failureStep,
            failure_reason: sent.failureReason,
          }),
        },
      }),
      'DELETE /automationFailure/:num': ({ num }: { num: string | number }) => {
        const at = stored.findIndex((one) => one.num === Number(num))
        // Without the check, an unknown number would give `splice(-1, 1)` and remove the last
        // record.
        if (at >= 0) stored.splice(at, 1)
        return {}
      },
    },
  }
}
