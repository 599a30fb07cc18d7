import { computed, ref, shallowRef } from 'vue'
import { $dialog, $getErrorMessage, ask, escapeHtml, isReported, type HttpError } from '@/core'
import { monthEnd, periodEnd } from '@/core/days'
import { loadPdfRenderer, renderPdfPageToPng } from '@/core/pdf'
import { readOrderDocuments, type OrderDocument } from '@/documents'
import { readPrescription } from '../prescription'
import type { OxygenClaimForm } from '../record'
import type { ClaimFormState } from './claim-form'

const MB = 1024 * 1024
const PDF_LIMIT = 30 * MB
const PICTURE_LIMIT = 10 * MB
/** The longer side of what is read. */
const READ_EDGE = 3000

/** The prescriptions of the order, and the machine that reads them into the claim. */
export function usePrescription(form: ClaimFormState) {
  const files = shallowRef<OrderDocument[]>([])
  const active = ref(0)
  const isReading = ref(false)
  const failed = ref(false)

  async function load(): Promise<void> {
    failed.value = false
    try {
      const all = await readOrderDocuments(form.orderId, { silent: true })
      files.value = all.filter(({ fileName, documentType }) =>
        `${fileName} ${documentType}`.includes('처방전'),
      )
    } catch (error) {
      failed.value = true
      console.error('첨부 파일 조회 오류:', (error as Error).message)
    }
  }
  void load()

  const alert = (kind: 'success' | 'info' | 'warning' | 'error', title: string, text: string) =>
    $dialog.alert(kind, title, text, { button: '확인' })

  async function fetchFile({ url, fileName }: OrderDocument): Promise<File> {
    const reply = await fetch(url)
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
    const bytes = await reply.blob()
    return new File([bytes], fileName, { type: bytes.type })
  }

  /** What is sent: the first page of a PDF as a picture, a large photo made smaller. */
  async function legible(file: File, url: string): Promise<File> {
    if (file.type === 'application/pdf' || /\.pdf$/i.test(file.name)) {
      const { openPdfDocument } = await import('@/core/pdf')
      await loadPdfRenderer()
      const pdf = await openPdfDocument(url)
      const png = await renderPdfPageToPng(pdf, READ_EDGE)
      return new File([png], file.name.replace(/\.pdf$/i, '.png'), { type: 'image/png' })
    }
    if (file.size <= PICTURE_LIMIT) return file
    const { compressImage } = await import('@/core/http/form-data')
    return compressImage(file, 1920, 1920, 0.8)
  }

  /** Fills the claim for which it was asked, and no other. */
  async function read(): Promise<void> {
    const source = files.value[active.value] ?? files.value[0]
    if (!source) {
      const text = '주문서에 처방전 파일이 없습니다. 주문서에 처방전을 먼저 첨부해주세요.'
      return alert('warning', '처방전 없음', text)
    }
    if (isReading.value) return
    isReading.value = true
    const asked = form.claim
    try {
      const original = await fetchFile(source).catch(() => null)
      if (!original) {
        const text = '첨부 이미지를 받아오는 중 오류가 발생했습니다. 다시 시도해주세요.'
        return await alert('error', '처방전을 불러오지 못했습니다', text)
      }
      if (/pdf$/i.test(original.type || original.name) && original.size > PDF_LIMIT) {
        const text = 'PDF 파일 크기가 30MB를 초과합니다. 더 작은 파일을 업로드해주세요.'
        return await alert('error', '파일 크기 초과', text)
      }
      const file = await legible(original, source.url).catch(() => null)
      if (!file) {
        const text = 'PDF 파일의 이미지 크기가 너무 큽니다. 이미지 파일(JPG/PNG)로 변환 후 업로드해주세요.'
        return await alert('error', '분석 실패', text)
      }
      const { data, testResultReview } = await ask(
        'POST /processOcr',
        { file, claimType: 'oxygen' },
        { silent: true },
      )
      if (asked !== form.claim) return
      if (!data?.length)
        return await alert('warning', '분석 결과 없음', '처방전에서 정보를 추출할 수 없습니다.')
      const found = readPrescription(data)
      if (!found) return await alert('info', '수동 입력 필요', '일부 정보를 수동으로 입력해주세요.')
      fill(found)
      await tellReview(testResultReview)
    } catch (error) {
      if (isReported(error)) return
      const isLimited = (error as HttpError).response?.status === 429
      const text = $getErrorMessage(error, 'OCR 분석 중 오류가 발생했습니다.')
      await alert(isLimited ? 'warning' : 'error', isLimited ? 'OCR 분석 한도 초과' : '분석 실패', text)
    } finally {
      isReading.value = false
    }
  }

  function fill(found: Partial<OxygenClaimForm>) {
    const { claim, order } = form
    const start = found.startDate
    Object.assign(claim, { issuanceType: '최초' }, found)
    if (start && !found.endDate) claim.endDate = periodEnd(start, 12)
    if (!claim.receiptType && order?.oxygen_type) {
      form.setReceiptType(order.oxygen_type === '가정용/휴대용' ? '동시접수' : order.oxygen_type)
    }
    for (const side of form.sides) {
      if (start) {
        claim[`${side}StartDate`] = start
        claim[`${side}EndDate`] = side === 'home' ? periodEnd(start, 1) : monthEnd(start)
      }
      claim[`${side}Count`] ||= '1차'
      claim[`${side}OxygenNumber`] ||= form.devices[side]
    }
    const names = Object.keys(found) as (keyof OxygenClaimForm)[]
    form.marks = Object.fromEntries(names.filter((name) => found[name]).map((name) => [name, 'ai']))
  }

  async function tellReview(review?: { status?: string; reasons?: string[] } | null) {
    if (!review || review.status === 'ok')
      return alert('success', '분석 완료', '처방전 데이터가 성공적으로 분석되었습니다.')
    const intro = '처방전의 다른 정보는 입력했습니다. 검사결과 체크박스를 직접 확인해 주세요.'
    const reasons = (review.reasons ?? []).map((reason) => `<li>${escapeHtml(reason)}</li>`).join('')
    await $dialog.alert('warning', '검사결과 확인 필요', undefined, {
      html: `${intro}<ul style="text-align:left">${reasons}</ul>`,
      button: '확인',
    })
  }

  return {
    files,
    active,
    isReading,
    failed,
    load,
    read,
    attachments: computed(() =>
      files.value.map(({ fileName, url, thumbUrl }) => ({ name: fileName, url, thumbUrl })),
    ),
  }
}
