import { registerCatalog } from './automation/catalog/register'
import { registerCrawling } from './automation/crawling'
import { registerConfirmCard } from './ask-user'
import { registerDocuments } from './documents'
import { registerFiles } from './files'
import { registerKakao } from './kakao'
import { registerSecrets } from './secrets'
import { registerServerRequests } from './server-requests'
import { registerUpdates } from './update'
import { registerWindowChannels } from './window/window-channels'

export function registerChannels() {
  registerWindowChannels()
  registerConfirmCard()
  registerKakao()
  registerSecrets()
  registerServerRequests()
  registerFiles()
  registerDocuments()
  registerCrawling()
  registerCatalog()
  registerUpdates()
}
