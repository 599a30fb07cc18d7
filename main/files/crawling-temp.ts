import { existsSync } from 'node:fs'
import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { log } from '../log'
import { privateTempFolder } from '../paths'
import { atQuit } from '../quit/clean-up'
import { safeFileName } from './safe-name'

/** Holds the attachments of claims that are being registered, in one folder for each claim. */
export const crawlingTempRoot = () => privateTempFolder('corvanta_crawling')

const used = new Set<string>()

/** Attachments whose run never began go with the program. */
const removeUsed = () =>
  Promise.all([...used].map((folder) => rm(folder, { recursive: true, force: true }).catch(() => {})))
atQuit({ name: '임시 첨부 정리', run: removeUsed, within: 500 })

/** The attachment folder of one claim. An id that would lead elsewhere is refused: the folder gets deleted later. */
export function crawlingTempFolder(claimId: unknown): string {
  const id = String(claimId ?? '').trim()
  const name = /[/\\]/.test(id) ? '' : safeFileName(id, '')
  if (!name) throw new Error('청구 번호가 올바르지 않습니다.')
  const folder = join(crawlingTempRoot(), name)
  used.add(folder)
  return folder
}

/** Removes one claim's attachments; never fails its caller. */
export async function cleanupCrawlingTemp(claimId: unknown) {
  try {
    await rm(crawlingTempFolder(claimId), { recursive: true, force: true })
  } catch (error) {
    log.warn('Crawling', '임시 첨부 정리 실패:', (error as Error).message)
  }
}

/** Removes what earlier runs left behind. */
export async function sweepCrawlingTemp(hours = 24) {
  try {
    const root = crawlingTempRoot()
    if (!existsSync(root)) return
    const oldest = Date.now() - hours * 3_600_000
    let count = 0
    for (const name of await readdir(root)) {
      try {
        if ((await stat(join(root, name))).mtimeMs >= oldest) continue
        await rm(join(root, name), { recursive: true, force: true })
        count++
      } catch {
        // An entry that is still in use goes with a later sweep.
      }
    }
    if (count) log.info('Crawling', `묵은 임시 첨부 ${count}건 정리`)
  } catch (error) {
    log.warn('Crawling', '임시 첨부 일괄 정리 실패:', (error as Error).message)
  }
}
