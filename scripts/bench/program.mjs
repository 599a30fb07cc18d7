import { load } from '../load.mjs'

/** Starts the program like the browser tests do. */
export async function startProgram(options) {
  const { Program } = await load('e2e/program.ts')
  const program = await Program.start(options)
  await program.server
  await program.page.addInitScript(addOpenPage)
  await program.page.evaluate(addOpenPage)
  return program
}

/** Runs in the page. Adds `openPage`, which opens a route like a link. */
function addOpenPage() {
  const router = () => document.querySelector('#app').__vue_app__.config.globalProperties.$router
  window.openPage = (path) => void router().push(path)
}

/** Signs in again, because that resets all pages. Then waits for the checks that run after each sign-in. */
export async function signInAgain(program) {
  const { page } = program
  const leave = page.getByRole('button', { name: '로그아웃' })
  if (await leave.count()) await leave.click()
  await program.signIn()
  await page.locator('.OrderTableArea').first().waitFor()
  await page.waitForTimeout(2500)
}

/**
 * Runs in the page. Milliseconds from opening the route `to`, or pressing the buttons `press`, until `count` elements of the
 * selector `rows` are painted.
 */
export async function timeOfRows({ to, press = [], rows, count = 1 }) {
  const start = performance.now()
  const until = async (find) => {
    for (;;) {
      const found = find()
      if (found) return found
      if (performance.now() - start > 10_000) throw new Error(`Not found: ${find}`)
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
 * Runs in the page. The baseline for `timeOfRows`: sends the same requests, one by one or `atOnce`, and shows the same
 * content as plain HTML.
 */
export async function baselineTime({ asked, atOnce = false, content = '.MainContent' }) {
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

/** Types of heap objects that belong to the page. Others belong to the browser, such as compiled code. */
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
 * Kilobytes that 200 repetitions leave in memory. Counts only the page's own objects: compiled code varies by many times
 * the size of a relevant leak.
 */
export async function measureLeak(page, repeat, times = 50) {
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
  // The first repetitions fill caches, which is not a leak.
  await repeat(times)
  const before = await kept()
  await repeat(times)
  return (200 / times) * ((await kept()) - before)
}
