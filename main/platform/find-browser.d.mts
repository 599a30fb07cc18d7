/** The installed Chrome, Chromium or Edge, or null. `CORVANTA_BROWSER` names another one. */
export function findBrowser(): string | null
