// `node scripts/look.mjs /order order.png [/manage/client clients.png ...]` takes screenshots of the program, 1920 by 1080.
// Signs in as "admin". LOGIN_ID sets another demo account, or "none" for the login page.
import { load } from './load.mjs'
import { prepare } from './prepare.mjs'

const args = process.argv.slice(2)
if (!args.length || args.length % 2) {
  console.error('Usage: node scripts/look.mjs <route> <file.png> [<route> <file.png> ...]')
  process.exit(1)
}
await prepare({ browser: true })

const { Program } = await load('e2e/program.ts')

const program = await Program.start({ records: process.env.RECORDS ?? 'year' })
try {
  const id = process.env.LOGIN_ID ?? 'admin'
  if (id !== 'none') await program.signIn(id)
  for (let index = 0; index < args.length; index += 2) {
    const [route, path] = args.slice(index)
    await program.open(route)
    await program.page.waitForTimeout(800)
    await program.page.screenshot({ path })
    console.log(path)
  }
} finally {
  await program.close()
}
