/*
 * Loads the stored documents of several orders, one query for each patient, and tracks which files
 * are selected. The files are reactive objects held in the queries' data; the computed lists pass
 * on these same objects, so a change of `selected` through `set` reaches all values derived from
 * them. Nothing is kept apart from the files: whether all or a tag's files are chosen is worked
 * out anew from them.
 */
import { computed, reactive } from 'vue'
import { createLimiter } from '@/core'
import { useQuery } from '@/shell/ui'
import { readOrderDocuments, type OrderDocument } from '@/core/order/order-documents'

type ChosenFile = OrderDocument & { selected: boolean }
/** A selected file and its patient. */
interface ChosenPaper {
  orderId: number
  patientName: string
  file: ChosenFile
}

/** The files of several patients. All are selected at first. */
export function useBasicPapers(patients: readonly { orderId: number; name: string; birthDate?: string }[]) {
  // One limiter is shared by the queries of all patients, so its five places count for the whole
  // list and not per patient.
  const limit = createLimiter(5)
  async function read(orderId: number, request: { silent: true }): Promise<ChosenFile[]> {
    const documents = await readOrderDocuments(orderId, request)
    // Entries without a URL are dropped. The spread copies each document, so selecting doesn't
    // touch what was read.
    return documents
      .filter(({ url }) => url)
      .map((file) => reactive({ ...file, fileName: file.fileName || '파일', selected: true }))
  }
  const groups = patients.map(({ orderId, name, birthDate = '' }) => {
    const papers = useQuery(
      (request) => limit(() => read(orderId, request)),
      '첨부파일을 불러오지 못했습니다.',
    )
    return { orderId, name, birthDate, papers }
  })
  const files = computed(() => groups.flatMap(({ papers }) => papers.data ?? []))
  // `every` is true for an empty list, so the length is checked first: no files means not chosen.
  const isChosen = (some: readonly { selected: boolean }[]) =>
    some.length > 0 && some.every(({ selected }) => selected)
  const tagged = (tag: string) => files.value.filter(({ documentType }) => documentType === tag)
  const set = (some: readonly { selected: boolean }[], selected: boolean) => {
    for (const file of some) file.selected = selected
  }

  return reactive({
    groups,
    isLoading: computed(() => groups.some(({ papers }) => papers.state?.state === 'loading')),
    chosen: computed((): ChosenPaper[] =>
      groups.flatMap(({ orderId, name, papers }) =>
        (papers.data ?? [])
          .filter(({ selected }) => selected)
          .map((file) => ({ orderId, patientName: name, file })),
      ),
    ),
    tags: computed(() => [...new Set(files.value.map(({ documentType }) => documentType))].filter(Boolean)),
    isAllChosen: computed(() => isChosen(files.value)),
    isChosen,
    isTagChosen: (tag: string) => isChosen(tagged(tag)),
    set,
    // With two of three files selected, `isChosen` is false and all three become selected; the
    // next call clears them.
    toggleAll: () => set(files.value, !isChosen(files.value)),
    toggleTag: (tag: string) => set(tagged(tag), !isChosen(tagged(tag))),
  })
}
