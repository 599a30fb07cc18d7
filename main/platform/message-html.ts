/*
 * Builds a complete HTML page for a message box and estimates how tall its window must be.
 * `messageHtml` escapes the texts and puts them with a sign, buttons and a small script into one
 * string. The script stores a promise in `window.choice`, so whoever loads the page can wait for
 * the answer.
 */
import type { MessageBox } from './index'
import { programIcon } from './program-icon'

/**
 * The characters are escaped before the line breaks; the other way round, the `<` of each `<br>`
 * would be escaped too. `a<b` becomes `a&#60;b`.
 */
const escape = (text: string) =>
  text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`).replace(/\n/g, '<br>')

const SIGNS: Record<string, [string, string]> = {
  none: ['', ''],
  info: ['i', '#0f4c5c'],
  question: ['?', '#0f4c5c'],
  warning: ['!', '#d97706'],
  error: ['×', '#dc2626'],
}

const STYLE = `
  * { box-sizing: border-box }
  html, body { height: 100%; margin: 0 }
  body { display: flex; flex-direction: column; background: #fff; color: #1f2937; user-select: none;
    font: 14px/1.6 Pretendard, "Malgun Gothic", "Apple SD Gothic Neo", "Noto Sans CJK KR", sans-serif }
  main { flex: 1; overflow: auto; display: flex; gap: 16px; padding: 24px 24px 16px }
  i { flex: none; width: 40px; height: 40px; border-radius: 50%; color: #fff; font: bold 24px/40px sans-serif; text-align: center }
  b { display: block; font-size: 16px; margin-bottom: 6px }
  p { margin: 0; color: #4b5563; word-break: keep-all; overflow-wrap: anywhere; user-select: text }
  footer { display: flex; justify-content: flex-end; gap: 8px; padding: 12px 24px; background: #f3f4f6 }
  button { min-width: 88px; padding: 8px 16px; border: 1px solid #d1d5db; border-radius: 8px; background: #fff; font: inherit; cursor: pointer }
  button:focus-visible { outline: 3px solid #7fb7c4 }
  button.first { background: #0f4c5c; border-color: #0f4c5c; color: #fff }`

/** HTML of a message box. `window.choice` is a promise of the pressed button's index, or -1 for Escape. */
export function messageHtml({ type = 'none', title, message, detail = '', ...box }: MessageBox): string {
  const buttons = box.buttons?.length ? box.buttons : ['확인']
  const [sign, color] = SIGNS[type]
  const icon = sign && `<i style="background:${color}">${sign}</i>`
  // Each button keeps the caller's index in `data-index`, but the row is reversed: index 0 stands
  // at the right end, in the accent colour. Two buttons are written as 1, 0.
  const choices = buttons
    .map(
      (label, index) =>
        `<button data-index="${index}" class="${index ? '' : 'first'}">${escape(label)}</button>`,
    )
    .reverse()
  return `<!doctype html><html lang="ko"><meta charset="utf-8"><title>${escape(title)}</title>${programIcon()}<style>${STYLE}</style>
<main role="alertdialog" aria-labelledby="message">${icon}<div><b id="message">${escape(message)}</b><p>${escape(detail)}</p></div></main>
<footer>${choices.join('')}</footer>
<script>
  let chosen
  window.choice = new Promise(resolve => { chosen = resolve })
  document.querySelectorAll('button').forEach(button => button.onclick = () => chosen(+button.dataset.index))
  addEventListener('keydown', event => { if (event.key === 'Escape') chosen(-1) })
  document.querySelector('[data-index="${box.defaultId ?? 0}"]')?.focus()
</script>`
}

/** Window height for the text, at about 30 Korean characters per line. */
export function messageHeight({ message, detail = '' }: MessageBox) {
  // An empty line still counts as one. A message of 45 characters without detail gives 2 + 1 = 3
  // lines, so a height of 150 + 3 × 24 = 222.
  const lines = [message, ...detail.split('\n')].reduce(
    (sum, line) => sum + Math.max(1, Math.ceil(line.length / 30)),
    0,
  )
  return Math.min(640, 150 + lines * 24)
}
