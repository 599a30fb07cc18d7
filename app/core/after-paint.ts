/** Resolves once what has just changed is on the screen. What the rows do not need waits for it. */
export const afterPaint = (): Promise<void> =>
  new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
