import { failureText } from '../failure-text'
import { log } from '../log'

/** Adds `success` to the result of `work`. If it fails, logs the error after the text `failure` and returns it. */
export async function attempt<T extends object>(failure: string, work: () => Promise<T>) {
  try {
    return { success: true as const, ...(await work()) }
  } catch (error) {
    log.error('', failure, error)
    return { success: false as const, error: failureText(error) }
  }
}
