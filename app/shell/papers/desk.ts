import { computed, inject, onMounted, provide, ref, shallowReactive, type InjectionKey } from 'vue'
import { $toast, ask, isReported } from '@/core'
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
  /** Reads it for the first paper that bears one. */
  needStamp: () => void
  /** Before papers are made: what could not be read is tried once more. False, once the user knows that it is missing. */
  settleStamp: () => Promise<boolean>
  /** Somebody has written on a paper. */
  typed: (name: string) => void
}

export const DESK: InjectionKey<Desk> = Symbol('desk')
export const useDesk = () => inject(DESK, null)

/** The company's stamp in a data address, "" for none. Rejects when it cannot be read. */
export async function readStamp(): Promise<string> {
  const { data } = await ask(
    'GET /getCompanyImage/:companykey/:imageType',
    { imageType: 'stamp' },
    { silent: true },
  )
  if (!data.imageUrl) return ''
  // Papers go to places from which the picture storage cannot be asked.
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
    needStamp: () => void (isRead ??= read('인쇄하거나 저장할 때 다시 불러옵니다.')),
    async settleStamp() {
      if (!isRead || (await isRead)) return true
      isRead = read('이번 서류에는 직인이 빠졌습니다.')
      return isRead
    },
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
