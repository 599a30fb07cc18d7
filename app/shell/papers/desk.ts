import { computed, inject, onMounted, provide, ref, shallowReactive, type InjectionKey } from 'vue'
import { ask } from '@/core'
import { asDataAddress } from '@/core/page-pdf'
import type { PatientSignature } from './signature/patient-signature'

/** A paper that lies on the desk, with its sheets as they stand. */
export interface LaidPaper {
  readonly name: string
  readonly element: HTMLElement
}

/** What the papers of one window, or of one run without a window, have in common. */
export interface Desk {
  papers: LaidPaper[]
  /** The name of the paper in sight. */
  shown: string
  /** The patient's own, where the window knows who that is. */
  signature: PatientSignature | null
  /** The company's stamp in a data address, "" for none. */
  stamp: string
  stampIsRead: Promise<void>
  /** Somebody has written on a paper. */
  typed: (name: string) => void
}

export const DESK: InjectionKey<Desk> = Symbol('desk')
export const useDesk = () => inject(DESK, null)

/** The company's stamp in a data address, "" for none. */
export async function readStamp(): Promise<string> {
  try {
    const { data } = await ask(
      'GET /getCompanyImage/:companykey/:imageType',
      { imageType: 'stamp' },
      { silent: true },
    )
    if (!data.imageUrl) return ''
    // Papers go to places from which the picture storage cannot be asked.
    return await asDataAddress(data.imageUrl).catch(() => data.imageUrl!)
  } catch (error) {
    console.error('직인 이미지 조회 실패:', (error as Error).message)
    return ''
  }
}

export function createDesk(signature: PatientSignature | null = null): Desk {
  const desk: Desk = shallowReactive({
    papers: shallowReactive([]),
    shown: '',
    signature,
    stamp: '',
    stampIsRead: readStamp().then((stamp) => void (desk.stamp = stamp)),
    typed: () => {},
  })
  return desk
}

interface Pages {
  inSight: () => number | undefined
  paper: () => HTMLElement | null
}
const PAGES: InjectionKey<Pages> = Symbol('pages')
export const providePages = (pages: Pages) => provide(PAGES, pages)

/** Whether a sheet lies aside because another page of its paper is looked at. */
export function useIsAside(sheet: () => HTMLElement | null) {
  const pages = inject(PAGES, null)
  const isThere = ref(false)
  onMounted(() => (isThere.value = true))
  return computed(() => {
    const page = pages?.inSight()
    if (!page || !isThere.value) return false
    return pages!.paper()?.querySelectorAll('.Sheet')[page - 1] !== sheet()
  })
}
