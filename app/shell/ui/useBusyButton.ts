import { nextTick, onBeforeUnmount, watch, type ShallowRef } from 'vue'
import { lockOperation } from '@/core/http/operation'
import { rememberPlace } from './focus'

/** While a button is busy, the user can leave what it has started. Afterwards it gets back the focus that disabling it took. */
export function useBusyButton(isBusy: () => boolean, button: Readonly<ShallowRef<HTMLElement | null>>): void {
  let restoreFocus: (() => void) | undefined
  let unlock: (() => void) | undefined
  watch(isBusy, (busy) => {
    unlock?.()
    unlock = busy ? lockOperation() : undefined
    if (busy) restoreFocus = document.activeElement === button.value ? rememberPlace() : undefined
    else if (restoreFocus) void nextTick(restoreFocus)
  })
  onBeforeUnmount(() => unlock?.())
}
