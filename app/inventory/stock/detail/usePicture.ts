/*
 * Stores an image from a file, a dragged address or a web search, and deletes it again. Each
 * upload goes through `store`, which sends the picture with freshly read fields, and on success
 * through `put`, which updates the item and reloads it. `preview` shows the choice before the
 * server has answered and is emptied on failure. `time` moves on with each answered upload or
 * deletion and is passed along with the item.
 */
import type { ListedItem } from '@bridge/server'
import { onScopeDispose, reactive, ref } from 'vue'
import { $dialog, ask, openScreen, overwrite, showFailure } from '@/core'
import { itemNameOf, ownPictureOf } from '../../catalogue/stock-item'
import { identifierOf, pictureFieldsOf } from './item-fields'
import type { StoredItem } from './useItem'

const EXTENSIONS = ['jpg', 'jpeg', 'png', 'pdf']
export const PICTURE_TYPES = EXTENSIONS.map((name) => `.${name}`).join(',')
const silent = { silent: true }

/**
 * Cuts the query off and ignores case: `a/b.PNG?w=20` gives `image.png`. An extension that is not
 * listed, such as `webp`, gives `image.jpg`.
 */
function fileNameOf(address: string): string {
  const extension = address.split('.').at(-1)!.split('?')[0].toLowerCase()
  return `image.${EXTENSIONS.includes(extension) ? extension : 'jpg'}`
}

/** The item's image. Changes are stored at once, together with the stored fields, not with unsaved input. */
export function usePicture(item: StoredItem) {
  const preview = ref('')
  const time = ref(Date.now())

  function setPreview(address: string) {
    // A blob URL keeps its file in memory until it is revoked, so the old one is released with
    // each replacement and, through the empty preview, when the scope ends.
    if (preview.value.startsWith('blob:')) URL.revokeObjectURL(preview.value)
    preview.value = address
  }
  onScopeDispose(() => setPreview(''))

  async function store(picture: { image: File } | { imageUrl: string; imageTitle: string }) {
    const stored = await item.readStored()
    // The picture is spread last, so its fields win over stored ones of the same name.
    const wanted = { num: item.num, ...pictureFieldsOf(stored), ...picture }
    const reply = await ask('POST /updateProducts/:num', wanted, overwrite)
    time.value = Date.now()
    return { ...reply, stored }
  }
  function put(stored: ListedItem) {
    item.put(stored, time.value)
    // The server assigns the URL of a first image.
    void item.load()
  }

  async function processImageFile(file: File) {
    setPreview(URL.createObjectURL(file))
    try {
      const { stored, imageError, message } = await store({ image: file })
      // The request can succeed although the image was not stored. Throwing sends this case
      // through the same cleanup and message as a failed request.
      if (imageError) throw new Error(message || 'imageError')
      put(stored)
    } catch (error) {
      setPreview('')
      await showFailure(error, '오류', '이미지 업로드 중 오류가 발생했습니다.')
    }
  }

  /** Stores an image dragged from a web page. */
  async function storeFromUrl(address: string) {
    // Addresses of other kinds, such as `data:`, are ignored without a message.
    if (!address.startsWith('http')) return
    try {
      const reply = await fetch(address, { referrerPolicy: 'no-referrer', credentials: 'omit' })
      const content = await reply.blob()
      // An error page or an HTML answer also counts as a failure here, which leads to the download
      // by the server.
      if (!reply.ok || !content.type.startsWith('image/')) throw new Error(`${reply.status} ${content.type}`)
      // Upload failures are reported inside `processImageFile`, so they do not reach the `catch`
      // below and start a second attempt by address.
      await processImageFile(new File([content], fileNameOf(address), { type: content.type }))
    } catch {
      // Most sites refuse requests from a browser, so the server downloads the image.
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
    setPreview(url)
    const busy = $dialog.busy('이미지 처리 중', '선택한 이미지를 처리하고 있습니다...')
    try {
      const { stored, imageError } = await store({ imageUrl: url, imageTitle: title })
      // The busy dialog is closed on each path before the next dialog opens.
      busy.close()
      if (imageError) {
        setPreview('')
        const text = '이미지 저장에 실패했습니다. 해당 이미지 URL이 유효하지 않을 수 있습니다.'
        return await $dialog.alert('error', '이미지 등록 실패', text)
      }
      put(stored)
      await $dialog.alert('success', '성공', '이미지가 성공적으로 등록되었습니다.')
    } catch (error) {
      busy.close()
      setPreview('')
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
    setPreview('')
    // The image fields are emptied in the copy at hand, so the dialog and the list change without
    // another read.
    item.put({ ...item.record, imageUrl: '', image_url: '', image: '', img: '' }, time.value)
    await $dialog.alert('success', '성공', message || '이미지가 삭제되었습니다.')
  }

  return reactive({
    preview,
    time,
    // A preview counts as an image too, even while its upload is still running.
    hasOwn: () => Boolean(preview.value || ownPictureOf(item.record)),
    processImageFile,
    storeFromUrl,
    searchWeb,
    deleteImage,
  })
}
export type Picture = ReturnType<typeof usePicture>
