// Time for a PDF with claim form and contract of 50 recipients, compared with the browser's own printing.
import { load } from '../load.mjs'
import { median, signInAgain, startProgram } from './program.mjs'

/**
 * Has to be a multiple of ten, because the selection below goes page by page.
 */
const RECIPIENTS = 50
/**
 * Also the number of times the browser's own printing is measured.
 */
const ROUNDS = 3

/** Runs in the page with a recipient's documents open. HTML of both documents, repeated, with all styles of the page. */
function plainSheets(times) {
  const rules = [...document.styleSheets].flatMap(({ cssRules }) => [...cssRules])
  const styles = rules.filter((rule) => rule instanceof CSSStyleRule).map(({ cssText }) => cssText)
  // Shadows are not printed, and are slow to render.
  styles.push('* { box-shadow: none !important }')
  const [claim, contract] = document.querySelectorAll('.desk > *')
  // Keeps the first sheet of the claim form, whose index 0 counts as false. This removes the
  // others from the open page itself, so it runs after all measurements of the program.
  claim.querySelectorAll('.Sheet').forEach((sheet, at) => at && sheet.remove())
  return `<!doctype html><style>${styles.join('\n')}</style>${(claim.outerHTML + contract.outerHTML).repeat(times)}`
}

export async function benchRecipientPapers() {
  const program = await startProgram({ records: 'large' })
  try {
    await signInAgain(program)
    const { page } = program
    // Making the documents for all recipients in one step can take longer than Playwright's usual
    // 30 seconds.
    page.setDefaultTimeout(120_000)
    const dialog = (name) => page.getByRole('dialog', { name })
    const press = (name) => page.getByRole('button', { name, exact: true }).click()
    await program.open('/claim/dashboard')
    const made = []
    for (let round = 0; round < ROUNDS; round++) {
      await press('문서 출력')
      await dialog('문서 출력').getByText('기초수급자 문서').click()
      await press('다음')
      const choice = dialog('대상자 선택')
      // Ticks ten boxes on each page, so 50 recipients take five pages. The boxes are clicked
      // inside the page, which saves a round trip for each.
      for (let chosen = 0; chosen < RECIPIENTS; chosen += 10) {
        await choice
          .locator('tbody')
          .evaluate((rows) => rows.querySelectorAll('input').forEach((box) => box.click()))
        await choice.getByRole('button', { name: '다음 페이지' }).click()
      }
      await press('출력')
      for (const name of ['처방전', '세금계산서']) await dialog('출력할 서류 선택').getByText(name).click()
      // Choosing recipients and papers is not timed, only the way from the button to the preview.
      const start = performance.now()
      await press('미리보기')
      // The title contains the number of recipients, so the wait also fails if fewer than 50 were
      // selected.
      await dialog(`기초수급자 문서 미리보기 · ${RECIPIENTS}명`).waitFor()
      made.push(performance.now() - start)
      await dialog(/^기초수급자 문서/)
        .getByTitle('닫기')
        .click()
    }

    // Opens the documents of one recipient, which `plainSheets` needs on the page and repeats 50
    // times.
    await page.locator('.CareCard', { hasText: '등록/전환' }).locator('tbody tr').first().click()
    await page.locator('.desk .Sheet').first().waitFor()
    const { measureOwn } = await load('main/documents/testing/measure-pdf.ts')
    const own = await measureOwn(await page.evaluate(plainSheets, RECIPIENTS), ROUNDS)
    const name = `기초수급자 ${RECIPIENTS}명의 서류를 PDF 하나로 (브라우저만 ${Math.round(own)}ms)`
    return [{ name, took: median(made), limit: 1.5 * own }]
  } finally {
    await program.close()
  }
}
