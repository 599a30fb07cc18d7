/*
 * Serves a mock of a public site whose product lists are computed for each request instead of
 * stored. The path picks an entry of `lists`, whose `rows` turns the selected options into all
 * matching rows; `listPage` then cuts out one page of them and `pager` adds the links. No search
 * is remembered between requests: the form posts the options together with the page number, and
 * the page links submit that same form. Changes to `brokenPages` and `lostRows` on the returned
 * object take effect with the next request.
 */
import { escapeHtml, startSite, type Site, type Visit } from '../site'

/**
 * The order matters: the position decides which consumables a maker gets, and how many assisting
 * devices.
 */
const MAKERS = ['(주)아이소텍', '동아메디칼', '한국애보트(유)']

/** One searchable list of the site. */
interface List {
  title: string
  /**
   * Name of the function that the page defines. The search button calls it with 1, a page link
   * with its number.
   */
  searchFn: string
  button: string
  /**
   * Option values by the name of the select box. The page puts a blank option, 전체, before them.
   */
  selects: Record<string, string[]>
  /** The list shows its rows without a search. */
  open?: boolean
  /** Results for the options selected in the form. */
  rows(chosen: (name: string) => string): Record<string, string>[]
}

/**
 * Numbers rows from 1. A count of zero or less gives an empty list.
 */
const numbered = (count: number, row: (number: number) => Record<string, string>) =>
  Array.from({ length: count }, (_, index) => row(index + 1))

/** Number of products by kind: enough for several groups of pages, for one page, and none. */
const CONSUMABLES: Record<string, number> = { S01: 226, S02: 7, S03: 12, S04: 35, S05: 3, S06: 4, S07: 0 }
/**
 * The codes are whole numbers, so `Object.keys` gives them in ascending order, whatever the order
 * here.
 */
const DEVICES: Record<string, string> = {
  1704: '전동휠체어(가군)',
  1705: '의료용 스쿠터',
  1710: '이동식전동리프트',
  1711: '전동휠체어(나군)',
  1712: '전동휠체어(다군)',
  1713: '몸통지지보행차',
  1810: '자세보조용구(앉기형)',
  1811: '자세보조용구(서기형)',
  1820: '욕창예방방석',
  1821: '욕창예방매트리스',
  1822: '수동휠체어(일반형)',
  1826: '수동휠체어(유모차형)',
  3101: '보청기',
}

/**
 * The keys become the headings in the page. Number 7 of 1704 is 1704-007 at 70,000; every fifth
 * one has a blank price.
 */
const device = (code: string, number: number) => ({
  보조기기품목명: DEVICES[code],
  품목관리번호: `${code}-${String(number).padStart(3, '0')}`,
  '모델명(규격)': `CM-${code}-${number}`,
  고시가격: number % 5 ? `${(number * 10_000).toLocaleString('ko-KR')}` : '',
})

const lists: Record<string, List> = {
  'retrieveDiabmlPatCsmpMtatxRegPrdct.do': {
    title: '당뇨병 소모성 재료 등록제품',
    searchFn: 'fn_searchRegBzofc',
    button: 'btn navy md',
    selects: { p_prdctCd: Object.keys(CONSUMABLES), p_makingNm: MAKERS },
    // The maker filter runs after numbering, so numbers keep their gaps: S02 with the second maker
    // leaves 1, 4 and 7. No kind selected gives no rows.
    rows: (chosen) =>
      numbered(CONSUMABLES[chosen('p_prdctCd')] ?? 0, (number) => ({
        소모품제품: `소모품 ${number}`,
        제품관리번호: `${chosen('p_prdctCd')}${String(number).padStart(5, '0')}`,
        '모델명(규격)': `GL-${number}`,
        업소명: MAKERS[number % MAKERS.length],
      })).filter(({ 업소명 }) => !chosen('p_makingNm') || 업소명 === chosen('p_makingNm')),
  },
  'retrieveModelList.do': {
    title: '보조기기 모델 목록',
    searchFn: 'fn_retrieveJeonDongProductList',
    button: 'btn lg navy',
    selects: { pumMokCd: Object.keys(DEVICES) },
    // Fourteen rows for a selected code, so the second page holds four.
    rows: (chosen) => numbered(14, (number) => device(chosen('pumMokCd'), number)),
  },
  'retrieveAssistingDevicesProductList.do': {
    title: '보조기기 품목별 제품목록',
    searchFn: 'fn_retrieveAssistingDevicesProductList',
    button: 'btn navy lg',
    selects: { jeJoSa: MAKERS },
    // The makers give 0, 8 and 16 rows in their order. With none selected the count is -8, which
    // also gives no rows.
    rows: (chosen) =>
      numbered(MAKERS.indexOf(chosen('jeJoSa')) * 8, (number) => ({
        ...device('1704', number),
        제조국가: '대한민국',
      })),
  },
  'retrieveJeonDongProductList.do': {
    title: '전동보조기기 고시금액',
    searchFn: 'fn_retrieveJeonDongProductList',
    button: 'btn navy lg',
    selects: {},
    open: true,
    // Most of them are in the product list, too.
    rows: () => numbered(25, (number) => device('1704', number)),
  },
}

const PER_PAGE = 10
const PER_GROUP = 10

/**
 * Shows the group of pages around the current one. With 23 pages, page 13 gives links for 11 to 20
 * and a next link to 21; page 21 gives 21 to 23 and no next link. The current page is plain text,
 * not a link.
 */
function pager(current: number, pages: number, searchFn: string) {
  const first = current - ((current - 1) % PER_GROUP)
  const numbers = Array.from({ length: Math.min(PER_GROUP, pages - first + 1) }, (_, index) => first + index)
  const link = (number: number, text: string, className = '') =>
    `<a href="#" class="${className}" onclick="${searchFn}(${number}); return false">${text}</a>`
  const shown = numbers.map((number) =>
    number === current ? `<strong>${number}</strong>` : link(number, String(number)),
  )
  const next = first + PER_GROUP <= pages ? link(first + PER_GROUP, '다음', 'next') : ''
  return `<div class="b-paging01 type01"><span class="page">${shown.join(' ')}</span> <span class="in">${next}</span></div>`
}

const style = `
  body { max-width: 1100px; margin: 40px auto; font: 15px/1.6 Pretendard, 'Noto Sans KR', sans-serif; color: #222 }
  h1 { color: #00508f } select, .btn { font: inherit; padding: 7px 14px } .navy { border: 0; color: #fff; background: #00508f }
  table { width: 100%; border-collapse: collapse } th, td { padding: 8px; border-bottom: 1px solid #ddd; text-align: left }
  th { color: #666; font-weight: 400 } .b-paging01 { margin: 20px; text-align: center } .bold { font-weight: 700 }
`

function listPage(list: List, { method, form }: Visit, lost: number) {
  const { title, searchFn, button, selects, open } = list
  const chosen = (name: string) => form.get(name) ?? ''
  // A first visit by GET shows just the form, unless the list is open.
  const searched = open || method === 'POST'
  const all = searched ? list.rows(chosen) : []
  const page = Number(form.get('page') ?? 1)
  // Lost rows raise the total and the page count but never appear: 7 rows and 5 lost give a total
  // of 12 and an empty second page. No rows still make one page.
  const pages = Math.max(1, Math.ceil((all.length + lost) / PER_PAGE))
  const rows = all.slice((page - 1) * PER_PAGE, page * PER_PAGE).map((row) => {
    const cells = Object.entries(row).map(
      ([label, value]) => `<th>${label}</th><td> ${escapeHtml(value)} </td>`,
    )
    return `<tr>${cells.join('')}</tr>`
  })
  const fields = Object.entries(selects).map(([name, values]) => {
    // The posted option stays selected, so a page link repeats the same search.
    const options = values.map(
      (value) => `<option value="${value}" ${value === chosen(name) ? 'selected' : ''}>${value}</option>`,
    )
    return `<select id="${name}" name="${name}"><option value="">전체</option>${options.join('')}</select>`
  })
  const result = `<div class="section"><p class="font title lg bold">총 <em>${(all.length + lost).toLocaleString('ko-KR')}</em>건
      (<span>${page}</span>/${pages}페이지)</p></div>
    <table class="board-table"><tbody>${rows.join('')}</tbody></table>${pager(page, pages, searchFn)}`
  return `<!doctype html><html lang="ko"><head><meta charset="utf-8"><title>${title}</title><style>${style}</style></head><body>
    <h1>${title}</h1><form method="post">${fields.join(' ')} <input type="hidden" name="page">
    <button type="button" class="${button}" onclick="${searchFn}(1)">검색</button></form>
    ${searched ? result : ''}
    <script>function ${searchFn}(page) { const form = document.forms[0]; form.page.value = page; form.submit() }</script></body></html>`
}

export interface PublicSite extends Site {
  address: string
  /** Numbers of result pages that fail with a server error. */
  brokenPages: number[]
  /** Number of rows that the total includes but no page shows. */
  lostRows: number
}

/** Mock of the insurer's public site with its four lists. */
export async function startPublicSite(port = 0): Promise<PublicSite> {
  const site = await startSite((visit) => {
    // Any other path returns nothing, which leaves the reply to `startSite`.
    const list = lists[visit.path.replace('/nhis/policy/', '')]
    if (!list) return
    // A first visit sends no page number, so 1 in `brokenPages` breaks the search but not the
    // opening of the form.
    if (publicSite.brokenPages.includes(Number(visit.form.get('page'))))
      return { status: 500, body: '일시적인 오류입니다.' }
    return listPage(list, visit, publicSite.lostRows)
  }, port)
  // Built only now because the address needs the port. The handler above reads it when a request
  // comes in.
  const publicSite: PublicSite = Object.assign(site, {
    address: `http://127.0.0.1:${site.port}`,
    brokenPages: [],
    lostRows: 0,
  })
  return publicSite
}
