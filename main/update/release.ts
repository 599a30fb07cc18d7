/*
 * Finds the release to install and downloads its archive. `findUpdate` reads the feed and lets
 * `newestRelease` choose, first among all releases and then among those that are newer and
 * allowed. The result carries its archive, which `downloadRelease` stores in a cache folder under
 * its final name once the digest matches. The file stays there until `clearUpdateCache` removes
 * the folder, so it must be unpacked before that.
 */
import { createHash } from 'node:crypto'
import { createWriteStream, existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { UpdateInfo } from '@bridge'
import { log } from '../log'
import { moveFile, removeFile } from '../platform/move-file'
import { fetchReleases, openAsset, type FeedAsset, type FeedRelease } from '../release-feed'
import { isNewer, parseVersion } from './version'

export interface ProgramRelease extends UpdateInfo {
  /** The archive for this platform. */
  archive: FeedAsset
}

/** The download fails if no data arrives for this time. */
const IDLE_TIMEOUT = 60_000

/** The feed contains no release of the program. */
export class NoReleaseError extends Error {
  constructor() {
    super('업데이트 저장소에 프로그램 릴리즈가 없습니다.')
  }
}

/**
 * For example `corvanta-1.0.1-linux-x64.zip`. A release without an asset of exactly this name is
 * ignored on this computer.
 */
export const archiveName = (version: string) => `corvanta-${version}-${process.platform}-${process.arch}.zip`

/** The newest release of the program. Ignores drafts, pre-releases and releases of the crawler scripts. */
export function newestRelease(
  releases: FeedRelease[],
  mayBe = (_version: string) => true,
): ProgramRelease | null {
  const found = releases.flatMap(({ tag_name, name, published_at, draft, prerelease, assets }) => {
    // The tag `v1.0.1` becomes `1.0.1`, the form used for folders and archive names.
    const version = parseVersion(tag_name)?.join('.')
    const archive = version && assets?.find((asset) => asset.name === archiveName(version))
    if (!version || !archive || draft || prerelease || !mayBe(version)) return []
    return [{ version, releaseName: name || `v${version}`, releaseDate: published_at ?? '', archive }]
  })
  // The feed may have any order: of 1.0.1, 1.0.3 and 1.0.2, the second replaces the first and then
  // stays. Of two equal versions the first wins, and an empty list gives null.
  return found.reduce<ProgramRelease | null>(
    (best, release) => (best && !isNewer(release.version, best.version) ? best : release),
    null,
  )
}

/** The newest version after `current`. `mayTake` excludes versions that failed here before. */
export async function findUpdate(current: string, mayTake: (version: string) => boolean) {
  const releases = await fetchReleases()
  // The unfiltered search tells a feed without any usable release, which is an error, from one
  // without news, which gives null.
  if (!newestRelease(releases)) throw new NoReleaseError()
  // The filter applies before the choice. If 1.0.3 failed here, 1.0.2 can still be offered to a
  // user of 1.0.1.
  return newestRelease(releases, (version) => isNewer(version, current) && mayTake(version))
}

function cacheFolder() {
  if (process.platform === 'win32') return process.env.LOCALAPPDATA ?? join(homedir(), 'AppData/Local')
  if (process.platform === 'darwin') return join(homedir(), 'Library/Caches')
  return process.env.XDG_CACHE_HOME || join(homedir(), '.cache')
}

/** Folder for a download until it is unpacked. */
const pendingFolder = () => join(cacheFolder(), 'corvanta-updater/pending')

/**
 * Errors in the removal are only logged, so leftover files don't make an update fail.
 */
export async function clearUpdateCache() {
  const folder = pendingFolder()
  try {
    if (!existsSync(folder)) return
    await removeFile(folder)
    log.info('AutoUpdater', '업데이트 스테이징 삭제 완료:', folder)
  } catch (error) {
    log.warn('AutoUpdater', '캐시 삭제 중 오류 (무시):', (error as Error).message)
  }
}

/** Downloads an archive and checks its digest. */
export async function downloadRelease({ archive }: ProgramRelease, onProgress: (percent: number) => void) {
  // The digest has the form `sha256:` and hexadecimal digits. These are put in lower case because
  // `hash.digest('hex')` returns them so. A release without a digest is refused before anything is
  // downloaded.
  const [algorithm, expected] = (archive.digest ?? '').toLowerCase().split(':')
  if (algorithm !== 'sha256' || !expected) throw new Error(`${archive.name}: 검증할 digest가 없습니다.`)
  const folder = pendingFolder()
  await mkdir(folder, { recursive: true })
  const part = join(folder, archive.name + '.part')

  const stop = new AbortController()
  // Runs from before the request, so it also limits the wait for the reply. Each chunk restarts
  // it: a slow download may take long, but not pause for a minute.
  const timer = setTimeout(() => stop.abort(new Error('다운로드가 중단되었습니다.')), IDLE_TIMEOUT)
  try {
    const reply = await openAsset(archive, stop.signal)
    // A missing header gives 0, and then no progress is reported.
    const size = Number(reply.headers.get('content-length'))
    const hash = createHash('sha256')
    let received = 0
    // Passes the data on unchanged while hashing and counting it, so the file need not be read
    // again for the check.
    async function* watched(source: AsyncIterable<Buffer>) {
      for await (const chunk of source) {
        timer.refresh()
        hash.update(chunk)
        received += chunk.length
        // Rounded down, so 100 appears only when everything has arrived: 999 of 1000 bytes give
        // 99.
        if (size) onProgress(Math.floor((received / size) * 100))
        yield chunk
      }
    }
    await pipeline(Readable.fromWeb(reply.body as never), watched, createWriteStream(part))
    if (hash.digest('hex') !== expected)
      throw new Error(`${archive.name}: 파일이 손상되었거나 변조되었습니다(SHA-256 불일치).`)
    const file = join(folder, archive.name)
    // Only a complete and checked file loses the suffix `.part`.
    await moveFile(part, file)
    return file
  } catch (error) {
    await removeFile(part)
    throw error
  } finally {
    // Otherwise the timer would keep running after the end and could hold the process open.
    clearTimeout(timer)
  }
}
