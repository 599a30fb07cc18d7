import type { DesktopBridge, PageSettings } from '@bridge/index'

/** The way to the host, or undefined in a plain browser. */
export function desktop(): DesktopBridge | undefined {
  return typeof window === 'undefined' ? undefined : window.DesktopBridge
}

export function isDesktop(): boolean {
  return desktop()?.isDesktop === true
}

export const isProduction: boolean = import.meta.env?.PROD ?? false

/** The addresses that this installation works with; none are known while the page runs on its own. */
export function pageSettings(): Partial<PageSettings> {
  return (typeof window === 'undefined' ? undefined : window.corvantaSettings) ?? {}
}
