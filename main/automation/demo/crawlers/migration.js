/**
 * Imports a company's past claims and units: reads the insurer's records and saves them on the company's server in
 * batches. CORVANTA_MIGRATION='{"2025-03":"fails","2025-06":"closed"}' sets failures by month: "fails", "closed" (the
 * user closed the browser) or "unsaved" (the server rejects every batch).
 */
const { getStreamer } = require('./logStreamer.js')

/**
 * Rows per save request: 120 taken rows go out as 50, 50 and 20.
 */
const BATCH = 50
const pause = (ms) => new Promise((resolve) => setTimeout(resolve, ms))
/**
 * Turns 20250301, as a number or text, into 2025-03-01. Anything other than eight digits passes
 * through unchanged.
 */
const day = (digits) => String(digits).replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')

/**
 * Resolves with the reply's `data` and throws on an error status or on `success: false`. The body
 * is parsed before the status is checked, so a reply that isn't JSON throws a parse error instead.
 */
async function post(address, body, token) {
  const headers = { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) }
  const response = await fetch(address, { method: 'POST', headers, body: JSON.stringify(body) })
  const reply = await response.json()
  if (!response.ok || reply.success === false) throw new Error(reply.message ?? `HTTP ${response.status}`)
  return reply.data
}
/**
 * The insurer's records come from the server that takes the log: `/api/crawler-log` at the end of
 * the streamer's address becomes `/insurer/history`. The address must be set first, since
 * `replace` fails on null.
 */
const askInsurer = (path, body) =>
  post(getStreamer().apiUrl.replace(/\/api\/crawler-log$/, `/insurer${path}`), body)

const isNumber = (value) => typeof value === 'number'
/** Adds the statistics of a batch: sums numbers and joins lists. */
function add(sum, stats) {
  for (const [name, value] of Object.entries(stats)) {
    if (isNumber(value)) sum[name] = (sum[name] ?? 0) + value
    else if (Array.isArray(value)) sum[name] = [...(sum[name] ?? []), ...value]
  }
}

async function importRows(task, rows, save) {
  const troubles = JSON.parse(process.env.CORVANTA_MIGRATION ?? '{}')
  // The start date picks the failure: 20250301 looks up "2025-03", whatever the end date is.
  const trouble = troubles[day(task.startDate).slice(0, 7)]
  await pause(Number(process.env.CORVANTA_CRAWLERS_PAUSE ?? 1500))
  if (trouble === 'fails') return { success: false, error: '공단 사이트가 응답하지 않습니다.' }
  if (trouble === 'closed') return { success: false, isBrowserClosed: true, error: '브라우저가 닫힘' }
  // `startRowNumber` counts from 1, so 11 skips the first ten rows.
  const from = task.customRowMode ? task.startRowNumber - 1 : 0
  const found = rows.slice(from)
  // Without a status list every row is taken; an empty list takes none.
  const isTaken = ({ claim_status }) => task.allowedStatuses?.includes(claim_status) ?? true
  const taken = found.filter(isTaken)
  const stats = { batchCount: 0, totalSaved: 0, totalErrors: 0 }
  for (let at = 0; at < taken.length; at += BATCH) {
    const batch = taken.slice(at, at + BATCH)
    try {
      if (trouble === 'unsaved') throw new Error('저장 거부')
      // A save that resolves with nothing counts the whole batch as saved. Any further statistics
      // in the reply are summed or joined under their own names.
      const { saved = batch.length, errors = 0, ...devices } = (await save(batch)) ?? {}
      add(stats, { totalSaved: saved, totalErrors: errors, ...devices })
    } catch {
      // A rejected batch counts all its rows as errors, and the loop goes on. The import still
      // ends with `success: true`.
      stats.totalErrors += batch.length
    }
    stats.batchCount++
    const currentCount = at + batch.length
    // Here `totalRows` counts the rows to save; in the result it counts all rows found, including
    // those that the status list leaves out.
    const counts = { milestone: currentCount, currentCount, totalRows: taken.length }
    globalThis.sendCrawlingProgress?.({ type: task.type, status: 'progress', ...counts })
  }
  // With a status list, being taken is enough to count as paid: 10 found and 6 taken give 6 paid
  // and 4 unpaid.
  const isPaid = ({ claim_status }) => (task.allowedStatuses ? true : claim_status === '지급처리')
  const paid = taken.filter(isPaid).length
  return {
    success: true,
    statistics: { paid, unpaid: found.length - paid, total: found.length },
    batchSaveStats: stats,
    totalRows: found.length,
  }
}

const period = ({ startDate, endDate }) => ({ start_date: day(startDate), end_date: day(endDate) })
const certificate = ({ certificate_id, certificate_pw }) => ({
  certificate_name: certificate_id,
  cert_password: certificate_pw,
})

const migrations = {
  async 'download-oxygen-template'(task) {
    const rows = await askInsurer('/history', { ...certificate(task), ...period(task) })
    const { apiUrl, token, companykey, actorName, saveStatus } = task
    return importRows(task, rows, (data) =>
      post(`${apiUrl}/saveOxygenMigrationData`, { companykey, actorName, saveStatus, data }, token),
    )
  },
  async 'download-diabetes-template'(task) {
    const { diabetes } = await askInsurer('', certificate(task))
    const { start_date, end_date } = period(task)
    // The insurer sends diabetes claims of all dates. Year-first dates sort correctly as text, and
    // both end days are included.
    const rows = diabetes.filter(({ claim_date }) => claim_date >= start_date && claim_date <= end_date)
    const { apiUrl, token, companykey } = task
    // Returns nothing on purpose of the count: `importRows` then takes the full batch as saved.
    return importRows(task, rows, async (claimData) => {
      const body = { companykey, targetTab: 'diabetes', claimData: { claimData } }
      await post(`${apiUrl}/saveCrawledClaims`, body, token)
    })
  },
  async 'navigate-oxygen-list'({ companyName, type }) {
    const products = await askInsurer('/units', { company_name: companyName })
    const currentCount = products.length
    globalThis.sendCrawlingProgress?.({ type, status: 'progress', milestone: currentCount, currentCount })
    await pause(Number(process.env.CORVANTA_CRAWLERS_PAUSE ?? 1500))
    // An empty list is still a success; only the message tells it apart.
    return { success: true, products, message: products.length ? '' : '등록된 산소발생기가 없습니다.' }
  },
}

module.exports = { migrations }
