/** Papers as they stand on the screen, as one document that needs nothing of the page. */

const scopeOf = /data-v-[\da-f]+/g
/** Something is drawn before it only if the element itself is there. */
const withoutPseudoElements = (selector: string) => selector.replace(/::[\w-]+(\([^)]*\))?/g, ':not(_)')

/** The rules that reach the sheets, with what the window is like just now already settled. */
function* rulesFor(sheets: HTMLElement[], scopes: Set<string>, rules: CSSRuleList): Generator<string> {
  for (const rule of rules) {
    if (rule instanceof CSSStyleRule) {
      const { selectorText: selector } = rule
      const scoped = selector.match(scopeOf)
      const isThere = (sheet: HTMLElement, wanted = withoutPseudoElements(selector)) =>
        sheet.matches(wanted) || sheet.querySelector(wanted)
      const reaches = scoped
        ? scoped.some((scope) => scopes.has(scope))
        : selector === ':root' || sheets.some((sheet) => isThere(sheet))
      if (reaches) yield rule.cssText
    } else if (rule instanceof CSSMediaRule) {
      if (matchMedia(rule.media.mediaText).matches) yield* rulesFor(sheets, scopes, rule.cssRules)
    } else if (rule instanceof CSSLayerBlockRule || rule instanceof CSSSupportsRule) {
      yield* rulesFor(sheets, scopes, rule.cssRules)
    }
  }
}

/** What is on a sheet is on its paper, to the letter: typed text, ticks and signatures, also on pages that are not in sight. */
export function copyPaper(paper: HTMLElement): HTMLElement {
  // A font or picture may have come since the sheets were last measured.
  paper.querySelectorAll('.Sheet').forEach((sheet) => sheet.dispatchEvent(new Event('input')))
  const copy = paper.cloneNode(true) as HTMLElement
  copy.querySelectorAll('[data-screen=only]').forEach((element) => element.remove())
  copy.querySelectorAll('.Sheet:has(> .content:empty)').forEach((sheet) => sheet.remove())
  for (const element of [copy, ...copy.querySelectorAll('[data-screen], [contenteditable], [title]')])
    for (const name of ['data-screen', 'contenteditable', 'title', 'tabindex', 'spellcheck'])
      element.removeAttribute(name)
  // The document has no address from which a short one could be found.
  copy.querySelectorAll('img').forEach((picture) => picture.setAttribute('src', picture.src))
  return copy
}

/** One document of all the copies, each beginning a page. */
export function printedDocument(copies: HTMLElement[], title: string): string {
  const body = copies.map((copy) => copy.outerHTML).join('\n')
  const scopes = new Set(body.match(scopeOf))
  const styles = [...document.styleSheets].flatMap((sheet) => [...rulesFor(copies, scopes, sheet.cssRules)])
  const page = copies.some((copy) => copy.querySelector('.Sheet.wide')) ? 'A4 landscape' : 'A4'
  const name = document.createElement('title')
  name.textContent = title
  return `<!doctype html>
<html lang="ko"><head><meta charset="utf-8">${name.outerHTML}
<style>@page { size: ${page}; margin: 0 } ${styles.join('\n')} body { margin: 0 }</style></head>
<body>${body}</body></html>`
}
