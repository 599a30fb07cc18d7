// `node scripts/look-alikes.mjs`: the insurer's portal, its public site and the supplier shops as look-alikes, so that
// the automation can be watched at work without touching the real ones. Prints how to point the program at them.
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { load } from './load.mjs'
import { prepare } from './prepare.mjs'

await prepare()
const root = join(import.meta.dirname, '..')
const { startLookAlikes } = await load('main/automation/testing/look-alikes.ts')
const { settings, close } = await startLookAlikes(Number(process.env.PORT ?? 4110))
const file = join(root, 'data/look-alikes.json')
mkdirSync(join(root, 'data'), { recursive: true })
writeFileSync(file, JSON.stringify(settings, null, 2))
console.log(`Look-alike sites are up. Start the program with CORVANTA_SETTINGS=${file}`)
for (const signal of ['SIGINT', 'SIGTERM']) {
  process.once(signal, async () => {
    await close()
    process.exit(0)
  })
}
