import { computed, inject, onMounted, provide, ref, shallowReactive, type InjectionKey } from 'vue'
import { $toast, ask, isReported } from '@/core'
import { asDataAddress } from '@/core/files/page-pdf'
import type { PatientSignature } from './signature/patient-signature'

/** A mounted `Paper` and its element. */
export interface MountedPaper {
  readonly name: string
  readonly element: HTMLElement
}

/** State shared by the documents of one window, or of one run of `makePapers`. */
export interface Desk {
  papers: MountedPaper[]
  /** Name of the visible document. */
  shown: string
  /** The patient's signature; null if the window has no patient. */
  signature: PatientSignature | null
  /** The company's stamp as a data URL, "" for none. */
  stamp: string
  /** Loads the stamp once, when the first document needs it. */
  loadStamp: () => void
  /** Retries a failed load before output. False if it fails again, which the user is told. */
  ensureStamp: () => Promise<boolean>
  /** Marks a document as changed. */
  markChanged: (name: string) => void
}

export const DESK: InjectionKey<Desk> = Symbol('desk')
export const useDesk = () => inject(DESK, null)

/** The company's stamp as a data URL, "" for none. Rejects if it cannot be read. */
export async function readStamp(): Promise<string> {
  const { data } = await ask(
    'GET /getCompanyImage/:companykey/:imageType',
    { imageType: 'stamp' },
    { silent: true },
  )
  if (!data.imageUrl) return ''
  // Documents are also opened where the image storage is not accessible.
  return asDataAddress(data.imageUrl).catch(() => data.imageUrl!)
}

export function createDesk(signature: PatientSignature | null = null): Desk {
  let isRead: Promise<boolean> | undefined
  async function read(ifItFails: string) {
    try {
      desk.stamp = await readStamp()
      return true
    } catch (error) {
      if (!isReported(error)) {
        console.error('직인 이미지 조회 실패:', (error as Error).message)
        $toast.warning('회사 직인을 불러오지 못했습니다', ifItFails)
      }
      return false
    }
  }
  const desk: Desk = shallowReactive({
    papers: shallowReactive([]),
    shown: '',
    signature,
    stamp: '',
    loadStamp: () => void (isRead ??= read('인쇄하거나 저장할 때 다시 불러옵니다.')),
    async ensureStamp() {
      if (!isRead || (await isRead)) return true
      isRead = read('이번 서류에는 직인이 빠졌습니다.')
      return isRead
    },
    markChanged: () => {},
  })
  return desk
}

interface Pages {
  shownPage: () => number | undefined
  paper: () => HTMLElement | null
}
const PAGES: InjectionKey<Pages> = Symbol('pages')
export const providePages = (pages: Pages) => provide(PAGES, pages)

/** Whether a sheet is hidden because its `Paper` shows another page. */
export function useIsHidden(sheet: () => HTMLElement | null) {
  const pages = inject(PAGES, null)
  const isThere = ref(false)
  onMounted(() => (isThere.value = true))
  return computed(() => {
    const page = pages?.shownPage()
    if (!page || !isThere.value) return false
    return pages!.paper()?.querySelectorAll('.Sheet')[page - 1] !== sheet()
  })
}
