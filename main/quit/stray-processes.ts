import { log } from '../log'
import { appFolder, userData } from '../paths'
import { platform, type RunningProcess } from '../platform'
import { run } from '../platform/system'

/** Debugging port of the crawler scripts' browsers. */
const CRAWLER_PORT = 9225

const isInside = (command: string, folder: string) =>
  command.replaceAll('/', '\\').toLowerCase().includes(folder.replaceAll('/', '\\').toLowerCase())

/** Drivers and automation browsers left by an earlier run of this program. */
export function findStrayProcesses(all: RunningProcess[], folders: string[], self: number): RunningProcess[] {
  const alive = new Set(all.map(({ id }) => id))
  return all.filter(({ id, parent, name, command }) => {
    if (id === self || parent === self || !folders.some((folder) => isInside(command, folder))) return false
    if (/^chromedriver(\.exe)?$/i.test(name)) return true
    const automated = /^(chrome|msedge|chromium)(\.exe)?$/i.test(name) && /--remote-debugging-p/.test(command)
    return automated && !command.includes('--type=') && !alive.has(parent)
  })
}

/** Ids of the processes that listen on the port, from the output of `netstat`. */
export function findListeners(table: string, port: number): number[] {
  const owners = table.split(/\r?\n/).flatMap((line) => {
    const fields = line.trim().split(/\s+/)
    const [protocol, local, , state, owner] = fields
    const listens = protocol === 'TCP' && state === 'LISTENING' && local.endsWith(`:${port}`)
    return listens && Number(owner) > 0 ? [Number(owner)] : []
  })
  return [...new Set(owners)]
}

let ended: Promise<void> = Promise.resolve()

/** Before that, a browser left by an earlier run may still use the automation's profile. */
export const strayProcessesEnded = () => ended

/** Ends processes left by earlier runs. Only on Windows do child processes outlive a killed parent. */
export const killStrayProcesses = () => (ended = process.platform === 'win32' ? killAll() : Promise.resolve())

async function killAll() {
  try {
    const [all, table] = await Promise.all([platform().processes(), run('netstat', ['-ano', '-p', 'TCP'])])
    const strays = findStrayProcesses(all, [appFolder(), userData()], process.pid).map(({ id }) => id)
    const ids = new Set([...strays, ...findListeners(table, CRAWLER_PORT)])
    await Promise.allSettled([...ids].map((id) => platform().endProcess(id)))
    if (ids.size) log.info('Background', `Chrome 프로세스 정리 완료 (${ids.size})`)
  } catch (error) {
    log.warn('Background', '프로세스 정리 중 일부 오류 발생 (정상적일 수 있음):', error)
  }
}
