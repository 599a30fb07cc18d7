/*
 * Serves announcements with at most one attachment each: a paged list, saving, removal and
 * download. The text lives in the `announcements` table, while the file lies in the file store
 * under the kind `announcement` and the record's id. The record also holds the file's key and
 * name, so saving has to update both places together.
 */
import { refuse, Reply, type Call, type Route, type Row, type Tables } from '../engine'

export const announcementTables: Tables = {
  announcements: {
    shared: true,
    columns: { type: 'text', pinned: 'integer', title: 'text' },
    defaults: { pinned: 0, file_url: '', file_name: '' },
  },
}

/** A storage key opens its file without a session, so replies contain the download path, which needs one. */
const withDownloadPath = (row: Row): Row => ({
  ...row,
  file_url: row.file_url ? `/api/announcements/${row.id}/download` : '',
})

/**
 * A missing, zero or unreadable limit becomes 10, and 500 is cut to 100. Page 3 with limit 10
 * skips 20 rows; 21 matches give 3 pages, and no matches still give 1.
 */
function list({ allRecords, input }: Call): Row {
  const limit = Math.min(Number(input.limit) || 10, 100)
  const page = Math.max(Number(input.page) || 1, 1)
  const where = { type: input.type || undefined }
  const search = { text: input.search, in: ['title', 'content'] }
  // The login screen requests one announcement: the latest, not an old pinned one.
  const sort = limit === 1 ? 'id desc' : 'pinned desc, id desc'
  const total = allRecords.count('announcements', where, search)
  return {
    data: {
      announcements: allRecords
        .list('announcements', where, { sort, search, limit, offset: (page - 1) * limit })
        .map(withDownloadPath),
      pagination: { total, totalPages: Math.max(1, Math.ceil(total / limit)), page, limit },
    },
  }
}

/**
 * Handles both creating and changing: an `id` in the input selects the change, and an unknown one
 * is refused before anything is written.
 */
function save(call: Call): Row {
  const { allRecords, input, files } = call
  const { title, content = '', type = 'info', pinned } = input
  if (!String(title ?? '').trim()) refuse(400, '제목을 입력해주세요.')
  // Form fields arrive as text, and the text "false" would be truthy, so only the listed values
  // pin an announcement.
  const values: Row = { title, content, type, pinned: [true, 'true', 1, '1'].includes(pinned) }
  const before = input.id ? allRecords.get('announcements', input.id) : undefined
  if (input.id && !before) refuse(404, '공지사항을 찾을 수 없습니다.')
  // The writer is set only on creation, so a later change by someone else keeps the first name.
  const row = before
    ? allRecords.change('announcements', before.id, values)!
    : allRecords.add('announcements', { ...values, writer: call.user.name })
  const [file] = call.uploads
  // Without a new file or a removal request the attachment stays untouched. Only the first upload
  // is used.
  if (file || input.remove_file === 'true') {
    // Old files go first; after `store`, this call would delete the new one too, as both share
    // kind and owner.
    files.removeAll('announcement', row.id)
    // If the file is only removed, `kept` is undefined and both columns become blank, which also
    // empties the download path in the list.
    const kept = file && files.store(file, { kind: 'announcement', owner: row.id })
    const attachment = { file_url: kept ? kept.key : '', file_name: kept ? kept.name : '' }
    allRecords.change('announcements', row.id, attachment)
  }
  return {
    message: before ? '공지사항이 수정되었습니다.' : '공지사항이 등록되었습니다.',
    data: { id: row.id },
  }
}

function remove({ allRecords, files, input }: Call): Row {
  // The record goes first, so an unknown id is refused before any files are touched.
  if (!allRecords.remove('announcements', { id: Number(input.id) }))
    refuse(404, '공지사항을 찾을 수 없습니다.')
  files.removeAll('announcement', input.id)
  return { message: '공지사항이 삭제되었습니다.' }
}

/**
 * Finds the file by its owner in the file store, not through the record's `file_url`.
 */
function download({ allRecords, files, input }: Call): Reply {
  const [file] = files.of(allRecords).list('announcement', input.id)
  if (!file) refuse(404, '첨부 파일이 없습니다.')
  return new Reply(null, { path: files.pathOf(file.key), type: file.type, name: file.name })
}

/**
 * Reading the list is open to everybody because the login screen shows it before anyone has signed
 * in.
 */
export const announcementRoutes: Route[] = [
  { on: 'GET /announcements', run: list, for: 'everybody' },
  { on: 'POST /announcements', run: save, for: 'operator' },
  { on: 'PUT /announcements/:id', run: save, for: 'operator' },
  { on: 'DELETE /announcements/:id', run: remove, for: 'operator' },
  { on: 'GET /announcements/:id/download', run: download },
]
