import { pageSettings } from '@/core'

const PATH = '/nhis/policy/retrieveDiabmlPatCsmpMtatxRegPrdct.do'

/** Opens the insurer's public list of consumables in the default browser. */
export const openRegisteredProducts = () =>
  void window.open(pageSettings().insurerSite + PATH, '_blank', 'noopener')
