import { randomUUID } from 'node:crypto'
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { privateTempFolder } from '../paths'
import { isRunning } from '../platform/system'
import { atQuit } from '../quit/clean-up'

/** Contains a folder for each running program, named after its process id. */
const root = () => privateTempFolder('corvanta_print')

export async function writePrintFile(html: string) {
  const folder = join(root(), String(process.pid))
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const file = join(folder, `print_${Date.now()}_${randomUUID().slice(0, 6)}.html`)
  await writeFile(file, html, { mode: 0o600 })
  return file
}

/** Removes the files of this program, and of programs that were killed. */
export async function removePrintFiles() {
  const names = await Promise.resolve()
    .then(() => readdir(root()))
    .catch(() => [])
  const ended = names.filter((name) => name === String(process.pid) || !isRunning(Number(name)))
  await Promise.all(
    ended.map((name) => rm(join(root(), name), { recursive: true, force: true }).catch(() => {})),
  )
}

atQuit({ name: '인쇄 파일 정리', run: removePrintFiles, within: 500 })
