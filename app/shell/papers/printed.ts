/** Copies documents from the screen into one standalone HTML document. */

const scopeOf = /data-v-[\da-f]+/g
/** `querySelector` finds no pseudo-elements, so this matches their element. */
const withoutPseudoElements = (selector: string) => selector.replace(/::[\w-]+(\([^)]*\))?/g, ':not(_)')

/** The CSS rules that apply to the sheets. Media queries are resolved for the current window. */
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

/** Copies a document with its typed text, checkboxes and signatures, hidden pages included. */
export function copyPaper(paper: HTMLElement): HTMLElement {
  // Refits the sheets: a font or image may have loaded since.
  paper.querySelectorAll('.Sheet').forEach((sheet) => sheet.dispatchEvent(new Event('input')))
  const copy = paper.cloneNode(true) as HTMLElement
  copy.querySelectorAll('[data-screen=only]').forEach((element) => element.remove())
  copy.querySelectorAll('.Sheet:has(> .content:empty)').forEach((sheet) => sheet.remove())
  for (const element of [copy, ...copy.querySelectorAll('[data-screen], [contenteditable], [title]')])
    for (const name of ['data-screen', 'contenteditable', 'title', 'tabindex', 'spellcheck'])
      element.removeAttribute(name)
  // Relative URLs would not resolve in the new document.
  copy.querySelectorAll('img').forEach((picture) => picture.setAttribute('src', picture.src))
  return copy
}

/** One HTML document of all copies, each on a new page. */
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
