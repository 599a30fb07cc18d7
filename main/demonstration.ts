import { join } from 'node:path'
import { log } from './log'
import { appFolder } from './paths'
import { offerSites, settings } from './settings'

/** The demonstration's records name product pages at these ports. */
const FIRST_PORT = 4110
const NOWHERE = { portal: '', publicSite: '', shops: { haimedi: [], eroum: [], kaha: [], medall: [] } }

/** Without a firm's own server the program shows itself with invented records, which the real sites must never see. */
export const isDemonstration = () => !settings().server

/** Folder of the scripts that then look things up. */
export const mockScripts = () => join(appFolder(), 'main/automation/demo/crawlers')

let open: Promise<void> = Promise.resolve()
/** Settles when the automation knows where to work. */
export const sitesOpen = () => open

/** In the demonstration, the automation works on mocks of the insurer's and the shops' sites. */
export function openDemonstrationSites() {
  if (!isDemonstration()) return
  offerSites(NOWHERE)
  open = import('./automation/demo/mock-sites')
    .then(({ startMockSites }) => startMockSites(FIRST_PORT))
    .then(({ settings }) => offerSites(settings))
    .catch((error) => log.error('App', '시연용 사이트를 열지 못했습니다:', error))
}
