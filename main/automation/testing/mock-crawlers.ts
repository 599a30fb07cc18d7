import { mkdirSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { CrawlResult, CrawlTask } from '@bridge'
import { inspectDriverRuntime } from '../scripts/driver-runtime'

/** Folder of the mock crawler scripts, for `CORVANTA_CRAWLERS`. */
export const MOCK_CRAWLERS = join(import.meta.dirname, '../demo/crawlers')

const load = createRequire(join(MOCK_CRAWLERS, 'package.json'))

/** State of the loaded scripts, for tests to read and change. */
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

/** Creates the scripts' driver library from empty files. */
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
