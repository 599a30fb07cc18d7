// Runs the mock server as a separate process. Sends its URL to the parent process, and ends with it.
import { Worker } from 'node:worker_threads'
import { startServer } from '../server'
import type { AnswerForm } from '../server/engine'

let close = async () => {}
process.on('disconnect', () => {
  setTimeout(() => process.exit(0), 2000).unref()
  void close().finally(() => process.exit(0))
})

// While it writes demo records or reads a large workbook, the process does not notice `disconnect`. This thread does.
const watch = `setInterval(() => {
  try { process.kill(${process.ppid}, 0) } catch { process.kill(process.pid, 'SIGKILL') }
}, 1000)`
new Worker(watch, { eval: true }).unref()

const [port, dataDir] = process.argv.slice(2)
/** Demo records for a new data folder. */
const records = process.env.CORVANTA_RECORDS as Parameters<typeof startServer>[0]['records']
const answersAs = (process.env.CORVANTA_ANSWERS?.match(/\w+/g) ?? []) as AnswerForm[]
const server = await startServer({ port: Number(port), dataDir, quiet: true, records, answersAs })
close = () => server.close()
if (process.connected) process.send?.(server.url)
else process.exit(0)
