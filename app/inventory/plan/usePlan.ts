import type { LocationStockSummary, WarehouseDrawing } from '@bridge/server'
import { computed, reactive, ref, shallowRef } from 'vue'
import { $dialog, ask, saveWithRetry, showFailure, withBusyDialog } from '@/core'
import { useQuery } from '@/shell/ui'
import { compareStockLocations } from '../stock-location'
import { EMPTY_DRAWING, isBackground, isSameDrawing, readDrawing, writeDrawing } from './drawing'
import { placedLocations } from './elements'
import { mergeDrawings } from './merge'

const silent = { silent: true }

/** The size that a picture has by itself; it is drawn by the page, without the user's credentials. */
async function naturalSize(url: string) {
  const image = new Image()
  image.crossOrigin = 'anonymous'
  image.src = url
  await image.decode()
  return { width: image.naturalWidth, height: image.naturalHeight }
}

/** Puts the picture behind everything, in its own size; one that does not arrive leaves the plan as it is. */
async function layBackground(drawing: WarehouseDrawing, url: string): Promise<void> {
  drawing.backgroundUrl = url
  drawing.nodes = drawing.nodes.filter((node) => !isBackground(node))
  try {
    const size = await naturalSize(url)
    if (drawing.backgroundUrl !== url) return
    drawing.nodes.unshift({ id: 'bg_image', isBackground: true, x: 0, y: 0, ...size, rotation: 0 })
  } catch (error) {
    console.error('배경 이미지 로드 실패:', url, (error as Error).message)
  }
}

/** The plan of the store as it is being drawn, with what the server knows of its places. */
export function usePlan() {
  const drawing = reactive<WarehouseDrawing>(structuredClone(EMPTY_DRAWING))
  const locations = shallowRef<string[]>([])
  const isSaving = ref(false)
  /** As the server has it, as far as that is known here. */
  let stored: WarehouseDrawing = EMPTY_DRAWING
  /** A picture lies on the server, whether or not the plan still names it. */
  let hasPicture = false

  async function readStored(): Promise<WarehouseDrawing> {
    const { data } = await ask('GET /getDrawing', {}, silent)
    const read = readDrawing(data, locations.value)
    if (read.backgroundUrl && !read.nodes.some((node) => isBackground(node) && node.width && node.height)) {
      await layBackground(read, read.backgroundUrl)
    }
    return read
  }

  function show(read: WarehouseDrawing) {
    Object.assign(drawing, structuredClone(read))
    stored = read
    hasPicture ||= read.backgroundUrl !== null
  }

  const counts = useQuery<Record<string, LocationStockSummary>>(
    async (request) => (await ask('GET /getLocationStockCounts', {}, request)).data,
    '위치별 재고 수량을 불러오지 못했습니다.',
  )
  /** Nothing can be drawn or saved before the plan was read: an empty one would replace it. */
  const plan = useQuery(async (request) => {
    // First: shelves of the first version are filled with the places of their zone.
    const { data } = await ask('GET /getAllLocations', {}, request)
    locations.value = data.sort(compareStockLocations)
    const read = await readStored()
    const codes = new Set([...data, ...placedLocations(read.nodes)])
    locations.value = [...codes].filter(Boolean).sort(compareStockLocations)
    show(read)
    return read
  }, '도면을 불러오지 못했습니다.')

  /** Takes along what somebody else has saved since; where both changed the same, the user decides. */
  async function joinOthers(): Promise<'alone' | 'joined' | 'stop'> {
    const theirs = await readStored()
    if (isSameDrawing(theirs, stored) || isSameDrawing(theirs, drawing)) return 'alone'
    const joined = mergeDrawings(stored, drawing, theirs)
    if (joined) {
      show(theirs)
      Object.assign(drawing, joined)
      return 'joined'
    }
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '다른 직원이 먼저 저장했습니다',
      text: '같은 곳을 다른 직원도 바꾸었습니다. 내 도면으로 저장하면 그 직원이 바꾼 내용은 사라집니다.',
      ok: '내 도면으로 저장',
      other: '저장된 도면 보기',
      danger: true,
      focus: 'cancel',
    })
    if (answer === 'other') show(theirs)
    return answer === 'ok' ? 'alone' : 'stop'
  }

  async function save() {
    if (plan.state || isSaving.value) return
    isSaving.value = true
    try {
      const others = await saveWithRetry(async () => {
        const answer = await joinOthers()
        if (answer === 'stop') return answer
        const mine = writeDrawing(drawing)
        await ask('POST /saveDrawing', mine, silent)
        stored = mine
        return answer
      })
      if (others === 'stop') return
      // Only now does no plan name the picture any more.
      if (!stored.backgroundUrl && hasPicture) {
        hasPicture = false
        await ask('POST /deleteDrawingBackground', {}, silent).catch((error) =>
          console.error('배경 이미지 삭제 실패:', error.message),
        )
      }
      const more = others === 'joined' ? '\n그 사이 다른 직원이 바꾼 내용도 함께 담았습니다.' : ''
      const text = `도면이 성공적으로 저장되었습니다.${more}`
      void $dialog.alert('success', '저장 완료', text, { brief: !more })
    } catch (error) {
      void showFailure(error, '저장 실패', '도면 저장 중 오류가 발생했습니다.')
    } finally {
      isSaving.value = false
    }
  }

  async function uploadBackground(image: File) {
    try {
      const { data } = await withBusyDialog('배경 이미지 업로드 중...', '', () =>
        ask('POST /uploadDrawingBackground', { image }, silent),
      )
      hasPicture = true
      await layBackground(drawing, data.url)
      void $dialog.alert('success', '업로드 완료', '배경 이미지가 적용되었습니다.', { brief: true })
    } catch (error) {
      void showFailure(error, '업로드 실패', '배경 이미지 업로드 중 오류가 발생했습니다.')
    }
  }

  function removeBackground() {
    drawing.backgroundUrl = null
    drawing.nodes = drawing.nodes.filter((node) => !isBackground(node))
  }

  return reactive({
    drawing,
    locations,
    counts,
    stock: computed(() => counts.data ?? {}),
    /** The places that stand on the plan. */
    placed: computed(() => placedLocations(drawing.nodes)),
    state: computed(() => plan.state),
    isSaving,
    get isChanged() {
      return !plan.state && !isSameDrawing(drawing, stored)
    },
    save,
    uploadBackground,
    removeBackground,
  })
}
