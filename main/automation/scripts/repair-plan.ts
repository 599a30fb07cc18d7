import type { CrawlerRecoveryMarker } from './script-folders'

/** The scripts that this build of the program expects. */
export const EXPECTED_SCRIPTS = [
  'assistanceCheckClaim.js',
  'assistanceClaimScript.js',
  'checkClaimScript.js',
  'claimListScript.js',
  'crawlingManager.js',
  'diabetesClaimScript.js',
  'downloadDiabetesTemplate.js',
  'downloadOxygenList.js',
  'downloadOxygenTemplate.js',
  'handleLoginScript.js',
  'logStreamer.js',
  'monthlyClaimScript.js',
  'nhisModelRegister.js',
  'nhisNoticePriceCrawler.js',
  'nhisNoticePriceMatchCrawler.js',
  'oxygenClaimScript.js',
  'phoneUtils.js',
  'reClaimListScript.js',
  'reOxygenClaimScript.js',
  'sessionErrors.js',
  'tempProfiles.js',
  'webDriverManager.js',
]

/** Merges lists of file names. Only names that end in ".js" count. */
function mergeScriptNames(...lists: unknown[]): string[] {
  const names = lists
    .filter(Array.isArray)
    .flat()
    .filter((name) => typeof name === 'string' && name.endsWith('.js'))
  return [...new Set<string>(names)].sort()
}

export const missingFrom = (list?: string[] | null, present?: string[] | null): string[] =>
  (list ?? []).filter((name) => !(present ?? []).includes(name))

interface CrawlerRepairPlan {
  toPrimary: string[]
  toUnpacked: string[]
  stillMissing: string[]
}

/** What each copy can get from the other, and what neither has. */
export function planRepair(copies: {
  expected: string[]
  primary: string[]
  unpacked: string[]
}): CrawlerRepairPlan {
  const { primary, unpacked } = copies
  const all = mergeScriptNames(copies.expected, primary, unpacked)
  return {
    toPrimary: all.filter((name) => !primary.includes(name) && unpacked.includes(name)),
    toUnpacked: all.filter((name) => primary.includes(name) && !unpacked.includes(name)),
    stillMissing: all.filter((name) => !primary.includes(name) && !unpacked.includes(name)),
  }
}

/** Whether to download the release's archive for missing files. Useless if it is known to lack them, too. */
export function shouldAttemptZipRecovery(
  stillMissing: string[] | null | undefined,
  marker: CrawlerRecoveryMarker | null,
  latestVersion: string,
): boolean {
  if (!stillMissing?.length) return false
  if (!marker || marker.version !== latestVersion) return true
  return missingFrom(stillMissing, marker.unresolved).length > 0
}
