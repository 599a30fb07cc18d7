/*
 * Finds the photos of an order by words in their names or types, offers them for display, and has
 * some of them read by OCR. The barcode and prescription readings share one function, which
 * fetches the photos, sends them together and writes the values found into `form.claim`. It writes
 * nothing if the scope was disposed or the claim replaced while it waited. The busy notice is
 * closed before the result is shown.
 */
import { computed, onScopeDispose, reactive } from 'vue'
import { $dialog, $getErrorMessage, ask, escapeHtml, isReported, type HttpError } from '@/core'
import { dateTextFormatter } from '@/core/text/date-text'
import { fetchDocument, readOrderDocuments, type OrderDocument } from '@/core/order/order-documents'
import { useQuery } from '@/shell/ui'
import { needsApproval } from '../device-items'
import type { AssistiveText } from '../record'
import type { AssistiveForm } from './assistive-form'

/** Types of files beside the form, in this order. */
const SHOWN = ['바코드', '처방전', '신분증', '복지카드']

/**
 * The key of a kind is sent as `analyzeType`. The keys of `fields` name both the values in the
 * answer and the form fields that take them, so the two must stay equal. `photo` is used in the
 * message when no photo is there.
 */
const KINDS = {
  barcode: { label: '표준코드', photo: '바코드', fields: { standardCode: '표준코드' } },
  documentNumber: { label: '문서번호', photo: '문서번호', fields: { documentNumber: '문서번호' } },
  prescription: {
    label: '처방전',
    photo: '처방전',
    fields: {
      prescriptionDate: '처방일자',
      doctorLicenseNo: '의사 면허번호',
      doctorName: '의사 성명',
      careInstitutionNo: '요양기관 번호',
      careInstitutionName: '요양기관 병원명',
      patientStatus: '환자상태/진료소견',
    },
  },
} as const
type Kind = keyof typeof KINDS

/** The photos of the order, shown beside the claim and read by OCR. */
export function usePictures(form: AssistiveForm) {
  const files = useQuery(
    (request) => readOrderDocuments(form.orderId, request),
    '첨부 파일을 불러오지 못했습니다.',
  )
  // The reactive object unwraps the computed values, so `pictures.barcode` is an array and needs
  // no `.value`. They are evaluated on first access, by which time `named` below is defined.
  const pictures = reactive({
    unread: computed(() => files.state),
    shown: computed(() =>
      SHOWN.flatMap((label) => named(label)).map(({ fileName, url, thumbUrl }) => ({
        name: fileName,
        url,
        thumbUrl,
      })),
    ),
    barcode: computed(() => named('바코드').slice(0, 1)),
    /** Photos for the OCR of the prescription, or of the insurer's approval if the device needs one. */
    prescription: computed(() =>
      needsApproval(form.claim.deviceClass) ? named('문서번호', '결정통보서').slice(0, 1) : named('처방전'),
    ),
    readBarcode: () => read('barcode', pictures.barcode),
    // The same check of the device class selects the photos above and the kind here. If one were
    // changed alone, photos of an approval would be read as a prescription.
    readPrescription: () =>
      read(needsApproval(form.claim.deviceClass) ? 'documentNumber' : 'prescription', pictures.prescription),
  })
  // A file that fits several words of one call is returned once. `shown` makes one call per label,
  // so a file that fits two labels is listed under both.
  const named = (...words: string[]): OrderDocument[] =>
    (files.data ?? []).filter(({ fileName, documentType }) =>
      words.some((word) => `${fileName} ${documentType}`.includes(word)),
    )
  // Set when the owner's scope ends, since a reading can still be waiting for the server then.
  let isClosed = false
  onScopeDispose(() => (isClosed = true))

  const alert = (kind: 'success' | 'info' | 'warning' | 'error', title: string, text: string) =>
    $dialog.alert(kind, title, text)

  async function read(kind: Kind, photos: readonly OrderDocument[]): Promise<void> {
    const { label, photo, fields } = KINDS[kind]
    if (files.state?.state === 'error') return alert('error', files.state.text, files.state.hint)
    // A state other than an error is taken as still loading.
    if (files.state) return alert('info', '첨부 파일을 불러오는 중입니다.', '잠시 후 다시 시도해주세요.')
    if (!photos.length)
      return alert('warning', `${photo} 사진 없음`, `첨부파일에 "${photo}"가 포함된 이미지가 없습니다.`)
    // `asked` is the claim that the reading was started for, and `before` a copy of its values at
    // that time. The first shows whether the form has moved on to another claim, the second which
    // fields were edited meanwhile.
    const asked = form.claim
    const before = { ...asked }
    const many = photos.length > 1 ? ` ${photos.length}장` : ''
    const notice = $dialog.busy(`${label}${many} 분석 중...`, 'AI가 분석을 진행하고 있습니다.')
    const work = `${kind === 'prescription' ? '처방전' : '이미지'} 분석`
    // Chosen in `try` or `catch` but called after `finally`, so that the result does not appear
    // while the busy notice is open.
    let report: () => unknown
    try {
      const files: File[] = []
      for (const one of photos)
        files.push(await fetchDocument({ ...one, fileName: one.fileName || 'image.jpg' }))
      const sent = { files, analyzeType: kind }
      const { data } = await ask('POST /assistanceAnalyzeImage', sent, { silent: true, shrinkPictures: true })
      // `finally` still closes the notice on this return.
      if (isClosed || asked !== form.claim) return
      const lines = fill(data ?? {}, fields)
      const title =
        kind === 'prescription' ? `처방전 분석 완료${many && ` (${photos.length}장)`}` : `${label} 추출 완료`
      const nothing =
        kind === 'prescription'
          ? '처방전 이미지에서 항목을 찾을 수 없습니다.'
          : `이미지에서 ${label}을(를) 찾을 수 없습니다.`
      report = () =>
        !data
          ? alert('error', '분석 실패', `${work}에 실패했습니다.`)
          : lines.length
            ? $dialog.alert('success', title, undefined, {
                html: lines.map(escapeHtml).join('<br>'),
              })
            : alert('warning', '추출 실패', nothing)
    } catch (error) {
      if (isReported(error)) return
      console.error(`${label} 분석 오류:`, (error as Error).message)
      // An error with status 200 means that the server answered but refused, so the text says
      // "failed" and not "an error occurred".
      const isRefused = (error as HttpError).response?.status === 200
      const fallback = `${work}${isRefused ? '에 실패했습니다' : ' 중 오류가 발생했습니다'}.`
      report = () => alert('error', isRefused ? '분석 실패' : '분석 오류', $getErrorMessage(error, fallback))
    } finally {
      notice.close()
    }
    await report()

    /** Input made during the OCR stays. */
    function fill(
      found: Partial<Record<string, string | null>>,
      names: Partial<Record<AssistiveText, string>>,
    ) {
      return (Object.entries(names) as [AssistiveText, string][]).flatMap(([name, title]) => {
        const text = String(found[name] ?? '').trim()
        const value =
          name === 'prescriptionDate' ? dateTextFormatter.stringify(dateTextFormatter.parse(text)) : text
        // Example: a doctor's name that was empty at the start and typed during the OCR differs
        // from `before` and is kept. A name that was there at the start and not touched is
        // replaced.
        if (!value || asked[name] !== before[name]) return []
        asked[name] = value
        return [`${title}: ${value}`]
      })
    }
  }

  return pictures
}
export type Pictures = ReturnType<typeof usePictures>
