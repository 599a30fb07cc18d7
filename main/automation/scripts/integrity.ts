import { copyFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { log } from '../../log'
import { classifyCrawlerError } from './crawler-error'
import { DRIVER_RUNTIME_ITEM, inspectDriverRuntime } from './driver-runtime'
import { EXPECTED_SCRIPTS, missingFrom, planRepair } from './repair-plan'
import { crawlerFolders, listScriptFiles, readScriptVersion, type CrawlerFolders } from './script-folders'

interface CrawlerIntegrityResult {
  /** Scripts that neither copy has, and `DRIVER_RUNTIME_ITEM` where the primary copy's driver library is damaged. */
  stillMissing: string[]
  restored: number
}

/** Checks the driver libraries of both copies. Only damage to the primary copy needs a recovery. */
function checkDriverRuntimes({ primary, unpacked } = crawlerFolders()): string[] {
  const second = inspectDriverRuntime(unpacked)
  if (!second.ok)
    log.warn(
      'Crawler',
      `보조 사본의 드라이버 구성이 손상되었습니다(zip 으로 복구 불가): ${firstFive(second.missing)}`,
    )
  const first = inspectDriverRuntime(primary)
  if (first.ok) return []
  const where = first.folder ?? '사본 없음'
  log.error('Crawler', `드라이버 구성 손상 → zip 복구 필요 (${where}): ${firstFive(first.missing)}`)
  return [DRIVER_RUNTIME_ITEM]
}
const firstFive = (names: string[]) => names.slice(0, 5).join(', ')

/** Copies scripts that are missing in one of the two installed copies from the other. */
export function repairCrawlerScripts(folders: CrawlerFolders = crawlerFolders()): CrawlerIntegrityResult {
  if (!folders.packaged) return { stillMissing: [], restored: 0 }
  try {
    return repair(folders)
  } catch (error) {
    log.error('Crawler', `무결성 검사 실패: ${(error as Error).message}`)
    return { stillMissing: [], restored: 0 }
  }
}

function repair(folders: CrawlerFolders): CrawlerIntegrityResult {
  const { primary, unpacked } = folders
  const inPrimary = listScriptFiles(primary)
  const inUnpacked = listScriptFiles(unpacked)
  if (!inPrimary.length && !inUnpacked.length) {
    log.warn('Crawler', '두 사본 모두 비어 있습니다. zip 복구로 넘깁니다.')
    return { stillMissing: [...EXPECTED_SCRIPTS, ...checkDriverRuntimes(folders)], restored: 0 }
  }

  const plan = planRepair({ expected: EXPECTED_SCRIPTS, primary: inPrimary, unpacked: inUnpacked })
  const failed: string[] = []
  let restored = 0
  const copy = (names: string[], from: string, to: string) => {
    for (const name of names) {
      try {
        mkdirSync(to, { recursive: true })
        copyFileSync(join(from, name), join(to, name))
        restored++
      } catch (error) {
        failed.push(`${name}(${classifyCrawlerError(error).kind})`)
      }
    }
  }
  const versions = [readScriptVersion(primary), readScriptVersion(unpacked)]
  if (versions[0] && versions[1] && versions[0] !== versions[1] && inPrimary.length && inUnpacked.length) {
    // Scripts of different versions don't work together, so missing ones must come from the release.
    plan.stillMissing = missingFrom(EXPECTED_SCRIPTS, inPrimary)
    plan.toPrimary = plan.toUnpacked = []
  }
  copy(plan.toPrimary, unpacked, primary)
  copy(plan.toUnpacked, primary, unpacked)

  if (restored)
    log.warn('Crawler', `스크립트 ${restored}개 복구: ${[...plan.toPrimary, ...plan.toUnpacked].join(', ')}`)
  if (failed.length) log.error('Crawler', `복구 실패: ${failed.join(', ')}`)
  if (plan.stillMissing.length)
    log.error('Crawler', `두 사본 모두 없음 → zip 복구 필요: ${plan.stillMissing.join(', ')}`)
  if (!restored && !failed.length && !plan.stillMissing.length)
    log.info('Crawler', `스크립트 무결성 정상 (${inPrimary.length}개)`)
  return { stillMissing: [...plan.stillMissing, ...checkDriverRuntimes(folders)], restored }
}

let last: CrawlerIntegrityResult = { stillMissing: [], restored: 0 }

/** Result of the last repair. The update downloads what is still missing. */
export const integrityResult = () => last

/** Repairs the copies and stores the result for the update. */
export function repairAndRemember(folders?: CrawlerFolders): CrawlerIntegrityResult {
  return (last = repairCrawlerScripts(folders))
}
