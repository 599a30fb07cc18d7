import { DRAFTS, isOthersDraft } from './drafts'
import { secretStorage } from './secret-storage'

/**
 * Storage keys that survive the end of a session. A name that ends in "_" is a prefix. A logout deletes the user's drafts;
 * an expired session keeps them.
 */
const PREFERENCES = [
  'dismissedNotiIds_',
  // View settings: most staff sign in again every morning.
  'careDashboardCardVisibility',
  'oxygenCareViewMode',
  'oxygenClaimSortKey',
  'oxygenClaimCollapsedGroups',
  'oxygenClaimFormSections',
  'diabetesClaimFormSections',
  'diabetesSummaryCollapsed',
  'assistiveSummaryCollapsed',
  'bulkEditClientsVisibleColumns',
]
/** Unfinished work on this computer, whichever user started it. */
const UNFINISHED_WORK = [
  // Only numbers. Without them an accepted claim would be sent to the insurer again.
  'acceptedClaims_',
  'releasedClaims_',
  'claimsBegun',
  'reclaimed',
  'runLeft_',
  // Only fingerprints of writes without a response.
  'unansweredWrites',
  // Unfinished jobs, such as a payment that was taken but not recorded. They are stored nowhere else.
  'act_',
  // Withdrawals of unknown outcome: without them a member would be drawn from twice. Member ids alone.
  'cmsWithdrawals_',
  'cmsUnsent_',
]
const KEPT_ALWAYS = [...PREFERENCES, ...UNFINISHED_WORK]
const KEPT_ON_LOGIN_PAGE = [
  ...DRAFTS,
  'lastPrescriptionCheck_',
  'contract_bank_info_',
  'reclaimsBegun',
  'claimPatients',
]

/** `everything`: a device maker logs out on their own computer, where no settings and no login id stay. */
export type PurgeReason = 'logout' | 'login-page' | 'everything'
const survivors: Record<PurgeReason, readonly string[]> = {
  logout: KEPT_ALWAYS,
  'login-page': [...KEPT_ALWAYS, ...KEPT_ON_LOGIN_PAGE],
  everything: UNFINISHED_WORK,
}

/** The login id survives only if the user chose to save it. */
function survivesPurge(key: string, reason: PurgeReason, saveIdChecked: string | null): boolean {
  if (key === 'saveIdChecked' || key === 'savedLoginId')
    return reason !== 'everything' && saveIdChecked === 'true'
  return survivors[reason].some((name) => (name.endsWith('_') ? key.startsWith(name) : key === name))
}

/** Clears both storages and the cookies, except for surviving keys. Never throws: the login page must stay usable. */
export function clearAllStorage(reason: PurgeReason): void {
  try {
    const saveId = localStorage.getItem('saveIdChecked')
    const survives = (key: string) => survivesPurge(key, reason, saveId) || isOthersDraft(key)
    for (const key of Object.keys(localStorage)) if (!survives(key)) localStorage.removeItem(key)
    secretStorage.forget(survives)
    sessionStorage.clear()
    clearAllCookies()
  } catch (error) {
    console.error('스토리지 삭제 중 오류 발생:', error)
  }
}

/** Assignments to `document.cookie` that delete all cookies: without a domain, for `host` and for `.host`. */
export function expiredCookies(cookies: string, host: string): string[] {
  const names = cookies.split(';').map((cookie) => cookie.split('=')[0].trim())
  return names.filter(Boolean).flatMap((name) => {
    const gone = `${name}=;expires=Thu, 01 Jan 1970 00:00:00 GMT;path=/`
    return [gone, `${gone};domain=${host}`, `${gone};domain=.${host}`]
  })
}

export function clearAllCookies(): void {
  for (const cookie of expiredCookies(document.cookie, location.hostname)) document.cookie = cookie
}
