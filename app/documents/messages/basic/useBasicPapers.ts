import { computed, reactive } from 'vue'
import { queue } from '@/core'
import { readOrderDocuments, type OrderDocument } from '../../files/order-documents'

interface PatientPapers {
  orderId: number
  name: string
  files: (OrderDocument & { selected: boolean })[]
  /** Its papers could not be read. */
  error: boolean
}
/** A chosen paper and whose it is. */
interface ChosenPaper {
  orderId: number
  patientName: string
  file: PatientPapers['files'][number]
}

/** The papers of several patients, all of them chosen at first. */
export function useBasicPapers(patients: readonly { orderId: number; name: string }[]) {
  const state = reactive({ isLoading: true, groups: [] as PatientPapers[] })
  const files = computed(() => state.groups.flatMap(({ files }) => files))
  const isChosen = (some: readonly { selected: boolean }[]) =>
    some.length > 0 && some.every(({ selected }) => selected)
  const tagged = (tag: string) => files.value.filter(({ documentType }) => documentType === tag)
  const set = (some: readonly { selected: boolean }[], selected: boolean) => {
    for (const file of some) file.selected = selected
  }

  const inTurn = queue(5)
  async function read({ orderId, name }: { orderId: number; name: string }): Promise<PatientPapers> {
    try {
      const documents = await readOrderDocuments(orderId, { silent: true })
      const files = documents
        .filter(({ url }) => url)
        .map((file) => ({ ...file, fileName: file.fileName || '파일', selected: true }))
      return { orderId, name, files, error: false }
    } catch (error) {
      console.error('주문서 첨부파일 조회 실패:', orderId, (error as Error).message)
      return { orderId, name, files: [], error: true }
    }
  }
  void Promise.all(patients.map((patient) => inTurn(() => read(patient)))).then((groups) =>
    Object.assign(state, { groups, isLoading: false }),
  )

  return reactive({
    isLoading: computed(() => state.isLoading),
    groups: computed(() => state.groups),
    chosen: computed((): ChosenPaper[] =>
      state.groups.flatMap(({ orderId, name, files }) =>
        files.filter(({ selected }) => selected).map((file) => ({ orderId, patientName: name, file })),
      ),
    ),
    tags: computed(() => [...new Set(files.value.map(({ documentType }) => documentType))].filter(Boolean)),
    isAllChosen: computed(() => isChosen(files.value)),
    isChosen,
    isTagChosen: (tag: string) => isChosen(tagged(tag)),
    set,
    toggleAll: () => set(files.value, !isChosen(files.value)),
    toggleTag: (tag: string) => set(tagged(tag), !isChosen(tagged(tag))),
  })
}
