// The mock central server as a process of its own. It tells its parent where it listens, and ends with it.
import { Worker } from 'node:worker_threads'
import { startServer } from '../server'

let close = async () => {}
process.on('disconnect', () => {
  setTimeout(() => process.exit(0), 2000).unref()
  void close().finally(() => process.exit(0))
})

// Writing the first records or reading a large workbook leaves no time to hear of the end, so that a thread listens, too.
const watch = `setInterval(() => {
  try { process.kill(${process.ppid}, 0) } catch { process.kill(process.pid, 'SIGKILL') }
}, 1000)`
new Worker(watch, { eval: true }).unref()

const [port, dataDir] = process.argv.slice(2)
/** What a new data folder begins with; tests need only a few records. */
const records = process.env.CORVANTA_RECORDS as Parameters<typeof startServer>[0]['records']
const server = await startServer({ port: Number(port), dataDir, quiet: true, records })
close = () => server.close()
if (process.connected) process.send?.(server.url)
else process.exit(0)
