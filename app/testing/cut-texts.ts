import type { Locator } from 'playwright-core'

/** Texts in an area that are cut off or must be scrolled sideways. */
export const cutTexts = (area: Locator): Promise<string[]> =>
  area.evaluateAll((roots) =>
    roots
      .flatMap((root) => [root, ...root.querySelectorAll('*')])
      .filter(({ clientWidth, scrollWidth }) => clientWidth && scrollWidth > clientWidth + 1)
      .filter((element) => getComputedStyle(element).overflowX !== 'visible')
      .map((element) => element.textContent!.trim()),
  )
