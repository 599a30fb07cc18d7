import { startPortal } from './portal'
import { startPublicSite } from './public-site'
import { startShops } from './shops'

/**
 * All outside sites that the automation works on, as look-alikes, and the settings that lead the program to them.
 * CORVANTA_PORTAL='{"trouble":{"send":"lost"}}' makes the insurer's portal lose an answer; see `LookAlikePortal` for its
 * other ways.
 */
export async function startLookAlikes(firstPort = 0) {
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
