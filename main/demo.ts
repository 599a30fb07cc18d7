import { join } from 'node:path'
import { log } from './log'
import { appFolder } from './paths'
import { setDefaultSites, settings } from './settings'

/** The demonstration's records name product pages at these ports. */
const FIRST_PORT = 4110
const NO_SITES = { portal: '', publicSite: '', shops: { haimedi: [], eroum: [], kaha: [], medall: [] } }

/** Without a firm's own server the program shows itself with invented records, which the real sites must never see. */
export const isDemo = () => !settings().server

/** Folder of the scripts that then look things up. */
export const mockScriptsFolder = () => join(appFolder(), 'main/automation/demo/crawlers')

let ready: Promise<void> = Promise.resolve()
/** Settles when the automation knows where to work. */
export const demoSitesReady = () => ready

/** In the demonstration, the automation works on mocks of the insurer's and the shops' sites. */
export function startDemoSites() {
  if (!isDemo()) return
  setDefaultSites(NO_SITES)
  ready = import('./automation/demo/mock-sites')
    .then(({ startMockSites }) => startMockSites(FIRST_PORT))
    .then(({ settings }) => setDefaultSites(settings))
    .catch((error) => log.error('App', '시연용 사이트를 열지 못했습니다:', error))
}
