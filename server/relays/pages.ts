/*
 * Builds HTML pages that open in a browser window without a session. `pageUrl` signs the company,
 * the kind and the ids into a token and puts it into the address; `show` reads the token back,
 * loads the records of that company and chooses one of three bodies. The request itself names
 * neither company nor documents, so the token alone decides what is shown.
 */
import { refuse, Reply, type Call, type Route, type Row } from '../engine'

const titles: Record<string, string> = {
  taxinvoice: '전자세금계산서',
  cashbill: '현금영수증',
  statement: '전자명세서',
}

/**
 * Turns each of the five signs into a numeric entity, `<` into `&#60;` for example, so stored text
 * cannot become markup. Null and undefined give empty text, while 0 stays visible.
 */
const escapeHtml = (value: unknown) =>
  String(value ?? '').replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)

/**
 * Missing and empty values count as 0; 1234567 becomes `1,234,567`.
 */
const won = (value: unknown) => Number(value || 0).toLocaleString('ko-KR')

/**
 * The page break after each `article` puts every document on its own sheet when several are
 * printed together.
 */
const style = `
  body { font: 14px/1.6 Pretendard, 'Noto Sans KR', sans-serif; color: #1e293b; margin: 32px auto; max-width: 800px; }
  article { page-break-after: always; margin-bottom: 40px; }
  h1 { font-size: 22px; text-align: center; letter-spacing: 6px; margin: 0 0 16px; }
  table { border-collapse: collapse; width: 100%; margin-bottom: 12px; }
  th, td { border: 1px solid #94a3b8; padding: 6px 10px; text-align: left; }
  th { background: #f1f5f9; font-weight: 600; white-space: nowrap; }
  td.amount { text-align: right; font-variant-numeric: tabular-nums; }`

/**
 * The last four columns are amounts, so a line without a quantity shows 0 there. Without lines
 * only the heading row remains.
 */
function lineTable(details: Row[]): string {
  const rows = details.map(
    (line) =>
      `<tr><td>${escapeHtml(line.itemName)}</td><td>${escapeHtml(line.spec)}</td>` +
      [line.qty, line.unitCost, line.supplyCost, line.tax]
        .map((value) => `<td class="amount">${won(value)}</td>`)
        .join('') +
      '</tr>',
  )
  const head = ['품목', '규격', '수량', '단가', '공급가액', '세액'].map((name) => `<th>${name}</th>`).join('')
  return `<table><tr>${head}</tr>${rows.join('')}</table>`
}

/**
 * The kinds of documents name the same fact differently, so each row takes the first field that is
 * set. The supplier, for example, is read from `invoicerCorpName`, then `franchiseCorpName`, then
 * `senderCorpName`.
 */
function documentHtml({ kind, record }: Row): string {
  const facts: [string, unknown][] = [
    ['승인번호', record.ntsConfirmNum ?? record.confirmNum ?? record.documentNum],
    ['작성일자', record.writeDate ?? record.tradeDate],
    ['공급자', record.invoicerCorpName ?? record.franchiseCorpName ?? record.senderCorpName],
    ['공급받는 자', record.invoiceeCorpName ?? record.customerName ?? record.receiverCorpName],
    ['품목', record.itemName],
    ['합계금액', `${won(record.totalAmount)}원`],
  ]
  // Facts without a value get no row. The total always keeps its row, because a missing amount is
  // already the text `0원`.
  const rows = facts
    .filter(([, value]) => value)
    .map(([name, value]) => `<tr><th>${name}</th><td>${escapeHtml(value)}</td></tr>`)
  return `<article><h1>${titles[kind]}</h1><table>${rows.join('')}</table>${lineTable(record.detailList ?? [])}</article>`
}

function overview(documents: Row[]): string {
  const rows = documents.map(
    ({ kind, mgt_key, day, record }) =>
      `<tr><td>${titles[kind]}</td><td>${escapeHtml(mgt_key)}</td><td>${day}</td><td class="amount">${won(record.totalAmount)}</td></tr>`,
  )
  const head = ['종류', '문서번호', '발행일', '합계금액'].map((name) => `<th>${name}</th>`).join('')
  return `<h1>문서함</h1><table><tr>${head}</tr>${rows.join('')}</table>`
}

const kinds: Record<string, string> = { sms: '문자', mms: '사진 문자', notice: '알림톡', fax: '팩스' }

function messageList(messages: Row[]): string {
  const rows = messages.map(({ kind, created_at, sender, receiver, receiver_name, text }) => {
    // Name and number share a cell; `filter` drops an empty name, so no stray space is left before
    // the number.
    const cells = [kinds[kind], created_at, sender, [receiver_name, receiver].filter(Boolean).join(' '), text]
    return `<tr>${cells.map((value) => `<td>${escapeHtml(value)}</td>`).join('')}</tr>`
  })
  const head = ['종류', '접수 시각', '보낸 사람', '받는 사람', '내용']
    .map((name) => `<th>${name}</th>`)
    .join('')
  return `<h1>전송 내역</h1><table><tr>${head}</tr>${rows.join('')}</table>`
}

const page = (body: string) =>
  `<!doctype html><html lang="ko"><meta charset="utf-8"><title>전자문서</title><style>${style}</style><body>${body}</body></html>`

/** URL of a page that needs no session for ten minutes: the given documents, the document box, or sent messages. */
export function pageUrl(call: Call, kind: string, ids: number[] = []): string {
  // User 0 and the empty role stand for nobody: the token carries a company and a page, not a
  // person. It lasts 600 seconds.
  const proof = call.tokens.sign(
    { user_num: 0, role: '', companykey: call.company, page: { kind, ids } },
    600,
  )
  return `${call.origin}/api/documentPage?proof=${proof}`
}

function show(call: Call): Reply {
  const claims = call.tokens.read(String(call.sent.proof ?? ''))
  // A session token is refused here too, since its claims contain no `page`.
  if (!claims?.page) refuse(403, '주소가 만료되었습니다. 창을 닫고 다시 열어주세요.')
  const records = call.allRecords.of(claims.companykey)
  const { kind, ids } = claims.page
  // Applies to the two list views. Documents chosen by id are loaded without this limit.
  const latest = { sort: 'id desc', limit: 200 }
  // A kind other than `documents` is read as a list of message kinds, so `sms,mms` selects both.
  // For `documents`, ids select full documents, and an empty list shows the box with issued ones
  // only.
  const body =
    kind !== 'documents'
      ? messageList(records.list('journal', { kind: kind.split(',') }, latest))
      : ids.length
        ? records.list('e_documents', { id: ids }).map(documentHtml).join('')
        : overview(records.list('e_documents', { state: 'issued' }, latest))
  return new Reply(page(body), { type: 'text/html; charset=utf-8' })
}

export const pageRoutes: Route[] = [{ on: 'GET /documentPage', run: show, for: 'everybody' }]
