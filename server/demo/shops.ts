/*
 * Provides the products that can be ordered in the demo and makes order lines from them.
 * addShopLists reads the two text tables through tableOf and stores their rows in the lists shared
 * by all companies, with derived prices, links and options. catalogueLine and insuredLine pick at
 * random from those stored lists, so addShopLists must have run before them. The keys of pageOf
 * are the shop names that the catalogue uses and for which addShopLogins creates logins.
 */
import type { Row, Scope } from '../engine'
import type { Random } from './random'
import { storeImage } from './goods'

/**
 * Products with a welfare code: class, name, code, manufacturer, sale or rental, colours, sizes, price, monthly rent.
 */
const insuredList = `
수동휠체어 | 가벼운발 수동휠체어 GB-1 | M18030000101 | 가벼운발산업 | 구입 또는 대여 | 블랙,레드 | 40cm,43cm | 462000 | 21500
수동휠체어 | 가벼운발 수동휠체어 GB-7 | M18030000102 | 가벼운발산업 | 대여 | 블랙 | 43cm | 0 | 24300
전동침대 | 고요 전동침대 KB-300 | S03090000201 | 고요침대 | 대여 | | | 0 | 61200
전동침대 | 고요 수동침대 KB-100 | S03060000202 | 고요침대 | 대여 | | | 0 | 38400
욕창예방 매트리스 | 구름결 매트리스 GR-A | H12060000301 | 구름결 | 구입 또는 대여 | 베이지 | | 392000 | 28900
욕창예방방석 | 구름결 방석 GR-C | H12030000302 | 구름결 | 구입 | 네이비 | 40cm,45cm | 248000 | 0
성인용보행기 | 산책길 보행기 SC-2 | B03030000401 | 산책길 | 구입 | 레드,블루,그레이 | | 172000 | 0
성인용보행기 | 산책길 보행차 SC-5 | B03030000402 | 산책길 | 구입 | 블루 | | 236000 | 0
지팡이 | 산책길 지팡이 SC-N | B03090000403 | 산책길 | 구입 | 블랙,브라운 | | 39000 | 0
이동변기 | 아늑 이동변기 AN-T | T03030000501 | 아늑리빙 | 구입 | | | 274000 | 0
목욕의자 | 아늑 목욕의자 AN-C | T03060000502 | 아늑리빙 | 구입 | 화이트,블루 | | 131000 | 0
이동욕조 | 아늑 이동욕조 AN-B | T03060000503 | 아늑리빙 | 구입 또는 대여 | | | 508000 | 33200
안전손잡이 | 꼭잡이 변기 손잡이 KJ-1 | T06030000601 | 꼭잡이 | 구입 | | | 112000 | 0
안전손잡이 | 꼭잡이 기둥 손잡이 KJ-9 | T06030000602 | 꼭잡이 | 구입 | | | 251000 | 0
미끄럼 방지용품 | 꼭잡이 방지매트 KJ-M | T06060000603 | 꼭잡이 | 구입 | 그레이,그린 | 소,대 | 18500 | 0
미끄럼 방지용품 | 꼭잡이 방지양말 KJ-S | T06060000604 | 꼭잡이 | 구입 | 블루,핑크 | M,L | 13800 | 0
자세변환용구 | 구름결 자세변환 쿠션 GR-P | H12090000303 | 구름결 | 구입 | | | 84000 | 0
요실금팬티 | 산뜻 요실금팬티 SD-U | T09030000701 | 산뜻생활 | 구입 | 베이지 | 90,95,100,105 | 17600 | 0
배회감지기 | 지킴 배회감지기 GPS JK-G | D03030000801 | 지킴전자 | 대여 | | | 0 | 27500
경사로(실내용) | 꼭잡이 실내 경사로 KJ-R | W03030000605 | 꼭잡이 | 구입 | | 2cm,3cm,4cm | 86000 | 0
`

/** Items of the supplier shops. Columns: shop, number, category, subcategory, name, price, options or "품절". */
const catalogue = `
haimedi | 1001 | 당뇨 | 센서용품 | 연속혈당측정기 센서 패치 | 12000 | 색상: 블루그레이,블루,레드
haimedi | 1002 | 소독 | 스왑 | 알코올 스왑 100매 | 3800 |
haimedi | 1003 | 당뇨 | 보관 | 인슐린 보냉 파우치 | 21000 | 크기: 소형,대형
haimedi | 1004 | 당뇨 | 채혈 | 채혈침 28G | 4200 | 품절
haimedi | 1005 | 호흡 | 캐뉼라 | 실리콘 비강 캐뉼라 | 4600 | 길이: 2m,4m,7m
haimedi | 1006 | 호흡 | 필터 | 산소발생기 흡입 필터 10개 | 19500 |
haimedi | 1007 | 환자간호 | 체온계 | 비접촉 체온계 | 33000 |
haimedi | 1008 | 환자간호 | 침구 | 방수 침대 시트 | 16500 | 크기: 싱글,더블
eroum | 2001 | 보행 | 보행기 | 실버카 보행기 | 139000 | 색상: 레드,네이비
eroum | 2002 | 욕창예방 | 방석 | 욕창예방 방석 | 208000 |
eroum | 2003 | 안전 | 미끄럼방지 | 미끄럼방지 매트 | 15800 |
eroum | 2004 | 목욕 | 의자 | 접이식 목욕의자 | 98000 |
eroum | 2005 | 안전 | 손잡이 | 욕실 흡착 손잡이 | 27000 | 품절
kaha | 1001 | 당뇨 | 센서용품 | 센서 보호 패치 20매 | 11500 | 색상: 블루그레이,블루,레드
kaha | 1002 | 위생 | 소독 | 소독 티슈 80매 | 5200 |
kaha | 3003 | 위생 | 기저귀 | 성인용 팬티 기저귀 20매 | 22800 | 크기: M,L
kaha | 3004 | 환자간호 | 식사 | 빨대컵 세트 | 9400 |
medall | 4001 | 휠체어 | 부품 | 휠체어 앞바퀴 6인치 한 쌍 | 24000 |
medall | 4002 | 휠체어 | 부품 | 휠체어 안전벨트 | 13500 |
medall | 4003 | 침대 | 소품 | 침대 식탁 | 76000 | 색상: 화이트,월넛
medall | 4004 | 측정 | 혈압 | 팔뚝형 혈압계 커프 | 17000 | 크기: 중형,대형
`

/** Product pages of the mock shops, which the program starts at this port in demo mode. */
const pageOf: Record<string, (number: string) => string> = {
  // Every shop named in the catalogue needs an entry here, because addShopLists calls the function
  // without checking that it exists.
  haimedi: (number) => `http://haimedi.localhost:4112/goods/goods_view.php?goodsNo=${number}`,
  eroum: (number) => `http://eroum.localhost:4112/shop/item.php?it_id=${number}`,
  kaha: (number) => `http://kaha.localhost:4112/goods/goods_view.php?goodsNo=${number}`,
  medall: (number) => `http://medall.localhost:4112/goods/goods_view.php?goodsNo=${number}`,
}

/**
 * Cells are told apart by position alone, so an empty one must keep its bar. It becomes an empty
 * text.
 */
const tableOf = (text: string) =>
  text
    .trim()
    .split('\n')
    .map((line) => line.split('|').map((cell) => cell.trim()))

/**
 * A text such as "색상: 레드,네이비" becomes one dimension with two values and a variant for each. An
 * empty text and 품절 have no colon, so they give no options. The single values are not trimmed, so
 * no space may follow a comma.
 */
function optionsOf(text: string): Row {
  const [name, values] = text.split(':').map((part) => part.trim())
  if (!values) return { dimensions: [], variants: [] }
  const list = values.split(',')
  return {
    dimensions: [{ name, values: list }],
    variants: list.map((value) => ({ select: { [name]: value } })),
  }
}

/** Adds products that all companies can order: those with a welfare code, and the shops' catalogues. */
export function addShopLists(scope: Scope): void {
  const { allRecords } = scope
  for (const [pitem, pname, pcode, company_name, target, color, size, price, rent] of tableOf(insuredList)) {
    const prices = { buy_price: Number(price), rent_price: Number(rent) }
    const state = '정상'
    allRecords.add('insured_products', {
      pitem,
      pname,
      pcode,
      company_name,
      target,
      color,
      size,
      ...prices,
      state,
    })
  }
  for (const [source, number, category, sub_category, name, price, option] of tableOf(catalogue)) {
    // The image is stored under the same text as canonical_id. The shop is part of it because two
    // shops use the numbers 1001 and 1002 for different items.
    storeImage(scope, `${source}-${number}`, category, name)
    // The list price is 15% higher, rounded to 100: 3,800 gives 4,370 and then 4,400. Shipping
    // costs 3,000 below a price of 30,000 and nothing from there on. The barcode contains the
    // length of the shop's name, which differs between the four shops and so keeps equal item
    // numbers apart.
    allRecords.add('catalogue_items', {
      source,
      category,
      sub_category,
      name,
      source_code: number,
      canonical_id: `${source}-${number}`,
      shop_price: Number(price),
      list_price: Math.round((Number(price) * 1.15) / 100) * 100,
      source_price: Number(price),
      source_shipping_fee: Number(price) < 30_000 ? 3000 : 0,
      source_url: pageOf[source](number),
      unified_category: category,
      barcode: `88010000${source.length}${number}`,
      options: optionsOf(option),
      is_out_of_stock: option === '품절',
      online_sale_blocked: false,
    })
  }
}

/** Logins at the mock shops, which accept every name with the password "<name>-pw". */
export function addShopLogins({ records }: Scope, name: string): void {
  // The logins go to records, not to allRecords as the product lists do, so they belong to the
  // scope that is passed in.
  for (const site_id of Object.keys(pageOf)) {
    records.add('shop_logins', { site_id, login_id: name, login_pw: `${name}-pw` })
  }
}

/** An order line with a shop's item, at a higher price than the shop's. */
export function catalogueLine({ allRecords }: Scope, random: Random): Row {
  // Sold-out items are left out. If nothing is stored yet, pick returns undefined and the next
  // line throws.
  const item = random.pick(allRecords.list('catalogue_items', { is_out_of_stock: 0 }))
  const [dimension] = item.options.dimensions
  // The buying price is the shop's plus 25%, rounded to 100: 3,800 gives 4,750 and then 4,800. An
  // item without options has no dimension, so its option stays empty.
  return {
    isCatalogItem: true,
    catalogNum: item.canonical_id,
    catalogSource: item.source,
    catalogName: item.name,
    catalogCategory: item.category,
    catalogSourceUrl: item.source_url,
    catalogShopPrice: item.shop_price,
    option: dimension ? dimension.values[0] : '',
    quantity: random.between(1, 3),
    selected_target: '구입',
    buyprice: Math.round((item.shop_price * 1.25) / 100) * 100,
    rentprice: null,
    options: { bcode: [''], color: [''], size: [''], note: [''], icode: [null] },
  }
}

/** An order line with a product that has a welfare code. */
export function insuredLine({ allRecords }: Scope, random: Random): Row {
  // Asks for products that are only sold, which in the table have a price and a rent of 0. That
  // fits the selected_target of the line.
  const product = random.pick(allRecords.list('insured_products', { target: '구입' }))
  // Takes the first entry of a comma-separated list, so 블랙,브라운 gives 블랙. A missing or empty list
  // gives an empty text.
  const first = (list: string) => String(list ?? '').split(',')[0]
  return {
    id: product.id,
    pitem: product.pitem,
    pname: product.pname,
    pcode: product.pcode,
    quantity: 1,
    selected_target: '구입',
    buyprice: product.buy_price,
    rentprice: null,
    options: {
      bcode: [''],
      color: [first(product.color)],
      size: [first(product.size)],
      note: [''],
      icode: [null],
    },
  }
}
