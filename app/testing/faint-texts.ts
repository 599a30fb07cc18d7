/*
 * Walks the document's text nodes inside the browser and compares each visible text's colour with
 * the ground behind it, using the page's own contrast function.
 */
import type { JSHandle, Page } from 'playwright-core'

/** Visible texts with a contrast below 4.5, as colours and first words. */
export async function faintTexts(page: Page): Promise<string[]> {
  // The handle refers to a module that lives in the browser, since functions cannot be passed back
  // to Node.
  const colours: JSHandle<typeof import('@/shell/theme/legible')> = await page.evaluateHandle(
    `import('/shell/theme/legible.ts')`,
  )
  return colours.evaluate(({ contrast }) => {
    const groundOf = (element: Element | null): string => {
      if (!element) return 'rgb(255, 255, 255)'
      const { backgroundColor, backgroundImage } = getComputedStyle(element)
      // The first colour in a gradient stands for the whole background image.
      const [first] = backgroundImage.match(/rgba?\([^)]+\)/) ?? []
      return first ?? (/, 0\)$/.test(backgroundColor) ? groundOf(element.parentElement) : backgroundColor)
    }
    const faint = new Set<string>()
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
    while (texts.nextNode()) {
      const words = texts.currentNode.textContent!.trim()
      const element = texts.currentNode.parentElement!
      const idle = element.closest(':disabled, [aria-disabled=true], option, style, script, svg')
      if (!words || idle || !element.checkVisibility({ opacityProperty: true })) continue
      const [colour, ground] = [getComputedStyle(element).color, groundOf(element)]
      // The limit leaves room for rounding: 4.495 passes, 4.48 is reported. The set merges texts
      // with the same colours and first 20 characters.
      if (contrast(colour, ground) < 4.49) faint.add(`${colour} on ${ground}: ${words.slice(0, 20)}`)
    }
    return [...faint]
  })
}
