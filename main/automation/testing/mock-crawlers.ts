import { mkdirSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { CrawlResult, CrawlTask } from '@bridge'
import { inspectDriverRuntime } from '../scripts/driver-runtime'

/** The folder of the mock crawler scripts, as the program would be told of it in `CORVANTA_CRAWLERS`. */
export const MOCK_CRAWLERS = join(import.meta.dirname, 'crawlers')

const load = createRequire(join(MOCK_CRAWLERS, 'package.json'))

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

export function resetMock() {
  for (const type of Object.keys(answers)) delete answers[type]
  calls.length = startedBrowsers.length = 0
}

/** Puts empty files where the scripts' driver library is looked for. */
export function addDriverLibrary(folder: string) {
  const add = (file: string) => {
    const path = join(folder, 'node_modules', file)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, '')
  }
  add('selenium-webdriver/index.js')
  for (let missing = ['']; missing.length; missing.forEach(add))
    missing = inspectDriverRuntime(folder).missing
}
