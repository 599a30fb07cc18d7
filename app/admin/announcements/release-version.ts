import { desktop } from '@/core'
import { version } from '../../../package.json'

/** The newest version of the program, for the title of what it brings. */
export async function releaseVersion(): Promise<string> {
  try {
    const program = (await desktop()?.checkLatestVersions())?.program
    const found = [program?.latest, program?.current].map((text) => String(text ?? '').replace(/^v/i, ''))
    // A release of the crawler scripts has a number of another kind.
    return found.find((text) => /^\d+\.\d+\.\d+$/.test(text)) ?? version
  } catch (error) {
    console.warn('최신 버전 확인 실패:', (error as Error).message)
    return version
  }
}
