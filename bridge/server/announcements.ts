import { bytes, list, maybe, takes } from './path'

/** What the operator tells all companies. */
export interface Announcement {
  id?: number
  title?: string
  /** Of the type "update": release notes, one a line. */
  content?: string
  type?: string
  pinned?: boolean | number | string
  /** Only whether there is one counts. */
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
  /** The stored attachment goes, and none takes its place. */
  remove_file?: true
  file?: File
}

/** An attachment may have 500 MB. */
const form = { sends: 'form', isLarge: true } as const

export const announcementPaths = {
  /** Also for who has not signed in. */
  'GET /announcements': takes<{ page: number; limit: number; type?: string; search?: string }>().gives({
    data: {
      announcements: list<Announcement>(),
      pagination: maybe<{ total?: number; totalPages?: number }>(),
    },
  }),
  'POST /announcements': takes<AnnouncementForm>(null, form).gives({ message: maybe<string>() }),
  'PUT /announcements/:id': takes<AnnouncementForm>(null, form).gives({ message: maybe<string>() }),
  'DELETE /announcements/:id': takes().gives({ message: maybe<string>() }),
  'GET /announcements/:id/download': takes().gives(bytes()),
}
