import type { DesktopBridge, PageSettings } from '@bridge/index'

/** Undefined in a plain browser. */
export function desktop(): DesktopBridge | undefined {
  return typeof window === 'undefined' ? undefined : window.DesktopBridge
}

export function isDesktop(): boolean {
  return desktop()?.isDesktop === true
}

export const isProduction: boolean = import.meta.env?.PROD ?? false

/** URLs of this installation, from `settings.js`; empty without that file. */
export function pageSettings(): Partial<PageSettings> {
  return (typeof window === 'undefined' ? undefined : window.corvantaSettings) ?? {}
}
