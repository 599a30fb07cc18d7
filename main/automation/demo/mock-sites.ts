import { startPortal } from './portal'
import { startPublicSite } from './public-site'
import { startShops } from './shops'

/**
 * Starts mocks of all outside sites that the automation uses, and returns the settings for them.
 * CORVANTA_PORTAL='{"trouble":{"send":"lost"}}' makes the insurer's portal lose a response; `MockPortal` lists its
 * other options.
 */
export async function startMockSites(firstPort = 0) {
  const port = (offset: number) => firstPort && firstPort + offset
  const portal = await startPortal(port(0))
  Object.assign(portal, JSON.parse(process.env.CORVANTA_PORTAL ?? '{}'))
  const publicSite = await startPublicSite(port(1))
  const shops = await startShops(port(2))
  return {
    settings: { portal: portal.origin, publicSite: publicSite.address, shops: shops.settings },
    close: async () => void (await Promise.all([portal, publicSite, shops].map((site) => site.close()))),
  }
}
