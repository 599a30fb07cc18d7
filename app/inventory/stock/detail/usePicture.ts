import type { ListedItem } from '@bridge/server'
import { onScopeDispose, reactive, ref } from 'vue'
import { $dialog, ask, openScreen, overwrite, showFailure } from '@/core'
import { itemNameOf, ownPictureOf } from '../../catalogue/stock-item'
import { identifierOf, pictureFieldsOf } from './item-fields'
import type { StoredItem } from './useItem'

const EXTENSIONS = ['jpg', 'jpeg', 'png', 'pdf']
export const PICTURE_TYPES = EXTENSIONS.map((name) => `.${name}`).join(',')
const silent = { silent: true }

/** The name of a picture that was dragged here from a web page. */
function droppedFileName(address: string): string {
  const extension = address.split('.').at(-1)!.split('?')[0].toLowerCase()
  return `image.${EXTENSIONS.includes(extension) ? extension : 'jpg'}`
}

/** The picture of the item. It is stored at once, with the fields as they are stored: what is being typed stays out. */
export function usePicture(item: StoredItem) {
  const preview = ref('')
  const time = ref(Date.now())

  function show(address: string) {
    if (preview.value.startsWith('blob:')) URL.revokeObjectURL(preview.value)
    preview.value = address
  }
  onScopeDispose(() => show(''))

  /** Answers what the server said, or nothing where it failed; the stored picture then stands there again. */
  async function store(picture: { image: File } | { imageUrl: string; imageTitle: string }) {
    const stored = await item.readStored()
    const wanted = { num: item.num, ...pictureFieldsOf(stored), ...picture }
    const reply = await ask('POST /updateProducts/:num', wanted, overwrite)
    time.value = Date.now()
    return { ...reply, stored }
  }
  function put(stored: ListedItem) {
    item.put(stored, time.value)
    // A first picture has its address from the server.
    void item.load()
  }

  async function processImageFile(file: File) {
    show(URL.createObjectURL(file))
    try {
      const { stored, imageError, message } = await store({ image: file })
      if (imageError) throw new Error(message || 'imageError')
      put(stored)
    } catch (error) {
      show('')
      await showFailure(error, '오류', '이미지 업로드 중 오류가 발생했습니다.')
    }
  }

  /** A picture that is dragged here from a web page comes as its address. */
  async function takeAddress(address: string) {
    if (!address.startsWith('http')) return
    try {
      const reply = await fetch(address, { referrerPolicy: 'no-referrer', credentials: 'omit' })
      const content = await reply.blob()
      if (!reply.ok || !content.type.startsWith('image/')) throw new Error(`${reply.status} ${content.type}`)
      await processImageFile(new File([content], droppedFileName(address), { type: content.type }))
    } catch {
      // Most sites give their pictures to servers only.
      await onImageSelected({ url: address, title: itemNameOf(item.record) })
    }
  }

  async function searchWeb(name: string) {
    if (!name.trim()) {
      return $dialog.alert('warning', '알림', '품목명이 없어 이미지 검색을 할 수 없습니다.')
    }
    const found = await openScreen('image-search', { initialSearchQuery: name })
    if (found) await onImageSelected(found)
  }

  async function onImageSelected({ url, title }: { url: string; title: string }) {
    show(url)
    const busy = $dialog.busy('이미지 처리 중', '선택한 이미지를 처리하고 있습니다...')
    try {
      const { stored, imageError } = await store({ imageUrl: url, imageTitle: title })
      busy.close()
      if (imageError) {
        show('')
        const text = '이미지 저장에 실패했습니다. 해당 이미지 URL이 유효하지 않을 수 있습니다.'
        return await $dialog.alert('error', '이미지 등록 실패', text)
      }
      put(stored)
      await $dialog.alert('success', '성공', '이미지가 성공적으로 등록되었습니다.')
    } catch (error) {
      busy.close()
      show('')
      await showFailure(error, '오류', '이미지 처리 중 오류가 발생했습니다.')
    }
  }

  async function deleteImage() {
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '이미지 삭제',
      text: '정말로 이 이미지를 삭제하시겠습니까?',
      ok: '삭제',
      cancel: '취소',
      danger: true,
    })
    if (answer !== 'ok') return
    let message: string | null | undefined
    try {
      const wanted = { productId: item.num, identifier: identifierOf(item.record) }
      message = (await ask('POST /deleteProductImage', wanted, silent)).message
    } catch (error) {
      return showFailure(error, '오류', '이미지 삭제 중 오류가 발생했습니다.')
    }
    time.value = Date.now()
    show('')
    item.put({ ...item.record, imageUrl: '', image_url: '', image: '', img: '' }, time.value)
    await $dialog.alert('success', '성공', message || '이미지가 삭제되었습니다.')
  }

  return reactive({
    preview,
    time,
    hasOwn: () => Boolean(preview.value || ownPictureOf(item.record)),
    processImageFile,
    takeAddress,
    searchWeb,
    deleteImage,
  })
}
export type Picture = ReturnType<typeof usePicture>
