// `node scripts/look.mjs /order order.png [/manage/client clients.png ...]`: pictures of the running program, 1920 by 1080.
// Signs in with a demonstration account; LOGIN_ID names another one than "admin", or "none" for the login page.
import { load } from './load.mjs'
import { prepare } from './prepare.mjs'

const wishes = process.argv.slice(2)
if (!wishes.length || wishes.length % 2) {
  console.error('Usage: node scripts/look.mjs <route> <file.png> [<route> <file.png> ...]')
  process.exit(1)
}
await prepare({ browser: true })

const { Program } = await load('e2e/program.ts')

const program = await Program.start({ records: process.env.RECORDS ?? 'year' })
try {
  const id = process.env.LOGIN_ID ?? 'admin'
  if (id !== 'none') await program.signIn(id)
  for (let index = 0; index < wishes.length; index += 2) {
    await program.open(wishes[index])
    await program.page.waitForTimeout(800)
    await program.page.screenshot({ path: wishes[index + 1] })
    console.log(wishes[index + 1])
  }
} finally {
  await program.close()
}
