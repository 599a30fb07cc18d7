import { getCurrentScope, onScopeDispose } from 'vue'

/**
 * What screens tell each other without knowing each other. Each area declares its events beside its code, with what they
 * carry (`void` for nothing). They travel as events of the window under just these names: scripts from outside hear and
 * send them too, so a name never changes.
 *
 *     declare module '@/core/page-events' {
 *       interface PageEvents {
 *         'claim-deleted': { orderId: number; claimId: number }
 *       }
 *     }
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type -- the areas fill it
export interface PageEvents {}
type PageEventName = keyof PageEvents

/** `emitPageEvent('claim-deleted', { orderId, claimId })` */
export function emitPageEvent<Name extends PageEventName>(
  name: Name,
  ...[detail]: PageEvents[Name] extends void ? [] : [detail: PageEvents[Name]]
): void {
  dispatchEvent(new CustomEvent(name, { detail }))
}

/** `onPageEvents({ 'claim-deleted': reload })` listens for as long as the component or the scope lives. */
export function onPageEvents(listeners: {
  [Name in PageEventName]?: (detail: PageEvents[Name]) => unknown
}): () => void {
  const heard = Object.entries(listeners as Record<string, (detail: unknown) => unknown>).map(
    ([name, listener]) => {
      // A script from outside may send an event without what belongs to it.
      const hear = (event: Event) => void listener((event as CustomEvent).detail ?? {})
      addEventListener(name, hear)
      return () => removeEventListener(name, hear)
    },
  )
  const stop = () => heard.forEach((end) => end())
  if (getCurrentScope()) onScopeDispose(stop)
  return stop
}
