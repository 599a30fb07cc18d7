/*
 * Works out what is missing before a text message or fax can be sent, and builds the HTML of the
 * dialogs about sending. `missingFor` returns the gaps as data, each with the place where it can
 * be filled, and `missingHtml` groups them by that place. `confirmationHtml` shows the message
 * itself for approval. The functions keep no state and depend only on their arguments.
 */
import { dialogInfoBox, dialogParagraph, dialogSmallNote, escapeHtml } from '@/core'

export type SendMethod = 'sms' | 'kakao' | 'fax'

export const MESSAGE_MAX = 2000
export const MESSAGE_TEMPLATES = [
  {
    name: '기본 인사',
    content: '안녕하세요 {name}님 {company}입니다.\n보낼 문자를 자유롭게 입력해주세요.\n감사합니다.',
  },
  {
    name: '산소 서류준비',
    content: '아래 서류를 준비하여 {company}에 전달해주세요. \n- 처방전\n- 신분증',
  },
  {
    name: '처방전 만료',
    content: '곧 처방전 사용기간이 만료됩니다. \n처방전 재발급 후 {company}에 전달 부탁드립니다.',
  },
]
/**
 * The values are passed as functions because `replace` interprets patterns such as "$&" in a
 * string: a company of that name would put "{company}" back. Only the first occurrence of each
 * placeholder is filled.
 */
export const fillTemplate = (content: string, name: string, company: string): string =>
  content.replace('{name}', () => name).replace('{company}', () => company)

/**
 * Judges by the extension alone, in either case: "a.JPG" is a picture, "a.pdf" isn't.
 */
export const isPictureName = (fileName: string): boolean => /\.(jpe?g|png|gif|bmp|webp)$/i.test(fileName)

interface Missing {
  label: string
  text: string
  /** Where it is entered: in this dialog, in the company's record, or by the operator. */
  where: 'here' | 'company' | 'operator'
}

/** Data that is missing for sending a message. */
export function missingFor(
  method: SendMethod,
  company: Record<
    'company_bnum' | 'popbill_id' | 'company_fax' | 'company_ceo_name' | 'company_phone',
    string
  >,
  { number, files }: { number: string; files: number },
): Missing[] {
  // Returns a list of no or one entry, so that the callers can spread it. An empty string and a
  // count of 0 both are missing; the form of a value isn't checked.
  const entry = (value: unknown, where: Missing['where'], label: string, text: string) =>
    value ? [] : [{ where, label, text }]
  // Needed for every method, so these gaps come first.
  const account = [
    ...entry(
      company.company_bnum,
      'company',
      '회사 사업자등록번호',
      '발송 서비스에 우리 회사를 확인시켜 주는 번호입니다.',
    ),
    ...entry(
      company.popbill_id,
      'operator',
      '팝빌 아이디',
      '문자·팩스를 실제로 보내주는 발송 서비스(팝빌)의 계정입니다.',
    ),
  ]
  if (method === 'fax') {
    // Only a fax requires a file.
    return [
      ...account,
      ...entry(
        company.company_fax,
        'company',
        '보내는 팩스번호 (우리 회사 팩스번호)',
        '팩스를 보낼 때 발신자로 표시되는 우리 회사 팩스번호입니다.',
      ),
      ...entry(
        number,
        'here',
        '받는 팩스번호',
        "위쪽 '팩스번호' 칸에 입력하거나 '주소록'에서 선택해 주세요.",
      ),
      ...entry(files, 'here', '보낼 파일', "'파일 첨부'에서 팩스로 보낼 파일을 1개 이상 선택해 주세요."),
    ]
  }
  // Texts and Kakao messages share these requirements; `files` is not looked at, since attachments
  // are optional for them.
  return [
    ...account,
    ...entry(
      company.company_ceo_name,
      'company',
      '보내는 사람 이름',
      '받는 분에게 표시되는 이름으로, 회사 대표자명을 사용합니다.',
    ),
    ...entry(
      company.company_phone,
      'company',
      '보내는 전화번호 (우리 회사 번호)',
      '문자를 보낼 때 발신번호로 표시되는 우리 회사 전화번호입니다.',
    ),
    ...entry(
      number,
      'here',
      '받는 분 휴대폰 번호',
      '수신자에게 등록된 연락처가 없습니다. 주문서나 고객 정보에서 연락처를 먼저 등록해 주세요.',
    ),
  ]
}

/**
 * `label` and `text` are inserted as markup without escaping, so they must stay fixed texts as in
 * `missingFor`. An empty list would still yield the opening paragraph.
 */
export function missingHtml(missing: readonly Missing[]): string {
  const box = (entries: readonly Missing[]) =>
    dialogInfoBox(entries.map(({ label, text }) => `• <b>${label}</b><br>${text}`))
  const here = missing.filter(({ where }) => where === 'here')
  // Includes the operator's entries, which get an additional note at the end.
  const elsewhere = missing.filter(({ where }) => where !== 'here')
  // `+` binds tighter than `&&`, so an empty group gives 0 instead of its heading and box, and the
  // filter drops it.
  return [
    dialogParagraph('아래 정보가 없어서 발송할 수 없습니다.'),
    here.length && dialogSmallNote('이 화면에서 직접 입력해 주세요') + box(here),
    elsewhere.length &&
      dialogSmallNote('회사 정보에 등록이 필요합니다') +
        box(elsewhere) +
        dialogSmallNote('[관리 &gt; 시스템 관리 &gt; 회사 정보]에서 등록할 수 있습니다.'),
    missing.some(({ where }) => where === 'operator') &&
      dialogSmallNote('팝빌 아이디는 관리자에게 문의해 주세요.'),
  ]
    .filter(Boolean)
    .join('')
}

/** Text of the confirmation dialog: receiver, message and attachments. */
export function confirmationHtml(message: {
  receiver: string
  /**
   * Its presence makes the message a fax, even if it is an empty string; `text` is then shown as
   * the title.
   */
  fax?: string
  text: string
  files: readonly string[]
  note?: string
}): string {
  const { receiver, fax, text, files, note } = message
  const isFax = fax !== undefined
  // The lines are HTML, so each value passed in is escaped on its own. `pre-wrap` keeps the line
  // breaks of the message.
  const lines = [
    `수신자: <b>${escapeHtml(receiver)}</b>`,
    ...(isFax ? [`팩스번호: <b>${escapeHtml(fax)}</b>`] : []),
    `${isFax ? '팩스 제목' : '메시지 내용'}:`,
    `<div style="max-height:200px;margin:var(--space-sm) 0 var(--space-md);padding:var(--space-md) var(--space-lg);border-radius:var(--radius-md);background:var(--white);overflow:auto;white-space:pre-wrap;overflow-wrap:anywhere">${escapeHtml(text)}</div>`,
    `첨부파일: ${files.length ? '' : '없음'}`,
    ...files.map((file) => `- ${escapeHtml(file)}`),
  ]
  return dialogInfoBox(lines) + (note ? dialogSmallNote(escapeHtml(note)) : '')
}
