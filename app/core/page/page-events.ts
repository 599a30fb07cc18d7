import { getCurrentScope, onScopeDispose } from 'vue'

/**
 * Events between screens that do not import each other. Each area declares its events beside its code, with their
 * detail (`void` for none). They are events of the window, and external scripts use them too: never rename one.
 *
 *     declare module '@/core/page/page-events' {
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

/** `onPageEvents({ 'claim-deleted': reload })` listens until the component or scope ends. */
export function onPageEvents(listeners: {
  [Name in PageEventName]?: (detail: PageEvents[Name]) => unknown
}): () => void {
  const stops = Object.entries(listeners as Record<string, (detail: unknown) => unknown>).map(
    ([name, listener]) => {
      // External scripts may omit the detail.
      const handle = (event: Event) => void listener((event as CustomEvent).detail ?? {})
      addEventListener(name, handle)
      return () => removeEventListener(name, handle)
    },
  )
  const stop = () => stops.forEach((stopOne) => stopOne())
  if (getCurrentScope()) onScopeDispose(stop)
  return stop
}
