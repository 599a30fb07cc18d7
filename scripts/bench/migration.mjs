// Import of clients and orders, 10,000 rows each: time to read, check and show them, and the longest pause of the page.
import { write, utils } from '@e965/xlsx'
import { median, startProgram } from './program.mjs'

const ROUNDS = 5
const ROWS = 10_000

const two = (number) => String(number).padStart(2, '0')
/**
 * The number differs for each row and has 13 digits: client 42 gets 5, 00042, 1, 000042. The phone
 * number keeps its 11 digits only while the index has at most four, so up to 10,000 rows.
 */
const client = (at) => ({
  고객명: `고객${at}`,
  '인정번호(주민번호)': `5${String(at).padStart(5, '0')}1${String(at).padStart(6, '0')}`,
  주소1: `서울특별시 중구 보기로 ${at}`,
  상세주소1: `${at % 900}호`,
  보호자명: '홍보호',
  연락처1: `0100000${String(at).padStart(4, '0')}`,
  카테고리: '산소',
  자격유형: '일반',
  비고: '',
})
/**
 * Days stop at 28, so each date exists in any month. Order 42 falls in month 07 on day 15, and
 * because 42 divides by 3 it is a rental.
 */
const order = (at) => ({
  주문일자: `2026-${two(1 + (at % 12))}-${two(1 + (at % 28))}`,
  고객명: `고객${at}`,
  인정번호: `L${String(at).padStart(10, '0')}`,
  주소: `서울특별시 중구 보기로 ${at}`,
  연락처1: `0100000${String(at).padStart(4, '0')}`,
  배송방법: '택배',
  배송상태: '배송완료',
  구분: at % 3 ? '구입' : '대여',
  제품명: '혈당측정검사지',
  바코드: String(8_800_000_000_000 + at),
  수량: 1 + (at % 5),
})

/**
 * Returns the file in memory, in the form that setInputFiles takes, so nothing is written to disk.
 */
function workbook(name, rowOf) {
  const book = utils.book_new()
  const rows = Array.from({ length: ROWS }, (_, at) => rowOf(at))
  utils.book_append_sheet(book, utils.json_to_sheet(rows), name)
  const buffer = write(book, { type: 'buffer', bookType: 'xlsx', bookSST: true, compression: true })
  return { name: `${name}.xlsx`, buffer, mimeType: 'application/octet-stream' }
}

/** Runs in the page. Milliseconds until the preview is painted, and the longest pause. */
async function timeOfPreview(label) {
  const card = document.querySelector(`[aria-label="${label}"]`)
  const start = performance.now()
  // Each turn of the loop yields through setTimeout, so the gap between two turns shows how long
  // the page was busy. The clock starts before the click, so work done directly in the click
  // handler counts as well.
  let silence = 0
  let last = start
  card.querySelector('.run').click()
  while (!document.querySelector('.RowPreview tbody tr td')) {
    if (performance.now() - start > 60_000) throw new Error('The preview does not appear')
    await new Promise((done) => setTimeout(done))
    silence = Math.max(silence, performance.now() - last)
    last = performance.now()
  }
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  // Also counts the stretch from the last turn to the paint, where drawing the rows may hold the
  // page.
  return { took: performance.now() - start, silence: Math.max(silence, performance.now() - last) }
}

export async function benchPreviews() {
  const program = await startProgram({ records: 'year' })
  try {
    const { page } = program
    await program.signIn()
    await program.open('/manage/migration')
    const rows = []
    for (const [name, rowOf] of [
      ['고객', client],
      ['주문서', order],
    ]) {
      const label = `${name} 이관`
      // The file is built and chosen once, outside the rounds, so making the workbook is not
      // measured.
      await page.locator(`[aria-label="${label}"] input[type=file]`).setInputFiles(workbook(name, rowOf))
      const rounds = []
      for (let round = 0; round < ROUNDS; round++) {
        rounds.push(await page.evaluate(timeOfPreview, label))
        // The preview must be gone before the next round; otherwise timeOfPreview would find the
        // old rows and stop at once.
        await page.getByRole('button', { name: '취소', exact: true }).click()
        await page.waitForTimeout(300)
      }
      const what = `${name} ${ROWS.toLocaleString()}행`
      rows.push(
        { name: `${what}: 읽고 확인하여 표시`, took: median(rounds.map(({ took }) => took)), limit: 2000 },
        {
          name: `${what}: 화면이 멈춘 최장 시간`,
          took: median(rounds.map(({ silence }) => silence)),
          limit: 100,
        },
      )
    }
    return rows
  } finally {
    await program.close()
  }
}
