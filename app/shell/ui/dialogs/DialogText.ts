import { h, type VNode } from 'vue'

const tags = new Set(
  'b br div em h3 h4 hr i li ol p small span strong sub sup table tbody td th thead tr u ul'.split(' '),
)

/** Converts markup to plain text elements; images, links, scripts and handlers are removed. */
function draw(node: Node): (VNode | string)[] {
  return [...node.childNodes].flatMap((child) => {
    if (child.nodeType === Node.TEXT_NODE) return [child.textContent ?? '']
    if (!(child instanceof HTMLElement) || /^(script|style)$/i.test(child.tagName)) return []
    const tag = child.tagName.toLowerCase()
    if (!tags.has(tag)) return draw(child)
    const style = (child.getAttribute('style') ?? '').replace(/url\s*\(|expression\s*\(/gi, '')
    return [h(tag, { style, class: child.className || undefined }, draw(child))]
  })
}

/** Body of a message: `text` with its line breaks, then `html`. */
export function DialogText(props: { text?: string; html?: string }) {
  const parts: (VNode | string)[] = []
  if (props.text) {
    // Long texts are left-aligned, a few lines centred.
    const isLong = props.text.split('\n').length > 4
    const style = `margin: 0; white-space: pre-line${isLong ? '; display: inline-block; text-align: left' : ''}`
    parts.push(h('p', { style }, props.text))
  }
  if (props.html) parts.push(...draw(new DOMParser().parseFromString(props.html, 'text/html').body))
  return h('div', { class: 'DialogText' }, parts)
}
DialogText.props = ['text', 'html']
