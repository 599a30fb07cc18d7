/*
 * Answers requests for a shop where products are searched and ordered on a single form. The script
 * in `simpleOrder` asks `/shop/search.php` for products, and `eroumShop` answers from `products`
 * as JSON, so both sides must agree on `name` and `options`. The order history is fixed text, and
 * nothing is stored between requests.
 */
import type { Reply, Visit } from '../site'
import { shopFrame, textField, type Shop } from './frame'

/**
 * An empty list gives a row without a select. One name contains another on purpose of the search:
 * "실버카 보행기" finds two products by `q`, the longer one first, but only itself by `exact`.
 */
const products: Record<string, string[]> = {
  '실버카 보행기 프리미엄': [],
  '실버카 보행기': ['레드', '네이비 (+5,000원)'],
  '욕창예방 방석': [],
  '미끄럼방지 매트': [],
}

/**
 * Enter has two meanings: with no list shown it searches, and with a list it takes the first item.
 * `take` clears the list and the box, so the next Enter searches again. Without `preventDefault`,
 * Enter could submit the whole form.
 */
const simpleOrder = `<form method="post" action="/shop/orderformupdate.php">
  <p><input id="ipt_so_sch-flexdatalist" placeholder="상품 검색" autocomplete="off"></p><ul id="found"></ul>
  <table id="rows"></table>
  ${textField('받는 분', 'id="od_b_name"')}${textField('전화번호', 'id="od_b_tel"')}${textField('휴대폰', 'id="od_b_hp"')}
  ${textField('우편번호', 'id="od_b_zip"')}${textField('주소', 'id="od_b_addr1"')}${textField('상세주소', 'id="od_b_addr2"')}
  ${textField('배송 요청', 'id="od_memo"')}<button id="order">주문하기</button></form>
  <script>
    const box = document.getElementById('ipt_so_sch-flexdatalist')
    const row = ({ name, options }) => '<tr><td>' + name + '</td><td>' +
      (options.length ? '<select name="io_id[]"><option value="">선택</option>' + options.map((text, index) => '<option value="' + (index + 1) + '">' + text + '</option>').join('') + '</select>' : '') +
      '</td><td><input name="ct_qty[]" value="1"></td><td><input name="prodMemo[]"></td></tr>'
    const take = async (name) => {
      const product = await (await fetch('/shop/search.php?exact=' + encodeURIComponent(name))).json()
      found.innerHTML = box.value = ''
      rows.insertAdjacentHTML('beforeend', row(product[0]))
    }
    found.addEventListener('click', (event) => take(event.target.textContent))
    box.addEventListener('keydown', async (event) => {
      if (event.key !== 'Enter') return
      event.preventDefault()
      const first = found.querySelector('li.item')
      if (first) await take(first.textContent)
      else {
        const products = await (await fetch('/shop/search.php?q=' + encodeURIComponent(box.value))).json()
        found.innerHTML = products.map(({ name }) => '<li class="item">' + name + '</li>').join('')
      }
    })
  </script>`

/**
 * The first order links its number and its product to the same address. The second has only the
 * product link and an empty `div` where the carrier would be.
 */
const inquiry = `<ul>
  <li><a href="/shop/orderinquiryview.php?od_id=2024050211">2024050211</a> <a href="/shop/orderinquiryview.php?od_id=2024050211">실버카 보행기</a></li>
  <li class="delivery">배송완료<div>한진택배 4012-3456-7890</div></li>
  <li><a href="/shop/orderinquiryview.php?od_id=2024050100">욕창예방 방석</a></li>
  <li class="delivery">상품준비중<div></div></li></ul>`

/** Pages of eroum, except those for signing in. */
export function eroumShop(shop: Shop, member: string, { path, query }: Visit): Reply | string | undefined {
  const page = (title: string, content: string) => shopFrame(shop, member, title, content)
  switch (path) {
    case '/shop/item.php':
      return page('상품', '<p>간편주문에서 주문해 주세요.</p>')
    case '/shop/simple_order.php':
      return page('간편주문', simpleOrder)
    case '/shop/orderinquiry.php':
      return page('주문내역 조회', inquiry)
    case '/shop/search.php': {
      const exact = query.get('exact')
      // A non-empty `exact` wins over `q`. With neither, the empty string is part of every name
      // and all products are returned.
      const found = Object.entries(products).filter(([name]) =>
        exact ? name === exact : name.includes(query.get('q') ?? ''),
      )
      // This goes out with the default HTML content type; the page's `json()` call parses the body
      // regardless.
      return { body: JSON.stringify(found.map(([name, options]) => ({ name, options }))) }
    }
  }
}
