import { createRequire } from 'node:module'
import { join } from 'node:path'
import type { CrawlResult, CrawlTask } from '@bridge'

/** The folder of the stand-in crawler scripts, as the program would be told of it in `CORVANTA_CRAWLERS`. */
export const STAND_IN_CRAWLERS = join(import.meta.dirname, 'crawlers')

const load = createRequire(join(STAND_IN_CRAWLERS, 'package.json'))

/** What a test can see and change of the scripts that the program has loaded. */
export const { answers, calls } = load('./crawlingManager.js') as {
  answers: Record<string, ((task: CrawlTask) => CrawlResult | Promise<CrawlResult>) | undefined>
  calls: {
    category: string
    type: string
    task: CrawlTask
    options: object
    browser: { windows: string[] }
  }[]
}
export const { started: startedBrowsers } = load('./webDriverManager.js') as {
  started: { windows: string[] }[]
}
export const streamer = load('./logStreamer.js').getStreamer() as {
  apiUrl: string | null
  branchId: string | null
}

export function resetStandIn() {
  for (const type of Object.keys(answers)) delete answers[type]
  calls.length = startedBrowsers.length = 0
}
