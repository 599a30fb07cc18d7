import { load } from '../load.mjs'

/** The program as its own tests start it, for measurements of its screens. */
export async function startProgram(options) {
  const { Program } = await load('e2e/program.ts')
  const program = await Program.start(options)
  await program.server
  await program.page.addInitScript(nameOpener)
  await program.page.evaluate(nameOpener)
  return program
}

/** Runs in the page: `openPage` opens one as every link does. */
function nameOpener() {
  const router = () => document.querySelector('#app').__vue_app__.config.globalProperties.$router
  window.openPage = (path) => void router().push(path)
}

/** Signs in once more after a first time: whoever signs in begins with new pages. A second later the day's checks run. */
export async function signInAnew(program) {
  const { page } = program
  const leave = page.getByRole('button', { name: '로그아웃' })
  if (await leave.count()) await leave.click()
  await program.signIn()
  await page.locator('.OrderTableArea').first().waitFor()
  await page.waitForTimeout(2500)
}

/**
 * Runs in the page: opens an address or presses buttons, each as soon as it is there, and waits until rows are painted,
 * or so many of what `rows` finds; answers the milliseconds.
 */
export async function timeOfRows({ to, press = [], rows, count = 1 }) {
  const start = performance.now()
  const until = async (find) => {
    for (;;) {
      const found = find()
      if (found) return found
      if (performance.now() - start > 10_000) throw new Error(`Waited in vain: ${find}`)
      await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
    }
  }
  if (to) openPage(to)
  const named = (name) => () =>
    [...document.querySelectorAll('button')].find((one) => one.textContent.trim() === name)
  for (const name of press) (await until(named(name))).click()
  await until(() => document.querySelectorAll(rows)[count - 1]?.offsetHeight)
  return performance.now() - start
}

/**
 * Runs in the page: asks the same once more, one after the other or all at once, and writes what is in sight as text into
 * its place; answers the milliseconds, which nobody can do without.
 */
export async function bareTime({ asked, atOnce = false, content = '.MainContent' }) {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  const headers = { Authorization: `Bearer ${localStorage.getItem('token')}` }
  const shown = document.querySelector(content)
  const markup = shown.outerHTML
  shown.style.display = 'none'
  await painted()
  const start = performance.now()
  const answers = []
  for (const [method, path, fields] of asked) {
    const address = `${window.corvantaSettings.serverOrigin}/api${path}`
    answers.push(window.DesktopBridge.apiRequest(method, address, fields ?? {}, headers, 30_000))
    if (!atOnce) await answers.at(-1)
  }
  await Promise.all(answers)
  const copy = document.createElement('div')
  shown.after(copy)
  copy.outerHTML = markup
  await painted()
  const took = performance.now() - start
  shown.nextElementSibling.remove()
  shown.style.display = ''
  return took
}

export const median = (numbers) => numbers.toSorted((a, b) => a - b)[Math.floor(numbers.length / 2)]

/** What a page itself keeps. The rest is the browser's: compiled code, its layout, the free places of hash tables. */
const OWN = new Set([
  'object',
  'closure',
  'string',
  'concatenated string',
  'sliced string',
  'regexp',
  'bigint',
])
const OWN_ARRAYS = new Set(['(object elements)', '(object properties)'])

/**
 * The kilobytes that 200 times leave behind. Only what the page keeps is counted: the engine goes on compiling for hundreds
 * of times and forgets code again, which is many times as much as a leak that matters.
 */
export async function grownBy(page, repeat, times = 50) {
  const session = await page.context().newCDPSession(page)
  let chunks
  session.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => chunks.push(chunk))
  const kept = async () => {
    chunks = []
    await session.send('HeapProfiler.takeHeapSnapshot')
    const { snapshot, nodes, strings } = JSON.parse(chunks.join(''))
    const { node_fields: fields, node_types: types } = snapshot.meta
    const [type, name, size] = ['type', 'name', 'self_size'].map((field) => fields.indexOf(field))
    let bytes = 0
    for (let at = 0; at < nodes.length; at += fields.length) {
      const isOwn = OWN.has(types[type][nodes[at + type]]) || OWN_ARRAYS.has(strings[nodes[at + name]])
      if (isOwn) bytes += nodes[at + size]
    }
    return bytes / 1024
  }
  // What is made once, and then kept for the next time, is no leak.
  await repeat(times)
  const before = await kept()
  await repeat(times)
  return (200 / times) * ((await kept()) - before)
}
