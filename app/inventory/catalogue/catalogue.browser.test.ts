import { beforeEach, expect, test } from 'vitest'
import { placeholderPicture } from '../../../server/sites/placeholder-picture'
import { startPage } from '@/testing/start-page'

const { page, server, origin, open, button, field, notice, scan } = await startPage()
const dialog = (title: string | RegExp) => page.getByRole('dialog', { name: title })
beforeEach(async () => {
  await page.goto(origin)
  await page.waitForURL('**/order')
})

const chosen = (name: RegExp) => page.getByLabel(name).locator('option:checked').innerText()

test('a new item in a new category keeps all input and is stored once', async () => {
  await open('product-form')
  await page.getByLabel(/^품목명/).fill('walker a-1')
  await button('품목 등록').click()
  await dialog('입력 오류').getByText('카테고리1을 선택해주세요.').waitFor()
  await page.keyboard.press('Enter')

  // Enter is pressed before the names have been checked.
  await button('카테고리 관리').first().click()
  await field('카테고리1 이름').fill('당뇨용품')
  await field('카테고리2 이름').fill(' 보행기 ')
  await page.keyboard.press('Enter')
  await dialog('성공').getByText('확인').click()
  await expect.poll(() => chosen(/^카테고리 2/)).toBe('보행기')
  expect(await chosen(/^카테고리 1/)).toBe('당뇨용품')

  await page.getByText('BOX (박스)').click()
  for (const [name, value] of [
    [/^박스 수량/, '3'],
    [/^박스당 개수/, '10'],
    [/^낱개 수량/, '4'],
  ] as const) {
    await page.getByLabel(name).fill(value)
  }
  // A scan fills in the barcode, wherever the cursor is.
  await page.getByLabel(/^낱개 수량/).focus()
  await scan('8809876543210')
  await button('세트만들기').click()
  await dialog('세트만들기').focus()
  await scan('8800000000002')
  await page.keyboard.press('Escape')
  await dialog('세트만들기').waitFor({ state: 'detached' })
  expect(await page.getByLabel(/^바코드/).inputValue()).toBe('8809876543210')
  expect(await page.getByLabel(/^합계 수량/).inputValue()).toBe('34')
  await page.getByText('대여', { exact: true }).click()
  await page.getByPlaceholder('#태그 입력 후 Enter').fill('#보행')
  await page.keyboard.press('Enter')
  const picture = { name: 'walker.png', mimeType: 'image/png', buffer: Buffer.from(placeholderPicture) }
  await page.locator('input[type=file]').setInputFiles(picture)
  await page.getByAltText('미리보기').waitFor()

  await page.keyboard.press('Escape')
  await dialog('품목 등록을 닫을까요?').getByText('계속 작성').click()
  await page.route('**/registerProducts', (route) => route.fulfill({ status: 500, json: {} }), { times: 1 })
  await button('품목 등록').click()
  await dialog('처리 결과를 확인해주세요').waitFor()
  await page.keyboard.press('Enter')
  await button('품목 등록').dblclick()
  await dialog('성공').getByText('확인').click()
  await page.getByText('대여가가 비어 있습니다').waitFor()
  await expect.poll(() => page.evaluate(() => (window as any).answer)).toBe(true)

  const { contentsList } = (await server.ask('POST /getProducts', { search: 'WALKER' }, 'admin')).body
  expect(contentsList).toMatchObject([
    {
      name0: '당뇨용품',
      name1: '보행기',
      name3: 'WALKER A-1',
      all_quantity: 34,
      target: '대여',
      hashtags: ['보행'],
      bcode: '8809876543210',
    },
  ])
  expect(contentsList[0].imageUrl).toBeTruthy()
})

test('a set is filled from the stock, and an edit keeps lines added by a colleague', async () => {
  await open('product-set')
  await field('세트명').fill('퇴원 세트')
  await button('세트 불러오기').click()
  const stock = dialog(/^재고에서 품목 선택/)
  await stock.getByRole('searchbox').fill('혈당측정검사지')
  await page.keyboard.press('Enter')
  const item = stock.getByRole('row').filter({ hasText: '혈당측정검사지' })
  await item.click()
  // Escape closes only the top dialog.
  await page.keyboard.press('Escape')
  await stock.waitFor({ state: 'detached' })
  await button('새 품목 추가').click()
  await field('품목명').last().fill('안내문')
  // The new line copies the last one; its subcategory is removed here.
  await field('카테고리2').last().click()
  await page.getByRole('listbox').getByText('카테고리2').click()
  await field('가격').last().fill('')
  await button('세트 생성하기').dblclick()
  await dialog('성공').getByText('확인').click()

  await page.locator('article', { hasText: '퇴원 세트' }).getByLabel('세트 수정').click()
  await field('품목명').last().fill('안내문 1부')
  const { id, categories } = server.as().records.first('product_sets', { name: '퇴원 세트' })!
  const gloves = { id: 3, name: '장갑', category: '', quantity: 1, price: 100 }
  server.as().records.change('product_sets', id, { name: '퇴원', categories: [...categories, gloves] })
  await field('세트명').fill('퇴원 세트 (대)')
  await button('세트 수정하기').click()
  await page.getByRole('row', { name: '세트명 퇴원 퇴원 세트 (대)' }).waitFor()
  await button('이 내용으로 저장').click()
  await dialog('성공').getByText('확인').click()
  const sets = (await server.ask('GET /getSets', {}, 'admin')).body.data
  expect(sets.filter((set: any) => set.name === '퇴원 세트 (대)')).toMatchObject([
    {
      categories: [
        { name: expect.stringContaining('혈당측정검사지'), price: 15_000 },
        { name: '안내문 1부', price: 0, category: '당뇨용품' },
        { name: '장갑', price: 100 },
      ],
    },
  ])
})

test('a category renamed by a colleague is only overwritten after confirmation', async () => {
  const { records } = server.as()
  const { num } = records.add('categories', { name: '침구', parent: null })
  await open('product-category')
  const line = page.locator('.CategoryRow', { hasText: '침구' })
  await line.getByTitle('이름 변경').click()
  await page.getByPlaceholder('카테고리 이름').fill('침구류')
  records.change('categories', num, { name: '침대' })
  await page.keyboard.press('Enter')
  await page.getByRole('row', { name: '카테고리 이름 침대 침구류' }).waitFor()
  await dialog(/먼저 수정된/)
    .getByRole('button', { name: '취소' })
    .click()
  expect(records.get('categories', num)!.name).toBe('침대')
  await page.getByTitle('저장').click()
  await button('이 내용으로 저장').click()
  await dialog('성공').getByText('확인').click()
  expect(records.get('categories', num)!.name).toBe('침구류')
})

test('a purchase sends two options of one product to the shop if the balance is sufficient', async () => {
  await open('catalog-account')
  await page.getByRole('button', { name: '하이메디 미등록' }).click()
  await field('아이디').fill(' firm ')
  await page.keyboard.press('Enter')
  await dialog('입력 오류').getByText('확인').click()
  await field('비밀번호').fill('secret')
  await page.keyboard.press('Enter')
  await notice('저장 완료').waitFor()
  await page.getByRole('button', { name: '하이메디 등록됨 firm' }).waitFor()
  await button('닫기').last().click()
  await page.evaluate(() => {
    const asked: unknown[][] = []
    const balances = ['73,499', '73,500']
    const apiRequest = async (
      method: string,
      url: string,
      data: unknown,
      headers: Record<string, string>,
    ) => {
      const reply = await fetch(url, { method, headers, body: data ? JSON.stringify(data) : undefined })
      return { success: reply.ok, status: reply.status, data: await reply.json() }
    }
    Object.assign(window, {
      asked,
      DesktopBridge: {
        apiRequest,
        checkCatalogDeposit: async (...all: unknown[]) => {
          asked.push(all)
          return { success: true, loggedIn: true, deposit: balances.shift() }
        },
        openCatalogUrl: async (...all: unknown[]) => {
          asked.push(all)
          return { success: true, warning: '그레이 옵션은 품절입니다.' }
        },
      },
    })
  })
  const line = (option: string, quantity: number) => ({
    isCatalogItem: true,
    source: 'haimedi',
    name2: '매트리스',
    unitprice: 30_000,
    shopPrice: 24_500,
    notes: [''],
    source_url: 'https://shop.example/1',
    option,
    quantity,
  })
  const orderInfo = { customerName: '김하늘', phone: '010-1234-5678', deliveryRequest: '2025-03-05 오전' }
  await open('purchase-order', { products: [line('블루', 2), line('그레이', 1)], orderInfo })

  await page.getByText('73,499').waitFor()
  await button('발주').click()
  await dialog('예치금 부족').getByText('확인').click()
  await button('예치금 확인').click()
  await page.getByText('73,500').waitFor()
  await page.getByLabel('매트리스 요청사항').last().fill('빠른 배송')
  await button('발주').click()
  await dialog('발주 확인 필요').getByText('그레이 옵션은 품절입니다.').waitFor()

  const login = { site_id: 'haimedi', login_id: 'firm', login_pw: 'secret' }
  const asked = await page.evaluate(() => (window as any).asked)
  expect(asked.slice(0, 2)).toEqual([
    [login, 'haimedi'],
    [login, 'haimedi'],
  ])
  const item = { url: 'https://shop.example/1', name: '매트리스' }
  expect(asked.slice(2)).toEqual([
    [
      [
        { ...item, option: '블루', quantity: 2, memo: '' },
        { ...item, option: '그레이', quantity: 1, memo: '빠른 배송' },
      ],
      login,
      '2025-03-05 오전',
      { name: '김하늘', phone: '010-1234-5678', email: '', zip: '', addr1: '', addr2: '' },
    ],
  ])
})
