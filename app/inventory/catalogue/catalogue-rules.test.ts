import { describe, expect, test } from 'vitest'
import { searchCategories, type ProductCategory } from './categories/category-tree'
import { suggestedQueries } from './images/suggested-queries'
import { errorOf, lacksRent, newProduct, registrationOf, type NewProduct } from './product/new-product'
import {
  noteOf,
  purchaseRowOf,
  shopOrderOf,
  shopAmountOf,
  totalAmountOf,
  vendorsOf,
} from './purchase/purchase-lines'
import { blankRow, isBlankRow, rowOfItem, rowsOfSet, setItemsOf, setTotalOf } from './sets/set-rows'
import { hashtagsOf, joinLocation, pieceCountOf, splitLocation, totalOf, type ItemUnit } from './stock-item'

const tree: ProductCategory[] = [
  { num: 1, name: '호흡(석션용품)', subcategories: [{ num: 2, name: '산소발생기' }] },
  {
    num: 3,
    name: 'Supplies',
    subcategories: [
      { num: 4, name: '산소소모품' },
      { num: 5, name: '측정기' },
    ],
  },
  { num: 6, name: '침구', subcategories: [] },
]

describe('stock items', () => {
  // [unit, quantity, pieces per box, loose pieces], total of a new item, count in stock
  test.each<[[ItemUnit, number | string | null, number | null, number | null], number, number]>([
    [['낱개', '7', 10, 4], 7, 7],
    [['낱개', null, null, null], 0, 0],
    [['박스', 3, 10, 4], 34, 34],
    [['박스', 3, null, 4], 4, 7],
  ])(
    '%j: %i pieces as a new item, %i in stock',
    ([type, quantity, pieces_per_box, piece_quantity], total, count) => {
      const item = { type, quantity, pieces_per_box, piece_quantity }
      expect([totalOf(item), pieceCountOf(item)]).toEqual([total, count])
    },
  )

  test.each([
    [['가', '3'], '가-3'],
    [['가', ''], '가'],
    [[' 창고 ', ''], '창고'],
    [['', ' '], ''],
  ])('the location %j is stored as "%s" and split again', (parts, location) => {
    expect(joinLocation(...parts)).toBe(location)
    expect(splitLocation(location)).toEqual(parts.map((part) => part.trim()))
  })

  test.each([
    [
      ['a,b', ' b ', ''],
      ['a', 'b'],
    ],
    ['a, c', ['a', 'c']],
    [undefined, []],
  ])('keywords %j become %j', (hashtags, words) => expect(hashtagsOf({ hashtags })).toEqual(words))
})

test.each([
  ['', 6],
  ['  산소', 5],
  ['suppl', 3],
  ['산소발생기', 2],
  ['없음', 0],
])('a search for "%s" finds %i categories, including all subcategories', (words, count) => {
  const found = searchCategories(tree, words)
  expect(found).toHaveLength(count)
  if (words === '산소발생기')
    expect(found.map(({ text }) => text)).toEqual(['호흡(석션용품)', '호흡(석션용품) > 산소발생기'])
})

describe('a new item', () => {
  const oxygen = { first: tree[0], second: tree[0].subcategories[0] }
  const supplies = { first: tree[1], second: tree[1].subcategories[0] }
  const product = (more: Partial<NewProduct> = {}): NewProduct => ({
    ...newProduct(),
    name3: '캐뉼라',
    ...more,
  })

  test.each<[string, NewProduct, Parameters<typeof errorOf>[1]]>([
    ['카테고리1을 선택해주세요.', product(), {}],
    ['카테고리2를 선택해주세요.', product(), { first: tree[2] }],
    ['품목명을(를) 입력해주세요.', product({ name3: ' ', quantity: 0 }), supplies],
    ['수량을(를) 입력해주세요.', product({ quantity: 0 }), supplies],
    ['수량은 0보다 커야 합니다.', product({ quantity: -2 }), supplies],
    ['구분을(를) 입력해주세요.', product(), oxygen],
    ['박스당 개수을(를) 입력해주세요.', product({ type: '박스' }), supplies],
    ['', product({ type: '박스', pieces_per_box: 10 }), supplies],
    ['', product({ name2: '휴대용' }), oxygen],
  ])('is checked: "%s"', (fault, entered, categories) => expect(errorOf(entered, categories)).toBe(fault))

  test('is sent in the format that the server expects', () => {
    const entered = product({
      type: '박스',
      quantity: 3,
      pieces_per_box: 10,
      piece_quantity: 4,
      location1: '가',
      location2: '3',
    })
    const fields = registrationOf({ ...entered, hashtags: ['a', 'b'] }, supplies, null)
    expect(fields).toMatchObject({
      name0: 'Supplies',
      name1: '산소소모품',
      all_quantity: 34,
      price2: '',
      location: '가-3',
      hashtags: '["a,b"]',
      category1_id: 3,
      category2_id: 4,
    })
    const picture = { url: 'https://a.example/1.jpg', title: '' }
    const pieces = registrationOf({ ...entered, type: '낱개' }, supplies, picture)
    expect(pieces).toMatchObject({
      imageUrl: picture.url,
      imageTitle: '',
      all_quantity: 3,
      pieces_per_box: '',
    })
    expect(pieces).not.toHaveProperty('hashtags')
  })

  test.each([
    ['구입', null, false],
    ['대여', null, true],
    ['구입 또는 대여', 0, true],
    ['대여', 1, false],
  ] as const)('for "%s" with a rent of %s lacks the rent: %s', (target, price2, lacks) =>
    expect(lacksRent(product({ target, price2 }))).toBe(lacks),
  )
})

describe('a set', () => {
  test('keeps all lines with an item name, also when it is stored again', () => {
    const rows = [
      blankRow(),
      { ...blankRow(), productName: ' 기저귀 ', quantity: null, price: null },
      { ...blankRow(), category: 3, category2: 5, productName: '혈압계', quantity: 2, price: 500 },
      { ...blankRow(), category: 6, productName: '베개' },
    ]
    const items = setItemsOf(rows, tree)
    expect(items).toEqual([
      { category: '', name: '기저귀', quantity: 1, price: 0 },
      { category: 'Supplies > 측정기', name: '혈압계', quantity: 2, price: 500 },
      { category: '침구', name: '베개', quantity: 1, price: 0 },
    ])
    const set = { id: 1, name: '세트', categories: items }
    expect(setItemsOf(rowsOfSet(set), [])).toEqual(items)
    expect(setTotalOf(set)).toBe(1000)
    expect(rowsOfSet({ ...set, categories: [] }).every(isBlankRow)).toBe(true)
  })

  test.each([
    [
      { name0: 'Supplies', name1: '측정기', name3: '혈압계', price: 9 },
      { category: 3, category2: 5, productName: '혈압계', price: 9 },
    ],
    [
      { name0: '옛 분류', name1: '측정기', name: '체온계' },
      { category2: '옛 분류', productName: '체온계' },
    ],
  ])('adds %j as a line', (item, row) =>
    expect(rowOfItem({ num: 1, ...item }, tree)).toEqual({ ...blankRow(), ...row }),
  )
})

test.each([
  ['휴대용 산소발생기 배터리', ['휴대용 산소발생기 배터리', '휴대용 산소발생기', '휴대용']],
  ['산소발생기 휴대용 5L', ['산소발생기 휴대용 5L', '산소발생기']],
  ['캐뉼라 200', ['캐뉼라 200']],
  ['거즈·소독/멸균', ['거즈·소독/멸균', '거즈 소독', '거즈']],
  ['10 2.5cm 3EA ()', []],
  ['3(대형)', ['3(대형)']],
  ['  ', []],
])('"%s" suggests the queries %j', (name, queries) => expect(suggestedQueries(name)).toEqual(queries))

describe('a purchase', () => {
  const line = (more: object) => ({
    isCatalogItem: true,
    source: 'haimedi',
    name2: '매트',
    quantity: 1,
    source_url: 'https://shop.example/1',
    ...more,
  })

  test.each([
    [{ unitprice: '12,000원', quantity: 2 }, 24_000],
    [{ buyprice: 5000, price: 1 }, 5000],
    [{ unitprice: 0, buyprice: 5000 }, 0],
    [{ unitprice: '', buyprice: 5000 }, 0],
    [{ price: 'x', quantity: 'y' }, 0],
  ])('%j costs %i won', (more, amount) => expect(totalAmountOf([line(more)])).toBe(amount))

  test('is compared with the balance in shop prices, not customer prices', () => {
    const lines = [line({ unitprice: 27_000, shopPrice: 21_600, quantity: 50 }), line({ unitprice: 500 })]
    expect([totalAmountOf(lines), shopAmountOf(lines)]).toEqual([1_350_500, 1_080_500])
  })

  test('reads lines with missing fields', () => {
    expect(purchaseRowOf({ code: '', bcode: 'B1', num: 3 })).toMatchObject({
      code: 'B1',
      name: '품목명 없음',
      option: '-',
      quantity: 0,
    })
    expect([['', ' ', 'a', 'b '], 'c', undefined].map((notes) => noteOf({ notes }))).toEqual([
      'a, b',
      'c',
      '',
    ])
    expect(
      vendorsOf([
        line({ source: 'eroum' }),
        line({ source: 'kaha' }),
        line({ source: 'eroum' }),
        line({ source: 'x', company: '한빛' }),
        {},
      ]),
    ).toBe('이로움, 가하, 한빛')
  })

  test('sends all options of a product to one shop and lists skipped lines', () => {
    const lines = [
      line({ option: '블루' }),
      line({ option: '그레이', quantity: 2 }),
      line({ option: '블루', quantity: 3 }),
      line({ name2: '다른 쇼핑몰', source: 'kaha', source_url: 'https://other.example/1' }),
      line({ name2: '주소 없음', source_url: 'javascript:alert(1)' }),
      { name2: '내 창고' },
    ]
    expect(shopOrderOf(lines, ['문 앞', '', '벨', '', '', ''])).toEqual({
      shop: 'haimedi',
      items: [
        { url: 'https://shop.example/1', name: '매트', option: '블루', quantity: 4, memo: '문 앞, 벨' },
        { url: 'https://shop.example/1', name: '매트', option: '그레이', quantity: 2, memo: '' },
      ],
      skipped: ['다른 쇼핑몰', '주소 없음', '내 창고'],
    })
    expect(shopOrderOf([{ name2: '내 창고' }], [''])).toBeNull()
    expect(shopOrderOf([line({ source: 'x' })], [''])).toMatchObject({ shop: null, items: [{ quantity: 1 }] })
  })
})
