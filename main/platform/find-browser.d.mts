/** Path of the installed Chrome, Chromium or Edge, or null. `CORVANTA_BROWSER` overrides it. */
export function findBrowser(): string | null
