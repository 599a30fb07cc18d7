import { accepts, bytes, list, optional } from './path'

/** An announcement of the operator to all companies. */
export interface Announcement {
  id?: number
  title?: string
  /** Of the type "update": release notes, one a line. */
  content?: string
  type?: string
  pinned?: boolean
  /** Only shows whether there is an attachment. */
  file_url?: string | null
  file_name?: string | null
  /** "YYYY-MM-DD HH:mm:ss" in Korea. */
  created_at?: string | null
}

interface AnnouncementForm {
  title: string
  content: string
  type: string
  pinned: boolean
  /** Deletes the stored attachment. */
  remove_file?: true
  file?: File
}

/** Attachments may have up to 500 MB. */
const form = { sends: 'form', isLarge: true } as const

export const announcementPaths = {
  /** Needs no login. */
  'GET /announcements': accepts<{ page: number; limit: number; type?: string; search?: string }>().returns({
    data: {
      announcements: list<Announcement>(),
      pagination: optional<{ total?: number; totalPages?: number }>(),
    },
  }),
  'POST /announcements': accepts<AnnouncementForm>(null, form).returns({ message: optional<string>() }),
  'PUT /announcements/:id': accepts<AnnouncementForm>(null, form)
    .returns({ message: optional<string>() })
    .edits(),
  'DELETE /announcements/:id': accepts().returns({ message: optional<string>() }),
  'GET /announcements/:id/download': accepts().returns(bytes()),
}
