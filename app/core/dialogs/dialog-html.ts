/**
 * Builders for message dialogs that need more than plain text. Pass texts from users, records or the server through
 * `escapeHtml` first. (If one is forgotten, the dialog still shows only text tags: no image, link or script.)
 */
const entities: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

export function escapeHtml(value: unknown): string {
  return value === null || value === undefined
    ? ''
    : String(value).replace(/[&<>"']/g, (sign) => entities[sign])
}

/** Converts a dialog's markup to plain text, with one line per paragraph or table row. */
export const plainText = (html: string): string =>
  new DOMParser()
    .parseFromString(html.replace(/<br>|<\/(p|div|tr|li)>/g, '$&\n'), 'text/html')
    .body.textContent.replace(/\n+/g, '\n')
    .trim()

export function dialogParagraph(html: string): string {
  return `<p style="margin:0;line-height:1.7">${html}</p>`
}

const boxes = {
  neutral: '--bg-soft',
  good: '--success-bg',
  warn: '--warning-bg',
  bad: '--danger-bg',
} as const
export function dialogInfoBox(lines: string[], tone: keyof typeof boxes = 'neutral'): string {
  const background = `var(${boxes[tone]})`
  const rows = lines.map((line) => `<div style="margin:2px 0">${line}</div>`).join('')
  return `<div style="margin-top:var(--space-lg);padding:var(--space-lg) var(--space-xl);border-radius:var(--radius-lg);background:${background};text-align:left;line-height:1.6">${rows}</div>`
}

/** Label and value per line; labels are markup, values are text, and an empty value shows "-". */
export function dialogLabelValueBox(pairs: [label: string, value: unknown][]): string {
  return dialogInfoBox(
    pairs.map(
      ([label, value]) =>
        `<span style="display:inline-block;min-width:64px;color:var(--text-sub)">${label}</span> <b>${value ? escapeHtml(value) : '-'}</b>`,
    ),
  )
}

/** A table of texts; a long one scrolls. */
export function dialogTable(rows: readonly (readonly unknown[])[], headers: readonly string[] = []): string {
  const line = (tag: 'th' | 'td', texts: readonly unknown[]) =>
    `<tr>${texts.map((text) => `<${tag} style="padding:6px 8px;text-align:left">${escapeHtml(text)}</${tag}>`).join('')}</tr>`
  const head = headers.length ? line('th', headers) : ''
  const body = rows.map((texts) => line('td', texts)).join('')
  return `<div style="max-height:240px;margin-top:var(--space-lg);overflow-y:auto"><table style="width:100%">${head}${body}</table></div>`
}

export function dialogSmallNote(html: string): string {
  return `<p style="margin:var(--space-md) 0 0;font-size:var(--font-sm);color:var(--text-sub);line-height:1.6">${html}</p>`
}

export function dialogDangerNote(html: string): string {
  return `<p style="margin:var(--space-lg) 0 0;color:var(--danger);font-weight:var(--weight-bold);line-height:1.6">${html}</p>`
}

export function dialogSection(title: string, html: string): string {
  return `<div style="margin-top:var(--space-xl);padding-top:var(--space-lg);border-top:1px solid var(--border);text-align:left"><div style="margin-bottom:var(--space-xs);font-weight:var(--weight-bold)">${title}</div>${html}</div>`
}

export function dialogSpacedParagraph(html: string): string {
  return `<p style="margin:var(--space-xl) 0 0;line-height:1.6">${html}</p>`
}
