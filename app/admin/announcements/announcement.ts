/*
 * Defines the announcement types and turns stored announcements into what the list and the form
 * show. Release notes pass through in both directions: `noteLines` splits the stored text into
 * editable changes, and `notesText` joins them again. Apart from `readAnnouncements`, which
 * collects the pages from the server, the functions just compute a result from their arguments,
 * with the clock as a default in `isNew`.
 */
import type { Announcement } from '@bridge/server'
import { mdiBellRingOutline, mdiEyeOffOutline, mdiUpdate } from '@mdi/js'
import { ask, timeOfServer } from '@/core'
import { dayOf } from '@/core/text/days'
import { fetchAllPages } from '@/core/http/limiter'
import {
  parseReleaseNotes,
  serializeReleaseNotes,
  type ReleaseNote,
  type ReleaseNoteCategory,
} from '@/shell/release-notes'

/** When the login page shows an announcement. This depends on its type. */
const popups = {
  every: {
    label: '로그인 팝업',
    hint: '로그인 화면을 열 때마다 팝업으로 뜹니다. 가장 최근 공지 1건만 뜨므로, 새 공지를 올리면 이전 공지는 더 이상 뜨지 않습니다.',
    tone: 'brand',
    icon: mdiBellRingOutline,
  },
  afterUpdate: {
    label: '업데이트 후 1회',
    hint: '데스크탑 앱이 업데이트된 직후 첫 로그인 화면에서 한 번만 팝업으로 뜹니다.',
    tone: 'green',
    icon: mdiUpdate,
  },
  none: {
    label: '목록만',
    hint: '공지사항 화면에만 보이고 로그인 화면 팝업은 뜨지 않습니다.',
    tone: 'slate',
    icon: mdiEyeOffOutline,
  },
} as const

/** In display order. */
export const ANNOUNCEMENT_TYPES = [
  { value: 'info', label: '공지', popup: popups.every, description: '모든 유저가 꼭 봐야 하는 소식' },
  {
    value: 'update',
    label: '업데이트',
    popup: popups.afterUpdate,
    description: '새 버전의 변경 사항 안내',
  },
  { value: 'inspection', label: '점검', popup: popups.none, description: '서버 점검·작업 일정' },
  { value: 'emergency', label: '긴급', popup: popups.none, description: '장애 등 급히 알릴 내용' },
  { value: 'event', label: '이벤트', popup: popups.none, description: '행사·프로모션 소식' },
  { value: 'notice', label: '안내', popup: popups.none, description: '사용법 등 참고 안내' },
] as const

/**
 * An unknown type is shown as its raw value, a missing one as empty text.
 */
export const typeLabel = (type: string | undefined): string =>
  ANNOUNCEMENT_TYPES.find(({ value }) => value === type)?.label ?? type ?? ''

/** The first line with text. */
export const previewOf = (content: string | undefined): string =>
  (content ?? '')
    .split('\n')
    .map((line) => line.trim())
    .find(Boolean) ?? ''

/** "안내.PDF" → ".pdf" */
export const extensionOf = (name: string): string => `.${name.split('.').pop()!.toLowerCase()}`

/**
 * Exactly 24 hours is no longer new. A time slightly ahead of this computer's clock gives a
 * negative age and counts as new.
 */
export const isNew = (time: string | null | undefined, now = Date.now()): boolean =>
  !!time && now - timeOfServer(time) < 24 * 60 * 60 * 1000

/** "2026년 3월 5일" */
export function longDate(time: string | null | undefined): string {
  // `Number` drops leading zeros, so "2026-03-05" becomes 3월 5일. Empty text splits into a single
  // part, which leaves `day` undefined and leads to the dash.
  const [year, month, day] = dayOf(time).split('-').map(Number)
  return day ? `${year}년 ${month}월 ${day}일` : '-'
}

/** The login page finds the notes of a version by their title: "v2.3.8 업데이트 안내", but not "v2.3" or "1.2.3.4". */
export const hasVersion = (title: string): boolean => /(?:^|[^\d.])v?\d+\.\d+\.\d+(?!\d|\.\d)/i.test(title)

/** One change in the release notes, as edited in the form. */
export interface NoteLine {
  category: ReleaseNoteCategory
  text: string
}

/**
 * A line added by hand starts as '신규', whereas parsed text without a category becomes '개선' in
 * `noteLines`.
 */
export const noteLine = (category: ReleaseNoteCategory = '신규', text = ''): NoteLine => ({
  category,
  text,
})

/** Turns text into changes, one per line. */
export function noteLines(content: string): NoteLine[] {
  const lines = parseReleaseNotes(content).map(({ category = '개선', text }: ReleaseNote) =>
    noteLine(category, text),
  )
  // The result is never empty, so there is always a line to type in.
  return lines.length ? lines : [noteLine()]
}

export const notesText = (notes: readonly NoteLine[]): string => serializeReleaseNotes(notes)

/** "1.5 KB" */
export function fileSizeText(bytes: number): string {
  // Each unit is 2^10 times the one before: 1536 has a log2 of about 10.6, which gives power 1 and
  // "1.5 KB". Zero is handled apart because its logarithm is -Infinity, and the limit of 3 keeps
  // larger sizes in GB.
  const power = bytes ? Math.min(3, Math.floor(Math.log2(bytes) / 10)) : 0
  return `${Math.round((bytes / 1024 ** power) * 10) / 10} ${['B', 'KB', 'MB', 'GB'][power]}`
}

/** All announcements, as stored now. */
export const readAnnouncements = (request: object): Promise<Announcement[]> =>
  fetchAllPages(
    async (page) => {
      const { announcements, pagination } = (await ask('GET /announcements', { page, limit: 100 }, request))
        .data
      // Without `pagination` in the reply, both totals are undefined.
      return { rows: announcements, totalPages: pagination?.totalPages, totalItems: pagination?.total }
    },
    ({ id }) => id,
  )
