import { refuse, type Call, type Route, type Row } from '../engine'

/** Files that no screen has a path of its own for. */
function keep(call: Call): Row {
  if (!call.uploads.length) refuse(400, '파일을 선택해주세요.')
  const files = call.uploads.map((file) => call.files.store(file, { kind: 'upload', owner: call.user.num }))
  return {
    data: files.map(({ key, url, name }) => ({ key, url, fileName: name })),
    message: '업로드되었습니다.',
  }
}

/** What the desktop program sends by itself. */
export const hostRoutes: Route[] = [
  // The scripts stream their log without a session. It may name patients, so nothing of it is kept.
  { on: 'POST /crawler-log', answer: {}, for: 'everybody' },
  { on: 'POST /logCrawlingSkipped', answer: {} },
  { on: 'POST /documents/upload', run: keep },
  { on: 'POST /files/upload', run: keep },
  { on: 'POST /attachments/upload', run: keep },
]
