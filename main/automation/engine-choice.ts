import { BUILTIN_ENGINE, CRAWL_TASK_TYPES, type CrawlCategory, type CrawlTask } from '@bridge'
import { isSwitchedOff, isSwitchedOn } from './switches'

const CLAIM_SWITCHES = {
  'diabetes-claim': 'USE_PW_DIABETES',
  'assistance-claim': 'USE_PW_ASSISTANCE',
} as const

/** Whether a claim of this type runs on the program's own flow; its switch can send it to the crawler scripts. */
export function isBuiltinClaimEngineOn(type: string): boolean {
  if (!Object.hasOwn(CLAIM_SWITCHES, type)) return false
  return !isSwitchedOff(CLAIM_SWITCHES[type as keyof typeof CLAIM_SWITCHES])
}

/** Whether a register look-up runs on the program's own flow: the switch decides, else the task. */
export function useBuiltinNhisRegister(task: Pick<CrawlTask, 'engine'>): boolean {
  if (isSwitchedOff('USE_PW_NHIS_REGISTER')) return false
  return isSwitchedOn('USE_PW_NHIS_REGISTER') || task.engine === BUILTIN_ENGINE
}

const routeOf = (type: string) =>
  Object.hasOwn(CRAWL_TASK_TYPES, type) ? CRAWL_TASK_TYPES[type as keyof typeof CRAWL_TASK_TYPES] : null

export const isRegisterLookup = (type: string) => routeOf(type)?.engine === 'lookup'

/** The script instance that serves a type; types unknown here are left to the scripts to judge. */
export function scriptCategory(type: string): CrawlCategory {
  return routeOf(type)?.category ?? (/download-oxygen|migration/.test(type) ? 'migration' : 'claim')
}
