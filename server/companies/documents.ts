/*
 * Keeps two kinds of company files: images, each in a named slot, and papers, listed under the
 * company. Uploads pass the check for presence and type before anything is stored or removed. A
 * new image replaces the one in its slot, whereas papers are added next to each other and deleted
 * singly by key.
 */
import { extname } from 'node:path'
import { refuse, type Call, type Route, type Row } from '../engine'

const slots = ['stamp', 'business_card']

/**
 * Accepts only the exact names in the list. A missing image_type becomes an empty string and is
 * refused like an unknown one.
 */
function slotOf(call: Call): string {
  const slot = String(call.input.image_type ?? '')
  return slots.includes(slot) ? slot : refuse(400, '알 수 없는 이미지 종류입니다.')
}

/** The first file of a request. Refuses other types, and requests without a file. */
export function uploadedFile(call: Call, types: RegExp, message: string) {
  const [file] = call.uploads
  if (!file) refuse(400, '파일을 선택해주세요.')
  return types.test(file.type) ? file : refuse(400, message)
}

function companyImage(call: Call): Row {
  // A slot without an image gives an empty address, not an error.
  return { data: { imageUrl: call.files.list('company image', slotOf(call))[0]?.url ?? '' } }
}

function uploadImage(call: Call): Row {
  const slot = slotOf(call)
  const file = uploadedFile(call, /^image\/(png|jpeg)$/, 'JPG, PNG 파일만 업로드 가능합니다.')
  // Runs after both checks, so a refused upload leaves the old image in place. Clearing the slot
  // first matters because companyImage shows the first file it finds there.
  call.files.removeAll('company image', slot)
  const { url } = call.files.store(file, { kind: 'company image', owner: slot })
  return { data: { imageUrl: url }, message: '이미지가 업로드되었습니다.' }
}

function removeImage(call: Call): Row {
  call.files.removeAll('company image', slotOf(call))
  return { message: '이미지가 삭제되었습니다.' }
}

/** Company documents for claims of assistive devices. */
function listDocuments(call: Call): Row {
  // The file type comes from the name, not from the content: "Plan.PDF" gives "pdf", and a name
  // without an extension gives an empty string.
  const data = call.files.list('company paper', call.company).map(({ key, name, url, size }) => ({
    key,
    original_name: name,
    fileName: name,
    file_type: extname(name).slice(1).toLowerCase(),
    url,
    size,
  }))
  return { data }
}

function uploadDocument(call: Call): Row {
  const file = uploadedFile(
    call,
    /^(image\/(png|jpeg)|application\/pdf)$/,
    'JPG, PNG, PDF 파일만 업로드 가능합니다.',
  )
  call.files.store(file, { kind: 'company paper', owner: call.company })
  return { message: '문서가 업로드되었습니다.' }
}

function removeDocument(call: Call): Row {
  const paper = call.files.get(call.input.key)
  // The key comes from the request and could belong to a file of another kind, such as a company
  // image. The check keeps this route to papers, and an unknown key gets the same answer.
  if (paper?.kind !== 'company paper') refuse(404, '문서를 찾을 수 없습니다.')
  call.files.remove(paper.key)
  return { message: '문서가 삭제되었습니다.' }
}

export const companyDocumentRoutes: Route[] = [
  { on: 'GET /getCompanyImage/:companykey/:imageType', run: companyImage },
  { on: 'POST /uploadCompanyImage', run: uploadImage, for: 'administrators' },
  { on: 'DELETE /deleteCompanyImage/:companykey/:imageType', run: removeImage, for: 'administrators' },
  { on: 'GET /getAssistiveDocuments/:companykey', run: listDocuments },
  { on: 'POST /uploadAssistiveDocument', run: uploadDocument, for: 'administrators' },
  { on: 'POST /deleteAssistiveDocument', run: removeDocument, for: 'administrators' },
]
