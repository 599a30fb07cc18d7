import { computed, provide, reactive, ref } from 'vue'
import { isDemoAccount, mayDiscard } from '@/core'
import { createDesk, DESK } from './desk'
import { useOutputs } from './outputs'
import { copyPaper, printedDocument } from './printed'
import { usePatientSignature, type Patient } from './signature/patient-signature'

interface PapersOptions {
  /** Whose papers these are; the stored signature comes with them. */
  customer?: () => Patient | undefined
  fileName?: (paper: string) => string
}

/**
 * What lies beneath every window of papers: the papers in it, what becomes of the one in sight, the patient's signature.
 * `PapersModal` is such a window; one with a head of its own calls this in its setup.
 */
export function usePapers({ customer, fileName }: PapersOptions = {}) {
  const signature = customer ? usePatientSignature(() => customer() ?? {}) : null
  const desk = createDesk(signature)
  provide(DESK, desk)

  const isChanged = ref(false)
  let wasChanged = false
  desk.typed = () => (isChanged.value = true)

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
    await Promise.all([desk.stampIsRead, signature?.settle()])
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
    isKept(kept) {
      if (!kept) return void (isChanged.value ||= wasChanged)
      wasChanged = isChanged.value
      isChanged.value = false
    },
  })

  return reactive({
    names: computed(() => desk.papers.map(({ name }) => name)),
    /** The name of the paper in sight. */
    shown,
    signature,
    isChanged,
    outputs,
    html,
    mayClose: () => !outputs.running && (!isChanged.value || mayDiscard(`${shown.value} 작성을 그만둘까요?`)),
  })
}
