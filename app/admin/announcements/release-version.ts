import { desktop } from '@/core'
import { version } from '../../../package.json'

/** The latest version of the program. */
export async function releaseVersion(): Promise<string> {
  try {
    const program = (await desktop()?.checkLatestVersions())?.program
    const found = [program?.latest, program?.current].map((text) => String(text ?? '').replace(/^v/i, ''))
    // Releases of the crawler scripts have version numbers in another format.
    return found.find((text) => /^\d+\.\d+\.\d+$/.test(text)) ?? version
  } catch (error) {
    console.warn('최신 버전 확인 실패:', (error as Error).message)
    return version
  }
}
