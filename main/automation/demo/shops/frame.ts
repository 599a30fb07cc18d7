import { escapeHtml } from '../site'

const style = `
  body { margin: 0; font: 15px/1.6 Pretendard, 'Noto Sans KR', sans-serif; color: #222; background: #f5f6f7 }
  header { display: flex; gap: 20px; padding: 14px 32px; color: #fff; background: var(--shop) }
  header b { flex: 1; font-size: 19px } header a { color: inherit }
  main { max-width: 900px; margin: 28px auto; padding: 28px 32px; background: #fff; border-radius: 10px }
  label { margin-right: 14px } input, select, button, .btn { font: inherit; margin: 4px 6px 4px 0; padding: 6px 12px }
  button, .btn { border: 1px solid #ccc; border-radius: 6px; background: #fff; color: #222; text-decoration: none; cursor: pointer }
  table { width: 100%; border-collapse: collapse } td, th { padding: 10px; border-bottom: 1px solid #ddd; text-align: left }
  .field { display: block; margin: 6px 0 } .field span { display: inline-block; width: 110px; color: #666 }
`
const colours: Record<string, string> = {
  haimedi: '#0b7285',
  eroum: '#5f3dc4',
  kaha: '#2b8a3e',
  medall: '#a61e4d',
}

export interface Shop {
  key: string
  name: string
  /** Paths for signing in and out. */
  login: string
  logout: string
}

/** Failures and variations of the shops. */
export interface ShopBehaviour {
  /** Path that never responds. */
  silent?: string
  /** Path that responds with an error. */
  broken?: string
  captcha?: boolean
  /** An advertisement covers every page. */
  cover?: boolean
  /** Every page has a request that never ends. */
  tracker?: boolean
  /** Text of the browser's alert after a product was added to the cart. */
  cartSays?: string
  /** Text on the page when the cart rejects a product. */
  cartRefuses?: string
  /** Largest quantity that the cart accepts. */
  stock?: number
  /** Names of fields to leave out of the order form. */
  missing?: string[]
}
export const behaviour: ShopBehaviour = {}

const extras = () =>
  (behaviour.cover
    ? '<div style="position: fixed; inset: 0; background: #0008">오늘 하루 보지 않기</div>'
    : '') + (behaviour.tracker ? "<script>fetch('/tracker')</script>" : '')

/** A page of a shop. Its variable `changes` holds the values that the fields reported with `change` events. */
export const shopFrame = (shop: Shop, member: string, title: string, content: string) => `<!doctype html>
<html lang="ko"><head><meta charset="utf-8"><title>${title} - ${shop.name}</title><style>${style}</style>
<script>
  var changes = {}
  addEventListener('change', (event) => { changes[event.target.name || event.target.id] = event.target.type === 'checkbox' ? event.target.checked : event.target.value })
</script></head>
<body style="--shop: ${colours[shop.key]}">
<header><b>${shop.name}</b>${
  member
    ? `<span>${escapeHtml(member)} 님</span><a href="${shop.logout}">로그아웃</a>`
    : `<a href="${shop.login}">로그인</a>`
}</header>
<main><h1>${title}</h1>${content}</main>${extras()}</body></html>`

export const textField = (label: string, attributes: string) =>
  `<label class="field"><span>${label}</span><input ${attributes}></label>`

export const checkBox = (id: string, label: string) =>
  `<p><input type="checkbox" id="${id}" name="${id}"><label for="${id}">${label}</label></p>`
