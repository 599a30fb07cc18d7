/*
 * Answers requests for the two shops that share one page layout, from the product page through the
 * cart to the order form. `cartShop` picks the answer by path, and the `looks` entry of the shop
 * supplies the markup that differs. The script in the product page posts to `/order/cart_ps.php`,
 * which appends a line to one of the caller's arrays, and the cart page splits those lines again
 * to draw its rows. `behaviour` is read on each request, so a change applies from the next one. An
 * unmatched path gives undefined, which `startSite` turns into a 404.
 */
import { redirect, type Reply, type Visit } from '../site'
import { behaviour, checkBox, shopFrame, textField, type Shop } from './frame'

/** Differences between the two shops, which run on the same shop software. */
interface Look {
  buyNow: string
  addToCart: string
  confirmCart: string
  orderAll: string
  deposit: string
}
/**
 * Keyed by `Shop.key`. The markup calls `buy()` and `addToCart()`, which the script in
 * `productPage` defines, so these names must stay the same in both places. The balance is a bare
 * 1,234,500 inside `strong` for haimedi, but sits between words inside the `span` for kaha.
 */
const looks: Record<string, Look> = {
  haimedi: {
    buyNow: '<button type="button" class="btn_add_order" onclick="buy()">바로 구매</button>',
    addToCart: '<button type="button" id="cartBtn" onclick="addToCart()">장바구니</button>',
    confirmCart:
      '<button class="btn_confirm btn_move_cart" onclick="location = \'/order/cart.php\'">장바구니로 이동</button>',
    orderAll:
      '<button class="btn_order_whole_buy" onclick="location = \'/order/order.php\'">전체 상품 주문</button>',
    deposit: '<a href="/mypage/deposit.php">예치금 <strong>1,234,500</strong>원</a>',
  },
  kaha: {
    buyNow: '<a class="btn btn-add-order" href="javascript:buy()">바로 구매</a>',
    addToCart: '<a class="btn btn-add-cart" href="javascript:addToCart()">장바구니</a>',
    confirmCart:
      '<button class="layer-cartaddconfirm" onclick="location = \'/order/cart.php\'">확인</button>',
    orderAll: '<button class="cart-orderall" onclick="location = \'/order/order.php\'">전체 주문</button>',
    deposit: '<a href="/mypage/deposit.php">예치금 <span class="number">잔액 987,000원</span></a>',
  },
}

interface Product {
  name: string
  options?: string[]
  /** The shop shows the options only through its own widget. */
  widget?: boolean
  soldOut?: boolean
}
/**
 * Keyed by the `goodsNo` in the address. The entries cover a plain select, no options, the widget
 * and a sold-out product.
 */
const products: Record<string, Product> = {
  1001: { name: '연속혈당측정기 센서 패치', options: ['블루그레이', '블루 (+1,000원)', '레드'] },
  1002: { name: '알코올 스왑 100매' },
  1003: { name: '인슐린 보냉 파우치', options: ['소형', '대형'], widget: true },
  1004: { name: '채혈침 28G', soldOut: true },
}

/**
 * The count field exists only once the product can be ordered. With options, `chosen` starts empty
 * and `choose()` fills it; until then `wanted()` finds no count field and shows an alert instead
 * of sending anything.
 */
const optionFields = ({ options, widget }: Product) => {
  if (!options) return '<div id="chosen"><input name="goodsCnt[]" value="1"></div>'
  // Both variants hand `choose()` the visible text, not an index, so the cart line holds the same
  // option text either way. The text goes into a quoted `onclick`, so it must not contain an
  // apostrophe.
  const list = widget
    ? `<a class="chosen-single btn" onclick="results.hidden = false">= 옵션 선택 =</a>
       <ul class="chosen-results" id="results" hidden>${options.map((text) => `<li class="active-result" onclick="choose('${text}')">${text}</li>`).join('')}</ul>`
    : `<select onchange="choose(this.selectedOptions[0].text)"><option value="">= 옵션 선택 =</option>${options.map((text, index) => `<option value="${index + 1}">${text}</option>`).join('')}</select>`
  return `<p>색상 ${list}</p><div id="chosen"></div>`
}

/**
 * The script reaches `layer`, `chosen` and `results` as globals through their ids. `choose()`
 * waits for `/goods/option.php` before it shows the count field, so the field appears only after a
 * round trip. In `addToCart()`, a reply of "!text" puts the text in the layer, any other text
 * becomes an alert and leaves the layer hidden, and an empty reply shows the layer with its link
 * to the cart.
 */
const productPage = (shop: Shop, member: string, goodsNo: string) => {
  // A number that is not listed still gets a page: 77 is shown as "상품 77", without options.
  const product = products[goodsNo] ?? { name: `상품 ${goodsNo}` }
  const look = looks[shop.key]
  const buttons = product.soldOut ? '<p>일시 품절</p>' : look.addToCart + look.buyNow
  return shopFrame(
    shop,
    member,
    product.name,
    `${optionFields(product)}${buttons}<div id="layer" hidden>장바구니에 담았습니다. ${look.confirmCart}</div>
    <script>
      let option = ''
      async function choose(text) {
        await fetch('/goods/option.php')
        option = text
        chosen.innerHTML = text + ' <input name="goodsCnt[]" value="1">'
      }
      const wanted = () => {
        const count = document.querySelector('[name="goodsCnt[]"]')
        if (!count) return void alert('옵션을 선택해 주세요.')
        return new URLSearchParams({ goodsNo: '${goodsNo}', option, count: count.value })
      }
      async function addToCart() {
        const body = wanted()
        if (!body) return
        const said = await (await fetch('/order/cart_ps.php', { method: 'POST', body })).text()
        if (said.startsWith('!')) layer.textContent = said.slice(1)
        else if (said) return void alert(said)
        layer.hidden = false
      }
      async function buy() {
        const body = wanted()
        if (!body) return
        await fetch('/order/cart_ps.php?direct', { method: 'POST', body })
        location = '/order/order.php?direct'
      }
    </script>`,
  )
}

/**
 * Postcode and address are `readonly`, so typing cannot fill them; a script has to set them.
 * `withoutMissing` searches this text for exact `name="…"` attributes, so their quoting matters.
 */
const orderForm = () => `<form method="post" action="/order/order_ps.php">
  <h2>주문하시는 분</h2>${textField('이름', 'name="orderName"')}${textField('휴대폰', 'name="orderCellPhone"')}${textField('이메일', 'name="orderEmail"')}
  <h2>받으시는 분</h2>${textField('이름', 'name="receiverName"')}${textField('휴대폰', 'name="receiverCellPhone"')}${textField('우편번호', 'name="receiverZonecode" readonly')}
  ${textField('주소', 'name="receiverAddress" readonly')}${textField('상세주소', 'name="receiverAddressSub"')}${textField('배송 메모', 'name="orderMemo"')}
  ${checkBox('useDepositAll', '예치금 전액 사용')}
  <p><input type="radio" id="settleKind_gb" name="settleKind" value="gb" checked><label for="settleKind_gb">무통장 입금</label>
  <input type="radio" id="settleKind_pc" name="settleKind" value="pc"><label for="settleKind_pc">신용카드</label></p>
  ${checkBox('termAgree_privateProvider', '개인정보 제공에 동의합니다.')}${checkBox('termAgree_orderCheck', '주문 내용을 확인했습니다.')}
  <button class="btn_order_buy">결제하기</button></form>`

/**
 * Renames a field instead of removing it: with `missing: ['orderMemo']` the input stays visible
 * but is no longer found by its name. Only the first match is replaced, and an `id` is left alone.
 */
const withoutMissing = (form: string) =>
  (behaviour.missing ?? []).reduce((rest, name) => rest.replace(`name="${name}"`, 'name="renamed"'), form)

/**
 * Two fixed orders with rows of different shape. The shipped one has four cells, with the invoice
 * number hyphenated in the text and as plain digits in the button; the unpaid one has three cells
 * and no carrier. The first product name contains two spaces in a row, unlike the same name in
 * `products`.
 */
const myPage = (look: Look) => `<p>${look.deposit}</p><table>
  <tr><td>2024-05-02</td>
    <td class="td_left"><div class="pick_add_cont"><a href="/goods/goods_view.php?goodsNo=1001"></a>
      <div class="pick_add_info"><em>연속혈당측정기  센서 패치</em></div></div></td>
    <td class="td_left">CJ대한통운 (1234-5678-9012)</td>
    <td><em>2024-05-03</em> <em>배송중</em>
      <button class="js_btn_delivery_trace" data-invoice-company-sno="8" data-invoice-no="123456789012">배송 추적</button></td></tr>
  <tr><td>2024-05-01</td>
    <td class="td_left"><div class="pick_add_cont"><a href="/goods/goods_view.php?goodsNo=77"></a>
      <div class="pick_add_info"><em>압박 스타킹</em></div></div></td>
    <td><em>입금대기</em></td></tr></table>`

const cartRow = (line: string) => {
  // Reverses the `join('|')` in `cartShop`: "1001|레드|2" gives product 1001, option 레드 and 2개. An
  // option containing "|" would shift the count.
  const [goodsNo, option, count] = line.split('|')
  return `<tr><td><input type="checkbox" name="cartSno[]" checked></td>
    <td><a href="/goods/goods_view.php?goodsNo=${goodsNo}">${products[goodsNo]?.name ?? `상품 ${goodsNo}`}</a> ${option}</td>
    <td>${count}개</td></tr>`
}

/** Pages of haimedi and kaha, except those for signing in. */
export function cartShop(
  shop: Shop,
  member: string,
  { path, query, form }: Visit,
  { cart, bought }: { cart: string[]; bought: string[] },
): Reply | string | undefined {
  const look = looks[shop.key]
  const page = (title: string, content: string) => shopFrame(shop, member, title, content)
  switch (path) {
    case '/goods/goods_view.php':
      return productPage(shop, member, query.get('goodsNo') ?? '')
    case '/goods/option.php':
      // An empty string is still an answer with status 200, because only null or undefined leads
      // to a 404.
      return ''
    case '/order/cart_ps.php':
      // A refusal returns before anything is stored. Otherwise the count is capped: with a `stock`
      // of 2, a request for 5 is recorded as 2.
      if (behaviour.cartRefuses) return `!${behaviour.cartRefuses}`
      // Direct purchases bypass the cart.
      ;(query.has('direct') ? bought : cart).push(
        [
          form.get('goodsNo'),
          form.get('option'),
          Math.min(Number(form.get('count')), behaviour.stock ?? 999),
        ].join('|'),
      )
      // Runs after the line was stored, so a `cartSays` text accompanies a product that did reach
      // the cart.
      return behaviour.cartSays ?? ''
    case '/order/cart.php':
      return page('장바구니', `<table>${cart.map(cartRow).join('')}</table>${look.orderAll}`)
    case '/order/order.php':
      // An empty member name means nobody is signed in. The order form and the account page then
      // redirect to the login, while product and cart pages are shown to anyone.
      return member ? page('주문서 작성', withoutMissing(orderForm())) : redirect(shop.login)
    case '/mypage/index.php':
      return member ? page('마이페이지', myPage(look)) : redirect(shop.login)
  }
}
