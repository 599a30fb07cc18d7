import { failureText } from '../failure-text'
import { log } from '../log'

/** Answers what the work brings. A failure is logged under its name, and the page learns why. */
export async function attempt<T extends object>(failure: string, work: () => Promise<T>) {
  try {
    return { success: true as const, ...(await work()) }
  } catch (error) {
    log.error('', failure, error)
    return { success: false as const, error: failureText(error) }
  }
}
