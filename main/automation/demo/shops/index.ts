/*
 * Runs one server for all four shops and tells them apart by the first label of the host name. The
 * handler checks simulated failures first, then signing in and out, submitted orders and the home
 * page, and only then passes the request to the code of the shop. Carts belong to one `startShops`
 * call, whereas `behaviour` is a single object shared by the whole process.
 */
import { SHOPS, type ShopKey } from '@bridge'
import { redirect, startSite, type Site } from '../site'
import { cartShop } from './cart-shop'
import { eroumShop } from './eroum'
import { behaviour, shopFrame, textField, type Shop, type ShopBehaviour } from './frame'

const member = { login: '/member/login.php', logout: '/member/logout.php' }
const shops: Record<ShopKey, Shop> = {
  haimedi: { key: 'haimedi', name: SHOPS.haimedi, login: '/member/login', logout: member.logout },
  eroum: { key: 'eroum', name: SHOPS.eroum, login: '/bbs/login.php', logout: '/bbs/logout.php' },
  kaha: { key: 'kaha', name: SHOPS.kaha, ...member },
  medall: { key: 'medall', name: SHOPS.medall, ...member },
}
/**
 * The `action` paths of the two order forms. They are used both to answer a submission and to
 * count it.
 */
const ORDERS = ['/order/order_ps.php', '/shop/orderformupdate.php']

const button = (className: string) => `<button class="${className}">로그인</button>`
const loginForms: Record<ShopKey, string> = {
  haimedi: button('btn_member_login'),
  eroum: '<input type="submit" class="btn_submit_01" value="로그인">',
  kaha: button('skinbtn point2 l-login'),
  medall: '<button type="submit">로그인</button>',
}
/**
 * The ids differ between shops, but the field names stay `id` and `password`, because `/signed-in`
 * reads those for every shop.
 */
const loginForm = (site: ShopKey) => {
  const [id, password] = site === 'eroum' ? ['user-id', 'user-pass'] : ['loginId', 'loginPwd']
  return `<form method="post" action="/signed-in">${textField('아이디', `id="${id}" name="id"`)}
    ${textField('비밀번호', `id="${password}" name="password" type="password"`)}${loginForms[site]}</form>`
}

export interface ShopSites extends Site {
  /** Value for the program's setting "shops". */
  settings: Record<ShopKey, string[]>
  address(site: ShopKey, path: string): string
  /** Lines in each shop's cart: "product number|option|quantity". */
  carts: Record<ShopKey, string[]>
  /** The same for direct purchases. */
  bought: string[]
  behaviour: ShopBehaviour
  /** Replaces `behaviour`. Without an argument the shops work normally. */
  setBehaviour(behaviour?: ShopBehaviour): void
  /** Number of submitted order forms. */
  placedOrders(): number
}

/** Mocks of the four supplier shops. Every account's password is its name followed by "-pw". */
export async function startShops(port = 0): Promise<ShopSites> {
  // Only `cartShop` writes to these, so the arrays of eroum and medall stay empty.
  const carts: ShopSites['carts'] = { haimedi: [], eroum: [], kaha: [], medall: [] }
  const bought: string[] = []
  const site = await startSite((visit) => {
    const key = visit.host as ShopKey
    const shop = shops[key]
    if (!shop) return
    // A promise that never settles keeps the response open. This comes before the sign-in paths,
    // so those can be made to hang too.
    if ([behaviour.silent, '/tracker'].includes(visit.path)) return new Promise<string>(() => {})
    if (behaviour.broken === visit.path) return { status: 500, body: '일시적인 오류입니다.' }
    const signedIn = visit.cookies.member ?? ''
    const page = (title: string, content: string) => shopFrame(shop, signedIn, title, content)
    if (visit.path === shop.login) return page('로그인', loginForm(key))
    if (visit.path === shop.logout) return redirect('/', { 'set-cookie': 'member=; path=/; max-age=0' })
    if (visit.path === '/signed-in') {
      const id = visit.form.get('id') ?? ''
      // The form has no `letters` field, so with `captcha` set even the right password leads back
      // here.
      if (behaviour.captcha && !visit.form.get('letters'))
        return page('로그인', `${loginForm(key)}<p>자동입력 방지문자를 입력해 주세요.</p>`)
      if (visit.form.get('password') !== `${id}-pw`)
        return page(
          '로그인',
          `${loginForm(key)}<script>alert('아이디 또는 비밀번호가 맞지 않습니다.')</script>`,
        )
      // The cookie has no domain, so signing in to one shop does not count for another. Encoding
      // keeps characters such as ";" from cutting the name short.
      return redirect('/', { 'set-cookie': `member=${encodeURIComponent(id)}; path=/; max-age=86400` })
    }
    if (ORDERS.includes(visit.path)) return page('주문 완료', '<p>주문이 접수되었습니다.</p>')
    if (visit.path === '/' || visit.path === '/main/index.php') return page('첫 화면', '')
    if (key === 'eroum') return eroumShop(shop, signedIn, visit)
    if (key === 'medall') return page('상품', '<p>전화로 주문해 주세요.</p>')
    // Only haimedi and kaha get this far, the two keys that `looks` has.
    return cartShop(shop, signedIn, visit, { cart: carts[key], bought })
  }, port)
  const origin = (key: string) => `http://${key}.localhost:${site.port}`
  // Extends `site` itself, not a copy: the server reads `delay` from this very object, so setting
  // it on a copy would do nothing.
  return Object.assign(site, {
    settings: Object.fromEntries(
      Object.keys(shops).map((key) => [key, [origin(key)]]),
    ) as ShopSites['settings'],
    address: (key: ShopKey, path: string) => origin(key) + path,
    carts,
    bought,
    behaviour,
    setBehaviour: (now: ShopBehaviour = {}) => {
      // Emptied in place, because the page modules hold a reference to this object. Assigning
      // alone would keep old settings.
      for (const name of Object.keys(behaviour)) delete behaviour[name as keyof ShopBehaviour]
      Object.assign(behaviour, now)
    },
    // Counts requests by path, including those that `silent` or `broken` made fail.
    placedOrders: () => site.visits.filter(({ path }) => ORDERS.includes(path)).length,
  })
}
