// Client page with 20,000 clients, and the grid for editing 3,000 of them: time until the first rows are painted, and to
// type a letter.
import { load } from '../load.mjs'
import { baselineTime, median, signInAgain, startProgram, timeOfRows } from './program.mjs'

const ROUNDS = 15
const GRIDS = 7
const WITHIN_BENEFIT = 17_000
const IN_GRID = 3000
const FIRST_PAGE = '/getClients/43?page=1&limit=10&search=&type=&target=&sort='

async function addClients(program) {
  const { writeWorkbook } = await load('server/engine/workbook.ts')
  const headers = ['고객명', '인정번호(주민번호)', '연락처1', '주소1', '담당자', '카테고리', '자격유형']
  const rows = Array.from({ length: WITHIN_BENEFIT + IN_GRID }, (_, index) => {
    const serial = String(index).padStart(7, '0')
    const address = `서울특별시 중구 보기로 ${index % 300}`
    return index < WITHIN_BENEFIT
      ? [`손님 ${index}`, `L001${serial}`, `0100${serial}`, address, '', '', '일반']
      : [`손님 ${index}`, `500101${serial}`, `0100${serial}`, address, '김담당', '산소', '기초']
  })
  const form = new FormData()
  form.append('recipients', new Blob([writeWorkbook({ name: '고객', headers, rows })]), '고객.xlsx')
  await program.ask('POST /uploadRecipientsExcel', form)
}

/** Runs in the page. Milliseconds from the grid's data to its painted rows, and to type a letter. */
async function timeOfGrid() {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  const buttons = [...document.querySelectorAll('.PageActions button')]
  const parse = JSON.parse
  let arrived
  // The grid's response is the largest.
  JSON.parse = (text, ...more) => {
    if (text?.length > 500_000) arrived = performance.now()
    return parse(text, ...more)
  }
  buttons.find((button) => button.textContent.includes('고객 일괄수정')).click()
  while (!document.querySelector('.ClientGrid tr[data-row]')) await painted()
  const open = performance.now() - arrived
  JSON.parse = parse
  const letters = []
  for (const field of [...document.querySelectorAll('.ClientGrid [data-typed=remark] input')].slice(0, 11)) {
    field.focus()
    await painted()
    const start = performance.now()
    field.value += '가'
    field.dispatchEvent(new Event('input', { bubbles: true }))
    await new Promise((done) => queueMicrotask(() => queueMicrotask(done)))
    void document.body.offsetHeight
    letters.push(performance.now() - start)
    await painted()
  }
  return { open, letter: letters.toSorted((one, other) => one - other)[5] }
}

export async function benchClients() {
  const program = await startProgram({ records: 'few' })
  try {
    const { page } = program
    await addClients(program)
    const times = { first: [], baseline: [], open: [], letter: [] }
    for (let round = 0; round < ROUNDS; round++) {
      await signInAgain(program)
      times.first.push(
        await page.evaluate(timeOfRows, { to: '/manage/client', rows: '.ClientTable tr[data-row]' }),
      )
      // The same pause as before the first rows, because an idle server responds more slowly.
      await page.waitForTimeout(2500)
      times.baseline.push(await page.evaluate(baselineTime, { asked: [['get', FIRST_PAGE]] }))
    }
    // A separate loop: garbage collection of the grid's rows would slow down the measurements above.
    for (let round = 0; round < GRIDS; round++) {
      const { open, letter } = await page.evaluate(timeOfGrid)
      times.open.push(open)
      times.letter.push(letter)
      await page.keyboard.press('Escape')
      await page.getByRole('button', { name: '닫기', exact: true }).last().click()
      await page.waitForTimeout(300)
    }
    const baseline = median(times.baseline)
    return [
      {
        name: `고객 20,000명: 첫 화면, 서버 응답과 HTML만 ${Math.round(baseline)}ms`,
        took: median(times.first),
        limit: 1.5 * baseline,
      },
      { name: '고객 일괄수정 3,000명: 자료를 받은 뒤 첫 화면', took: median(times.open), limit: 300 },
      { name: '그 표에서 한 글자', took: median(times.letter), limit: 16 },
    ]
  } finally {
    await program.close()
  }
}
