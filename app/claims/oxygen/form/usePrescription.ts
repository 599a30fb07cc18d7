/*
 * Turns an uploaded prescription into values of the oxygen claim being edited. A file is converted
 * to an image and sent to text recognition, and `read` hands back a function that shows the
 * outcome or fills in the claim. Filling depends on the rest of the history: the claim either
 * begins a series, renews the prescription within one, or takes just the recognised fields.
 * Touched fields are marked in the shared form state so that the user can check them.
 */
import { $dialog, ask, escapeHtml } from '@/core'
import { periodEnd } from '@/core/text/days'
import { compressForOcr } from '@/core/http/form-data'
import { loadPdfRenderer, openPdfDocument, renderPdfPageToPng } from '@/core/files/pdf'
import {
  clearOldSpecialist,
  confirmPatient,
  isPdf,
  showOcrResult,
  SPECIALIST_CLEARED,
  usePrescriptions,
} from '../../form/usePrescriptions'
import { readPrescription } from '../prescription'
import { GAS_RESULTS, SATURATION_RESULTS, type OxygenClaimForm } from '../record'
import { clearSide, SIDES, usageEnd } from '../sides'
import type { ClaimFormState } from './oxygen-form'

/** Longer side of a rendered page in pixels. */
const PAGE_EDGE = 3000

/** Converts the first page of a PDF. */
async function toImage(file: File, url: string): Promise<File> {
  // Files that are no PDF are compressed and skip rendering. A rendered page keeps the file's name
  // with a new ending: "a.pdf" becomes "a.png".
  if (!isPdf(file)) return compressForOcr(file)
  await loadPdfRenderer()
  const png = await renderPdfPageToPng(await openPdfDocument(url), PAGE_EDGE)
  return new File([png], file.name.replace(/\.pdf$/i, '.png'), { type: 'image/png' })
}

/** The prescriptions of the order, with text recognition that fills in the claim. */
export function usePrescription(form: ClaimFormState) {
  async function read(original: File, url: string) {
    // A failed conversion becomes null and then a message, while an error of the request below
    // goes on to the caller.
    const file = await toImage(original, url).catch(() => null)
    if (!file) {
      const text = 'PDF 파일의 이미지 크기가 너무 큽니다. 이미지 파일(JPG/PNG)로 변환 후 업로드해주세요.'
      return () => showOcrResult('error', '분석 실패', text)
    }
    const asked = { file, claimType: 'oxygen' }
    const { data, testResultReview } = await ask('POST /processOcr', asked, { silent: true })
    if (!data?.length)
      return () => showOcrResult('warning', '분석 결과 없음', '처방전에서 정보를 추출할 수 없습니다.')
    const found = readPrescription(data)
    if (!found) return () => showOcrResult('info', '수동 입력 필요', '일부 정보를 수동으로 입력해주세요.')
    return async () => {
      const { claim } = form
      // The confirmation waits for the user. If another claim is in the form by then, the result
      // must not be written, hence the comparison of the two objects.
      if (!(await confirmPatient(claim.residentNumber, found.residentNumber)) || claim !== form.claim) return
      // Runs before `fill`, while the claim still holds its old values.
      const isCleared = clearOldSpecialist(claim, found)
      fill(found)
      await reportReview(testResultReview)
      if (isCleared) await showOcrResult('warning', '전문의 자격번호 확인 필요', SPECIALIST_CLEARED)
    }
  }

  /** In the middle of a series, a prescription doesn't change period, count and device: some days would be claimed twice. */
  function fill(found: Partial<OxygenClaimForm>) {
    const { claim, history, selectedId, sides } = form
    // Needed below to find fields that changed without being recognised themselves.
    const before = { ...claim }
    const start = found.startDate
    const others = history.filter(({ id }) => id !== selectedId)
    Object.assign(claim, found)
    if (start && !found.endDate) claim.endDate = periodEnd(start, 12)
    // A claim without others beside it, or without any usage start, begins a cycle. Otherwise a
    // recognised start of "2025-01-10" renews, unless another claim already has that start; then
    // the prescription was used before and nothing more is changed.
    if (!others.length || !sides.some((side) => claim[`${side}StartDate`])) beginCycle(start)
    else if (start && !others.some((other) => other.claim.startDate === start)) renew()
    // Values computed from recognised dates are marked too.
    const names = (Object.keys(claim) as (keyof OxygenClaimForm)[]).filter(
      (name) => claim[name] && (found[name] || claim[name] !== before[name]),
    )
    form.marks = Object.fromEntries(names.map((name) => [name, 'ai']))
    if (names.some((name) => name in GAS_RESULTS || name in SATURATION_RESULTS)) form.sections.tests = true
  }

  /** The insurer gets a new prescription and contract with the first claim that has them. */
  function renew() {
    const { claim, sides } = form
    // Both flags are assigned, so a device outside the current type loses a renewal set earlier.
    claim.renewalHome = sides.includes('home')
    claim.renewalMobile = sides.includes('mobile')
    for (const side of sides)
      Object.assign(claim, {
        [`${side}ContractStartDate`]: claim.startDate,
        [`${side}ContractEndDate`]: claim.endDate,
      })
  }

  function beginCycle(start: string | undefined) {
    const { claim } = form
    claim.issuanceType = '최초'
    // Old values of both devices go first, because the steps below fill in some fields only where
    // they are empty. Without a recognised start they are kept.
    if (start) for (const side of SIDES) clearSide(claim, side)
    if (!claim.receiptType) form.setReceiptType(form.orderedType())
    // Read from the form only now, since setting the receipt type may have narrowed the sides from
    // both to one.
    for (const side of form.sides) {
      if (start) {
        claim[`${side}StartDate`] = start
        claim[`${side}EndDate`] = usageEnd(side, start)
      }
      // `setReceiptType` gives no count to a later claim, so it is set here.
      claim[`${side}Count`] ||= '1차'
      form.fillDevice(side)
    }
  }

  // A missing review counts as "ok". Otherwise the test section is unfolded before the message
  // asks the user to check it.
  async function reportReview(review?: { status?: string; reasons?: string[] } | null) {
    if (!review || review.status === 'ok')
      return showOcrResult('success', '분석 완료', '처방전 데이터가 성공적으로 분석되었습니다.')
    form.sections.tests = true
    const intro = '처방전의 다른 정보는 입력했습니다. 검사결과 체크박스를 직접 확인해 주세요.'
    // The reasons are put into HTML, so their special characters have to be escaped.
    const reasons = (review.reasons ?? []).map((reason) => `<li>${escapeHtml(reason)}</li>`).join('')
    await $dialog.alert('warning', '검사결과 확인 필요', undefined, {
      html: `${intro}<ul style="text-align:left">${reasons}</ul>`,
    })
  }

  return usePrescriptions(form, {
    labels: ['처방전'],
    tooLarge: 'PDF 파일 크기가 30MB를 초과합니다. 더 작은 파일을 업로드해주세요.',
    read,
  })
}
