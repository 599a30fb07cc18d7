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
  /** Where its accounts sign in and out. */
  login: string
  logout: string
}

/** How the shops go wrong, or otherwise than usual. */
export interface ShopWays {
  /** A path that never answers, and one that answers with an error. */
  silent?: string
  broken?: string
  /** Signing in asks for the letters of a picture. */
  captcha?: boolean
  /** An advertisement lies over every page. */
  cover?: boolean
  /** Every page has a request that never ends. */
  tracker?: boolean
  /** What it says in a native box once a product lies in the cart. */
  cartSays?: string
  /** What it says on the page when it puts nothing into the cart. */
  cartRefuses?: string
  /** Most pieces of a product. */
  stock?: number
  /** Names of fields that the order form does not have. */
  missing?: string[]
}
export const ways: ShopWays = {}

const extras = () =>
  (ways.cover ? '<div style="position: fixed; inset: 0; background: #0008">오늘 하루 보지 않기</div>' : '') +
  (ways.tracker ? "<script>fetch('/tracker')</script>" : '')

/** A page of a shop. `heard` keeps what the shop's own scripts were told about each field. */
export const shopFrame = (shop: Shop, member: string, title: string, content: string) => `<!doctype html>
<html lang="ko"><head><meta charset="utf-8"><title>${title} - ${shop.name}</title><style>${style}</style>
<script>
  var heard = {}
  addEventListener('change', (event) => { heard[event.target.name || event.target.id] = event.target.type === 'checkbox' ? event.target.checked : event.target.value })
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
