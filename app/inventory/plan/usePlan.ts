import type { LocationStockSummary, WarehouseDrawing } from '@bridge/server'
import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import {
  $dialog,
  $globalState,
  $toast,
  ask,
  companyKey,
  readKept,
  saveCompared,
  showFailure,
  useKeptText,
  useUnsaved,
  withBusyDialog,
} from '@/core'
import { useQuery } from '@/shell/ui'
import { bypassCache } from '../catalogue/stock-item'
import { compareStockLocations } from '../stock-location'
import { EMPTY_DRAWING, isBackground, isSameDrawing, readDrawing, writeDrawing } from './drawing'
import { placedLocations } from './elements'
import { mergeDrawings, type Side } from './merge'
import { askSides } from './questions'

const silent = { silent: true }
const DRAFT_DELAY_MS = 500

/** Loads the image without the user's credentials and returns its size. */
async function naturalSize(url: string) {
  const image = new Image()
  image.crossOrigin = 'anonymous'
  image.src = url
  await image.decode()
  return { width: image.naturalWidth, height: image.naturalHeight }
}

/** Sets the background image in its original size. If it can't be loaded, the plan has no background element. */
async function setBackground(drawing: WarehouseDrawing, url: string): Promise<void> {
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

/** The plan being edited, and the stock of its locations. */
export function usePlan() {
  const drawing = reactive<WarehouseDrawing>(structuredClone(EMPTY_DRAWING))
  const locations = shallowRef<string[]>([])
  const isSaving = ref(false)
  /** The stored plan, as last read or saved here. */
  let stored: WarehouseDrawing = EMPTY_DRAWING
  /** The server has an image, even if the plan no longer uses it. */
  let hasPicture = false
  /** The image uploaded here. The plan may not be saved yet. */
  let uploaded: { image: File; url: string } | undefined

  async function readStored(): Promise<WarehouseDrawing> {
    const { data } = await ask('GET /getDrawing', {}, silent)
    const read = readDrawing(data, locations.value)
    if (read.backgroundUrl && !read.nodes.some((node) => isBackground(node) && node.width && node.height)) {
      await setBackground(read, read.backgroundUrl)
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
  /** The plan must be read before editing, or an empty one would overwrite it. */
  const plan = useQuery(async (request) => {
    // Needed first: shelves of the first version are filled with the locations of their zone.
    const { data } = await ask('GET /getAllLocations', {}, request)
    locations.value = data.sort(compareStockLocations)
    const read = await readStored()
    const codes = new Set([...data, ...placedLocations(read.nodes)])
    locations.value = [...codes].filter(Boolean).sort(compareStockLocations)
    show(read)
    await restoreDraft()
    return read
  }, '도면을 불러오지 못했습니다.')

  const isChanged = () => !plan.state && !isSameDrawing(drawing, stored)

  // An unsaved plan survives an expired session.
  const draftKey = `floorPlan_${$globalState.id}@${companyKey()}`
  const draft = useKeptText(draftKey, '도면', () => JSON.stringify({ stored, drawing }))
  let saveTimer: ReturnType<typeof setTimeout> | undefined
  async function saveDraft() {
    clearTimeout(saveTimer)
    saveTimer = undefined
    if (isChanged()) await draft.save()
    else draft.clear()
  }
  watch(drawing, () => (saveTimer ??= setTimeout(saveDraft, DRAFT_DELAY_MS)))
  function discard() {
    clearTimeout(saveTimer)
    draft.clear()
  }
  onScopeDispose(() => clearTimeout(saveTimer))
  const unsaved = useUnsaved({ isChanged, isSaving: () => isSaving.value, discard })

  /** The next save merges it with what colleagues have saved meanwhile. */
  async function restoreDraft() {
    const left = await readKept(
      draftKey,
      '도면',
      (text) => JSON.parse(text) as Record<'stored' | 'drawing', WarehouseDrawing>,
    )
    if (!left) return
    stored = left.stored
    Object.assign(drawing, left.drawing)
    $toast.info('저장하지 않은 도면을 불러왔습니다')
  }

  /** Merges what colleagues have saved meanwhile. The user resolves conflicts. */
  async function mergeOthers(): Promise<'unchanged' | 'merged' | 'canceled'> {
    const chosen = new Map<string, Side>()
    for (;;) {
      const theirs = await readStored()
      if (isSameDrawing(theirs, stored) || isSameDrawing(theirs, drawing)) return 'unchanged'
      const { drawing: joined, conflicts } = mergeDrawings(stored, drawing, theirs, chosen)
      if (!conflicts.length) {
        show(theirs)
        Object.assign(drawing, joined)
        return 'merged'
      }
      const sides = await askSides(conflicts)
      if (!sides) return 'canceled'
      for (const [key, side] of sides) chosen.set(key, side)
    }
  }

  /** When a colleague saves a plan without an image, all images are deleted from the server. */
  async function restorePicture() {
    if (!uploaded || drawing.backgroundUrl !== uploaded.url) return
    const address = bypassCache(uploaded.url, Date.now())
    const isStored = await naturalSize(address).then(Boolean, () => false)
    if (isStored) return
    const { data } = await ask('POST /uploadDrawingBackground', { image: uploaded.image }, silent)
    uploaded.url = drawing.backgroundUrl = data.url
  }

  /** Deletes the image from the server if neither this plan nor a colleague's uses it. */
  async function deleteUnusedPicture() {
    if (stored.backgroundUrl || !hasPicture) return
    hasPicture = false
    const { data } = await ask('GET /getDrawing', {}, silent)
    if (!data?.background_url) await ask('POST /deleteDrawingBackground', {}, silent)
  }

  async function save() {
    if (plan.state || isSaving.value) return
    isSaving.value = true
    let hasMerged = false
    await saveDraft()
    try {
      const isSaved = await saveCompared(
        async () => ({ others: await mergeOthers(), conflicts: [] }),
        async ({ others }, request) => {
          if (others === 'canceled') return false
          hasMerged ||= others === 'merged'
          await restorePicture()
          const mine = writeDrawing(drawing)
          await ask('POST /saveDrawing', mine, request)
          stored = mine
          return true
        },
      )
      if (!isSaved) return
      void saveDraft()
      await deleteUnusedPicture().catch((error) => console.error('배경 이미지 삭제 실패:', error.message))
      const more = hasMerged ? '\n그 사이 다른 사용자가 바꾼 내용도 함께 담았습니다.' : ''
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
      uploaded = { image, url: data.url }
      await setBackground(drawing, data.url)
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
    /** The locations on the plan. */
    placed: computed(() => placedLocations(drawing.nodes)),
    state: computed(() => plan.state),
    isSaving,
    async mayClose() {
      const may = await unsaved.mayClose()
      if (may) discard()
      return may
    },
    save,
    uploadBackground,
    removeBackground,
  })
}
