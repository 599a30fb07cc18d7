import { computed, nextTick, provide, reactive } from 'vue'
import { isDemoAccount, makePdf, mayClose, registerUnsaved } from '@/core'
import { createDesk, DESK } from './desk'
import { useOutputs, type OutputWords } from './outputs'
import { copyPaper, printedDocument } from './printed'
import { usePatientSignature, type Patient, type PatientSignature } from './signature/patient-signature'

interface PapersOptions extends OutputWords {
  /** The patient, whose stored signature is loaded. */
  customer?: () => Patient | undefined
  fileName?: (paper: string) => string
  /** The input belongs to a form, which handles unsaved changes itself. */
  isForm?: boolean
}

const signatureQuestion = ({ canBeStored }: PatientSignature): string =>
  canBeStored
    ? '저장하지 못한 서명을 두고 닫을까요?'
    : '주민등록번호가 없어 서명이 이 서류에만 남습니다. 닫을까요?'

/**
 * State and actions of a document window: its `Paper`s, the output of the visible one, and the patient's signature.
 * Call it in the setup of windows that do not use `PapersModal`.
 */
export function usePapers({ customer, fileName, isForm, ...words }: PapersOptions = {}) {
  const signature = customer ? usePatientSignature(() => customer() ?? {}) : null
  const desk = createDesk(signature)
  provide(DESK, desk)

  /** Names of documents with unsaved input. */
  const changed = reactive(new Set<string>())
  desk.markChanged = (name) => void (isForm || changed.add(name))

  const shown = computed({
    get: () => desk.shown,
    set: (name) => (desk.shown = name),
  })
  const nameFile = (paper: string) =>
    fileName?.(paper) ?? `${isDemoAccount() ? '' : (customer?.()?.name ?? '')} ${paper}.pdf`.trim()

  /** The named documents, or the visible one, as one HTML document. */
  async function html(names: readonly string[] = [shown.value]): Promise<string> {
    // Applies the field being edited.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    await Promise.all([desk.ensureStamp(), signature?.settle()])
    await nextTick()
    const wanted = names.map((name) => desk.papers.find((paper) => paper.name === name))
    const missing = names.find((_, at) => !wanted[at])
    if (missing !== undefined) throw new Error(`There is no paper called "${missing}"`)
    return printedDocument(
      wanted.map((paper) => copyPaper(paper!.element)),
      names[0],
    )
  }

  const outputs = useOutputs({
    name: () => shown.value,
    fileName: () => nameFile(shown.value),
    html: () => html(),
    ...words,
    keep(name) {
      const wasChanged = changed.delete(name)
      const wasUnsaved = signature?.isUnsaved
      if (signature && !signature.canBeStored) signature.isUnsaved = false
      return () => {
        if (wasChanged) changed.add(name)
        if (signature && wasUnsaved) signature.isUnsaved = true
      }
    },
  })

  const papers = reactive({
    names: computed(() => desk.papers.map(({ name }) => name)),
    /** Name of the visible document. */
    shown,
    signature,
    outputs,
    html,
    /** The named documents, or the visible one, as one PDF. */
    pdf: async (names?: readonly string[]) => makePdf(nameFile(names?.[0] ?? shown.value), await html(names)),
    /** Has input that was neither saved nor printed or sent. */
    isChanged: computed((): boolean => changed.size > 0 || !!signature?.isUnsaved),
    question: computed(() => (signature?.isUnsaved ? signatureQuestion(signature) : undefined)),
    /** Marks a document as saved. */
    stored: (name: string) => void changed.delete(name),
    isSaving: computed((): boolean => !!outputs.running),
    mayClose: async (): Promise<boolean> => {
      await signature?.flush()
      return mayClose(papers)
    },
  })
  registerUnsaved(papers)
  return papers
}
