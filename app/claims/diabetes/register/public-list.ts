import { pageSettings } from '@/core'

const PATH = '/nhis/policy/retrieveDiabmlPatCsmpMtatxRegPrdct.do'

/** The insurer's public list of registered consumables, in the computer's own browser. */
export const openRegisteredProducts = () =>
  void window.open(pageSettings().insurerSite + PATH, '_blank', 'noopener')
