import { BUILTIN_ENGINE, CRAWL_TASK_TYPES, type CrawlCategory, type CrawlTask } from '@bridge'
import { isSwitchedOff, isSwitchedOn } from './switches'

const CLAIM_SWITCHES = {
  'diabetes-claim': 'USE_PW_DIABETES',
  'assistance-claim': 'USE_PW_ASSISTANCE',
} as const

/** Whether a claim of this type runs on the program's own flow. Its switch can select the crawler scripts instead. */
export function isBuiltinClaimEngineOn(type: string): boolean {
  if (!Object.hasOwn(CLAIM_SWITCHES, type)) return false
  return !isSwitchedOff(CLAIM_SWITCHES[type as keyof typeof CLAIM_SWITCHES])
}

/** Whether a register lookup runs on the program's own flow. The switch overrides the task. */
export function useBuiltinNhisRegister(task: Pick<CrawlTask, 'engine'>): boolean {
  if (isSwitchedOff('USE_PW_NHIS_REGISTER')) return false
  return isSwitchedOn('USE_PW_NHIS_REGISTER') || task.engine === BUILTIN_ENGINE
}

const routeOf = (type: string) =>
  Object.hasOwn(CRAWL_TASK_TYPES, type) ? CRAWL_TASK_TYPES[type as keyof typeof CRAWL_TASK_TYPES] : null

export const isRegisterLookup = (type: string) => routeOf(type)?.engine === 'lookup'

/** The script instance for a task type. Scripts decide about types that are unknown here. */
export function scriptCategory(type: string): CrawlCategory {
  return routeOf(type)?.category ?? (/download-oxygen|migration/.test(type) ? 'migration' : 'claim')
}
