/**
 * What outlives the user in the page's storage. Names that end in "_" stand for every key that begins so.
 * A logout leaves nothing that tells of the user's work; an expired session also keeps unfinished work.
 */
const HABITS = [
  'dismissedNotiIds_',
  // How staff like to see their screens: most sign in anew every morning.
  'careDashboardCardVisibility',
  'oxygenCareViewMode',
  'oxygenClaimSortKey',
  'oxygenClaimCollapsedGroups',
  'oxygenClaimFormSections',
  'diabetesClaimFormSections',
  'diabetesSummaryCollapsed',
  'assistiveSummaryCollapsed',
]
/** Work of the firm that is under way on this computer, whoever began it. */
const UNDER_WAY = [
  // Numbers alone. Without them a claim that the insurer has accepted would go out again.
  'acceptedClaims_',
  'sentClaims_',
  // By now without their patients' names.
  'claimsBegun',
  'reclaimed',
  'runLeft_',
  // Marks alone, by which something is known again that was sent and never answered.
  'unansweredWrites',
  // What was begun and has not ended, such as money that was taken and is not on record yet: nobody else knows of it.
  'act_',
]
const KEPT_ALWAYS = [...HABITS, ...UNDER_WAY]
/** What a user has typed and not finished. */
const DRAFTS = ['bulkOrder_', 'orderForm_', 'orderEdits_', 'orderRentalModal_']
const KEPT_ON_LOGIN_PAGE = [...DRAFTS, 'lastPrescriptionCheck_', 'contract_bank_info_', 'reclaimsBegun']

/** Whether a logout would delete something that somebody has typed. */
export const hasDrafts = (): boolean =>
  Object.keys(localStorage).some((key) => DRAFTS.some((name) => key.startsWith(name)))

/** `everything`: the user leaves a computer that is not the firm's, and not even the login id stays. */
export type PurgeReason = 'logout' | 'login-page' | 'everything'
const kept: Record<PurgeReason, readonly string[]> = {
  logout: KEPT_ALWAYS,
  'login-page': [...KEPT_ALWAYS, ...KEPT_ON_LOGIN_PAGE],
  everything: UNDER_WAY,
}

/** Whether an entry of local storage stays; the login id does only while its owner wants it saved. */
export function survivesPurge(key: string, reason: PurgeReason, saveIdChecked: string | null): boolean {
  if (key === 'saveIdChecked' || key === 'savedLoginId')
    return reason !== 'everything' && saveIdChecked === 'true'
  return kept[reason].some((name) => (name.endsWith('_') ? key.startsWith(name) : key === name))
}

/** Empties both storages and the cookies but for what survives. Never throws: the login page must stay usable. */
export function clearAllStorage(reason: PurgeReason): void {
  try {
    const saveId = localStorage.getItem('saveIdChecked')
    for (const key of Object.keys(localStorage))
      if (!survivesPurge(key, reason, saveId)) localStorage.removeItem(key)
    sessionStorage.clear()
    clearAllCookies()
  } catch (error) {
    console.error('스토리지 삭제 중 오류 발생:', error)
  }
}

/** The writes that make the browser forget the cookies of a cookie text: without domain, with the host's, with its parent's. */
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
