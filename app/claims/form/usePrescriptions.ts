/*
 * Finds the prescriptions among an order's files and lets OCR fill in the claim from the chosen
 * one. The file list determines what is shown, and two indexes into it hold the visible file and
 * the one to read. A read fetches the file, passes it to the caller's reader and runs the function
 * it gets back only if the form is still open with the same claim. The helpers beside it compare
 * resident numbers and handle a changed doctor.
 */
import { computed, onScopeDispose, reactive, ref, watch } from 'vue'
import { $dialog, $getErrorMessage, $toast, isDemoAccount, isReported, type HttpError } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { fetchDocument, readOrderDocuments, type OrderDocument } from '@/core/order/order-documents'
import { useQuery } from '@/shell/ui'
import { FIELD_FORMATS } from './field-formats'

const MB = 1024 * 1024
const PDF_LIMIT = 30 * MB

export const showOcrResult = (kind: 'success' | 'info' | 'warning' | 'error', title: string, text: string) =>
  $dialog.alert(kind, title, text)

/**
 * The name counts as well, because a File can have an empty type.
 */
export const isPdf = ({ type, name }: File): boolean => type === 'application/pdf' || /\.pdf$/i.test(name)

const shown = (number: string) => FIELD_FORMATS.resident?.format?.(digitsOf(number)) ?? number
/**
 * Asks the user if prescription and claim have different resident numbers: it may be misread or another patient's. If false,
 * none of its data may be used.
 */
export async function confirmPatient(known: string, read?: string): Promise<boolean> {
  // A number missing on either side contradicts nothing. Only digits are compared, so
  // 600101-1234567 and 6001011234567 are the same.
  if (!digitsOf(known) || !digitsOf(read) || digitsOf(known) === digitsOf(read)) return true
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '주민등록번호가 다릅니다',
    text: `입력된 번호: ${shown(known)}\n처방전의 번호: ${shown(read!)}\n잘못 읽었거나 다른 사람의 처방전일 수 있습니다. 그대로 두면 처방전의 내용을 입력하지 않습니다.`,
    ok: '처방전의 번호로 바꾸기',
    cancel: '그대로 두기',
    focus: 'cancel',
  })
  // Any answer other than 'ok' counts as a refusal.
  return answer === 'ok'
}

/** With a new doctor, the previous doctor's specialist number must not stay. */
export function clearOldSpecialist<Doctor extends { doctorLicense?: string; specialistLicense?: string }>(
  claim: Doctor,
  found: Partial<Doctor>,
): boolean {
  // A prescription without a doctor's number never counts as a new doctor.
  const isNew = !!found.doctorLicense && found.doctorLicense !== claim.doctorLicense
  const isStale = isNew && !found.specialistLicense && !!claim.specialistLicense
  // The empty text goes into `found`, not the claim: copied over the claim it blanks the old
  // number, whereas a missing key would leave it there.
  if (isStale) Object.assign(found, { specialistLicense: '' })
  return isStale
}
export const SPECIALIST_CLEARED =
  '의사가 바뀌었는데 전문의 자격번호를 읽지 못해 비웠습니다. 직접 입력해주세요.'

interface Shown {
  label: string
  file: OrderDocument
}

/** The order's files beside its claim form. OCR fills in a claim only while the form still shows it. */
export function usePrescriptions<Claim extends object>(
  form: { orderId: number; claim: Claim },
  how: {
    /** Types of files to show, in this order. With prescriptions only, OCR reads the visible one. */
    labels: readonly string[]
    /** Message for a PDF that is too large. */
    tooLarge: string
    /** Reads a file. The returned function fills in the claim and reports the result. */
    read: (file: File, url: string) => Promise<() => unknown>
  },
) {
  // Both are positions in `shown`, not in `prescriptions`: `active` is the file on view, `chosen`
  // the one that OCR reads.
  const active = ref(0)
  const chosen = ref(0)
  const isReading = ref(false)
  let isClosed = false
  onScopeDispose(() => (isClosed = true))

  const files = useQuery(
    (request) => readOrderDocuments(form.orderId, request),
    '첨부 파일을 불러오지 못했습니다.',
  )
  const shown = computed((): Shown[] =>
    how.labels.flatMap((label) =>
      (files.data ?? [])
        .filter(({ fileName, documentType }) => `${fileName} ${documentType}`.includes(label))
        .map((file) => ({ label, file })),
    ),
  )
  // A new list can put other files at the old positions, so both indexes return to the first
  // prescription, or to 0 if there is none.
  watch(shown, () => choose(prescriptions.value[0]?.value ?? 0))

  // The position is taken before filtering, so that `value` still points into `shown`. If a
  // prescription follows one other file, its value is 1 while its fallback label is '처방전 1'. Demo
  // accounts see that label instead of the file name.
  const prescriptions = computed(() =>
    shown.value
      .map(({ label, file }, value) => ({ value, label: file.fileName, isOne: label === '처방전' }))
      .filter(({ isOne }) => isOne)
      .map(({ value, label }, at) => ({ value, label: (!isDemoAccount() && label) || `처방전 ${at + 1}` })),
  )
  function choose(at: number) {
    chosen.value = active.value = at
  }
  // With several types of files, looking at another document must not change what OCR reads. With
  // one type, the choice follows the view.
  watch(active, (at) => how.labels.length === 1 && (chosen.value = at))

  async function read(): Promise<void> {
    const source = shown.value[chosen.value]?.file
    if (!source) {
      const text = '주문서에 처방전 파일이 없습니다. 주문서에 처방전을 먼저 첨부해주세요.'
      return showOcrResult('warning', '처방전 없음', text)
    }
    if (isReading.value) return
    isReading.value = true
    // Kept to compare by identity after the waiting: the form can receive another claim object
    // meanwhile, and the result must not land in that one.
    const asked = form.claim
    try {
      const named = { ...source, fileName: source.fileName || '처방전.jpg' }
      // A failed download becomes an undefined file here, so it gets its own message below and not
      // the one for a failed analysis.
      const file = await fetchDocument(named).catch((error: Error) =>
        console.error('첨부 처방전 로드 실패:', error.message),
      )
      if (!file) {
        const text = '첨부 이미지를 받아오는 중 오류가 발생했습니다. 다시 시도해주세요.'
        return await showOcrResult('error', '처방전을 불러오지 못했습니다', text)
      }
      if (isPdf(file) && file.size > PDF_LIMIT)
        return await showOcrResult('error', '파일 크기 초과', how.tooLarge)
      // Reading and filling are separate steps: nothing touches the claim until both checks below
      // have passed.
      const fill = await how.read(file, source.url)
      if (isClosed) return
      if (asked !== form.claim) {
        const description = '분석하는 동안 다른 청구로 바뀌어 결과를 입력하지 않았습니다.'
        return void $toast.warning('OCR 분석 결과를 넣지 않았습니다', description)
      }
      await fill()
    } catch (error) {
      if (isReported(error) || isClosed) return
      console.error('OCR 분석 오류:', (error as Error).message)
      // Status 429 means too many requests, so it is shown as a warning about the limit.
      const isLimited = (error as HttpError).response?.status === 429
      const text = $getErrorMessage(error, 'OCR 분석 중 오류가 발생했습니다.')
      const title = isLimited ? 'OCR 분석 한도 초과' : '분석 실패'
      await showOcrResult(isLimited ? 'warning' : 'error', title, text)
    } finally {
      // Runs after the early returns too; otherwise one failed download would block further reads.
      isReading.value = false
    }
  }

  return reactive({
    active,
    chosen,
    prescriptions,
    isReading,
    unread: computed(() => files.state),
    choose,
    // Moves only the view, while `choose` also sets the file for OCR.
    show: (at: number) => (active.value = at),
    read,
    attachments: computed(() =>
      shown.value.map(({ file: { fileName: name, url, thumbUrl } }) => ({ name, url, thumbUrl })),
    ),
  })
}
export type Prescriptions = ReturnType<typeof usePrescriptions>
