/*
 * Stores, lists, renames, tags and deletes the files attached to an order. Uploads are tied to an
 * existing order through its number, and later changes go by the file's key. Each change or
 * removal first looks the key up and checks its kind, so files of other kinds can't be reached
 * through these routes.
 */
import { refuse, type Call, type Route, type Row } from '../engine'

const kind = 'order'

function order(call: Call): number {
  const found = call.records.get('orders', call.input.order_id)
  return found?.num ?? refuse(404, '주문을 찾을 수 없습니다.')
}

/**
 * The tag goes out under two names. Only images get a thumbnail, which is the full picture itself.
 */
const shown = (file: Row) => ({
  id: file.id,
  key: file.key,
  fileName: file.name,
  tag: file.tag ?? null,
  document_type: file.tag ?? null,
  uploadDate: file.created_at,
  url: file.url,
  thumbUrl: file.type.startsWith('image/') ? file.url : null,
  type: file.type,
  size: file.size,
  validityStartDate: file.validity_start_date ?? null,
  validityEndDate: file.validity_end_date ?? null,
  validityPeriod: file.validity_period ?? null,
})

function upload(call: Call): Row {
  const owner = order(call)
  if (!call.uploads.length) refuse(400, '파일을 선택해주세요.')
  // All types are checked before the first file is stored, so one wrong file rejects the whole
  // upload with nothing kept.
  if (call.uploads.some(({ type }) => !/^(image\/(jpeg|png)|application\/(pdf|haansoftpdf))$/.test(type))) {
    refuse(400, 'JPG, PNG, PDF 파일만 업로드 가능합니다.')
  }
  const tag = call.input.document_type || null
  const imageUrls = call.uploads.map((file) => {
    const { key, url } = call.files.store(file, { kind, owner, tag })
    return { key, url }
  })
  return { data: { imageUrls }, message: '파일이 업로드되었습니다.' }
}

function document(call: Call): Row {
  const file = call.files.get(call.input.image_key)
  // A file of another kind gets the same answer as a missing one.
  return file?.kind === kind ? file : refuse(404, '파일을 찾을 수 없습니다.')
}

function change(call: Call): Row {
  const { key } = document(call)
  const { update_type, tag, file_name } = call.input
  // An empty tag is allowed and clears it, but a name must contain more than spaces.
  if (update_type !== 'tag' && !String(file_name ?? '').trim()) refuse(400, '파일명을 입력해주세요.')
  // The lookup above has already found this key, hence the assertion.
  const file = call.files.change(key, update_type === 'tag' ? { tag: tag || null } : { name: file_name })!
  return { data: { key, url: file.url }, message: '저장되었습니다.' }
}

function remove(call: Call): Row {
  call.files.remove(document(call).key)
  return { message: '파일이 삭제되었습니다.' }
}

export const orderDocumentRoutes: Route[] = [
  {
    on: 'GET /getOrderImage/:orderId',
    run: (call) => ({ data: { images: call.files.list(kind, call.input.order_id).map(shown) } }),
  },
  { on: 'POST /orderImageUpload/:orderId', run: upload },
  { on: 'POST /orderImageDelete', run: remove },
  { on: 'PUT /orderImageUpdate', run: change },
]
