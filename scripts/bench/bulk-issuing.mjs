// Dialog that issues documents, for 1,000 claims.
import { withBuiltPage } from './built-page.mjs'
import { median } from './program.mjs'

const QUICK_MS = 200

export const benchBulkIssuing = () =>
  withBuiltPage('bulk-issuing-page.ts', async (page) => {
    const runs = []
    // The runs follow each other in one page, where only the first meets code that has not run
    // yet. The median keeps such a slow run from deciding the result.
    for (let run = 0; run < 7; run++) runs.push(await page.evaluate('timeWindow()'))
    const row = (name, what) => ({
      name: `대량 발행 1,000건: ${name}`,
      took: median(runs.map((run) => run[what])),
      limit: QUICK_MS,
    })
    return [row('열기', 'open'), row('다른 필터', 'filter'), row('전체 선택', 'tick')]
  })
