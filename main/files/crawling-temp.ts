import { existsSync } from 'node:fs'
import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { log } from '../log'
import { privateTempFolder } from '../paths'
import { atQuit } from '../quit/clean-up'
import { safeFileName } from './safe-name'

/** Folder for attachments of claims that are being registered, with a subfolder for each claim. */
export const crawlingTempRoot = () => privateTempFolder('corvanta_crawling')

const used = new Set<string>()

/** Removes attachments of claims that were never started. */
const removeUsed = () =>
  Promise.all([...used].map((folder) => rm(folder, { recursive: true, force: true }).catch(() => {})))
atQuit({ name: '임시 첨부 정리', run: removeUsed, within: 500 })

/** Attachment folder of a claim. It gets deleted later, so ids that contain a path are rejected. */
export function crawlingTempFolder(claimId: unknown): string {
  const id = String(claimId ?? '').trim()
  const name = /[/\\]/.test(id) ? '' : safeFileName(id, '')
  if (!name) throw new Error('청구 번호가 올바르지 않습니다.')
  const folder = join(crawlingTempRoot(), name)
  used.add(folder)
  return folder
}

/** Removes the attachments of a claim. Never rejects. */
export async function cleanupCrawlingTemp(claimId: unknown) {
  try {
    await rm(crawlingTempFolder(claimId), { recursive: true, force: true })
  } catch (error) {
    log.warn('Crawling', '임시 첨부 정리 실패:', (error as Error).message)
  }
}

/** Removes attachments of earlier runs that are older than a day. */
export async function sweepCrawlingTemp() {
  try {
    const root = crawlingTempRoot()
    if (!existsSync(root)) return
    const oldest = Date.now() - 24 * 3_600_000
    let count = 0
    for (const name of await readdir(root)) {
      try {
        if ((await stat(join(root, name))).mtimeMs >= oldest) continue
        await rm(join(root, name), { recursive: true, force: true })
        count++
      } catch {
        // A later run removes files that are still in use.
      }
    }
    if (count) log.info('Crawling', `묵은 임시 첨부 ${count}건 정리`)
  } catch (error) {
    log.warn('Crawling', '임시 첨부 일괄 정리 실패:', (error as Error).message)
  }
}
