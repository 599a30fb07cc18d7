/** Resolves after the next paint. Use it for work that the first rows do not need. */
export const afterPaint = (): Promise<void> =>
  new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
