import { join } from 'node:path'
import { log } from './log'
import { appFolder } from './paths'
import { setDefaultSites, settings } from './settings'

/** The demo records contain URLs with this port and the following ones. */
const FIRST_PORT = 4110
const NO_SITES = { portal: '', publicSite: '', shops: { haimedi: [], eroum: [], kaha: [], medall: [] } }

/** Without a configured server the program uses made-up records, which must never reach the real sites. */
export const isDemo = () => !settings().server

/** Folder of the crawler scripts for the demo. */
export const mockScriptsFolder = () => join(appFolder(), 'main/automation/demo/crawlers')

let ready: Promise<void> = Promise.resolve()
/** Resolves when the URLs of the mock sites are set. */
export const demoSitesReady = () => ready

/** In the demo, the automation uses mocks of the insurer's and the shops' sites. */
export function startDemoSites() {
  if (!isDemo()) return
  setDefaultSites(NO_SITES)
  ready = import('./automation/demo/mock-sites')
    .then(({ startMockSites }) => startMockSites(FIRST_PORT))
    .then(({ settings }) => setDefaultSites(settings))
    .catch((error) => log.error('App', '시연용 사이트를 열지 못했습니다:', error))
}
