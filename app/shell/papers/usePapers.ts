import { computed, nextTick, provide, reactive } from 'vue'
import { isDemoAccount, makePdf, mayClose, registerUnsaved } from '@/core'
import { createDesk, DESK } from './desk'
import { useOutputs, type OutputWords } from './outputs'
import { copyPaper, printedDocument } from './printed'
import { usePatientSignature, type Patient } from './signature/patient-signature'

interface PapersOptions extends OutputWords {
  /** Whose papers these are; the stored signature comes with them. */
  customer?: () => Patient | undefined
  fileName?: (paper: string) => string
  /** What is typed belongs to a form, which asks about it itself. */
  isForm?: boolean
}

/**
 * What lies beneath every window of papers: the papers in it, what becomes of the one in sight, the patient's signature.
 * `PapersModal` is such a window; one with a head of its own calls this in its setup.
 */
export function usePapers({ customer, fileName, isForm, ...words }: PapersOptions = {}) {
  const signature = customer ? usePatientSignature(() => customer() ?? {}) : null
  const desk = createDesk(signature)
  provide(DESK, desk)

  /** Papers with something written on them that is nowhere else yet. */
  const changed = reactive(new Set<string>())
  desk.typed = (name) => void (isForm || changed.add(name))

  const shown = computed({
    get: () => desk.shown,
    set: (name) => (desk.shown = name),
  })
  const nameFile = (paper: string) =>
    fileName?.(paper) ?? `${isDemoAccount() ? '' : (customer?.()?.name ?? '')} ${paper}.pdf`.trim()

  /** The named papers, or the one in sight, as one document. */
  async function html(names: readonly string[] = [shown.value]): Promise<string> {
    // What is still being typed counts as left.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    await Promise.all([desk.settleStamp(), signature?.settle()])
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
      return () => void (wasChanged && changed.add(name))
    },
  })

  const papers = reactive({
    names: computed(() => desk.papers.map(({ name }) => name)),
    /** The name of the paper in sight. */
    shown,
    signature,
    outputs,
    html,
    /** The named papers, or the one in sight, as a file. */
    pdf: async (names?: readonly string[]) => makePdf(nameFile(names?.[0] ?? shown.value), await html(names)),
    /** Written on since it was last put on paper. */
    isChanged: computed((): boolean => changed.size > 0),
    /** What was typed on a paper has been stored. */
    stored: (name: string) => void changed.delete(name),
    isSaving: computed((): boolean => !!outputs.running),
    mayClose: (): Promise<boolean> => mayClose(papers),
  })
  registerUnsaved(papers)
  return papers
}
