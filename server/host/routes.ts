import { refuse, type Call, type Route, type Row } from '../engine'

/** Files without an upload path of their own. */
function storeFiles(call: Call): Row {
  if (!call.uploads.length) refuse(400, '파일을 선택해주세요.')
  const files = call.uploads.map((file) => call.files.store(file, { kind: 'upload', owner: call.user.num }))
  return {
    data: files.map(({ key, url, name }) => ({ key, url, fileName: name })),
    message: '업로드되었습니다.',
  }
}

/** Requests that the desktop program sends by itself. */
export const hostRoutes: Route[] = [
  // The automation sends its log without a session. It may contain patients' names, so it is not stored.
  { on: 'POST /crawler-log', answer: {}, for: 'everybody' },
  { on: 'POST /logCrawlingSkipped', answer: {} },
  { on: 'POST /documents/upload', run: storeFiles },
  { on: 'POST /files/upload', run: storeFiles },
  { on: 'POST /attachments/upload', run: storeFiles },
]
