import { log } from '../../log'
import { isSwitchedOn } from '../switches'
import { redact } from './redact'

type Level = 'debug' | 'info' | 'warn' | 'error' | 'personal'

export interface FlowLog {
  (level: Level, text: string): void
  /** Whether debug lines are written (`NHIS_PW_VERBOSE`). */
  readonly verbose: boolean
}

/**
 * Writes "[label] text". Lines of the level `personal` name the patient or the illness: they are shown while the
 * claim runs, but never reach the log file.
 */
export function createLogger(label: string): FlowLog {
  const write = (level: Level, text: string) => {
    const line = redact(text)
    if (level === 'personal') log.unsaved(label, line)
    else if (level !== 'debug') log[level](label, line)
    else if (isSwitchedOn('NHIS_PW_VERBOSE')) log.info(label, line)
  }
  return Object.defineProperty(write, 'verbose', {
    get: () => isSwitchedOn('NHIS_PW_VERBOSE'),
  }) as unknown as FlowLog
}
