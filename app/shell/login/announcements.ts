import type { Announcement } from '@bridge/server'
import { watch } from 'vue'
import { $dialog, ask, dialogRequests, escapeHtml, takeParkedAppUpdate, type AppUpdate } from '@/core'
import { findUpdateAnnouncement, parseReleaseNotes } from '../release-notes'
import { tones } from '../theme/tones'

/** The operator's announcements. A failure shows no message. */
async function loadAnnouncements(type: 'info' | 'update', limit: number): Promise<Announcement[]> {
  const options = { timeout: 10_000, silent: true }
  return (await ask('GET /announcements', { page: 1, limit, type }, options)).data.announcements
}

/** Shows the newest announcement. If the user is signing in or another dialog is open, it waits until that is done. */
export async function showAnnouncement(isWanted: () => boolean, isSigningIn: () => boolean): Promise<void> {
  try {
    const [notice] = await loadAnnouncements('info', 1)
    if (!notice || !isWanted()) return
    await until(() => !isSigningIn() && !dialogRequests.length)
    const options = { closeOnBackdrop: false }
    await $dialog.alert('info', notice.title || '공지사항', notice.content, options)
  } catch (error) {
    console.error('[공지사항] 로드 실패:', (error as Error).message)
  }
}

const until = (holds: () => boolean) =>
  new Promise<void>((resolve) => {
    if (holds()) return resolve()
    const stop = watch(holds, (now) => {
      if (!now) return
      stop()
      resolve()
    })
  })

/** After a program update: shows the new version and its release notes. Resolves when the dialog closes. */
export async function showUpdateNotice(): Promise<void> {
  const update = takeParkedAppUpdate()
  if (!update) return
  let notes: Announcement | undefined
  try {
    notes = findUpdateAnnouncement(await loadAnnouncements('update', 20), update.currentVersion)
  } catch (error) {
    console.error('[업데이트 안내] 공지 로드 실패:', (error as Error).message)
  }
  const html = updateNoticeHtml(update, notes)
  const options = { html, closeOnBackdrop: false }
  await $dialog.alert('info', notes?.title || '업데이트 완료', undefined, options)
}

function updateNoticeHtml({ previousVersion, currentVersion }: AppUpdate, notes?: Announcement): string {
  const [from, to] = [previousVersion, currentVersion].map(escapeHtml)
  const versions = `<p style="margin:0 0 var(--space-lg);color:var(--text-sub);font-size:var(--font-md)">v${from} → v${to}</p>`
  return versions + (notes ? updateNotesHtml(notes.content) : `v${to}(으)로 업데이트되었습니다.`)
}

/** Release notes as a list with category badges; text without categories keeps its lines. */
export function updateNotesHtml(content: string | undefined): string {
  const notes = parseReleaseNotes(content)
  if (!notes.some(({ category }) => category)) return escapeHtml(content).replace(/\r?\n/g, '<br>')
  const items = notes.map(({ category, text }) => {
    const { bg, fg } = tones.releaseNote[category ?? '']
    const badge = category
      ? `<span style="flex:none;min-width:40px;border-radius:var(--radius-pill);text-align:center;font-size:var(--font-xs);font-weight:var(--weight-heavy);line-height:1.7;background:${bg};color:${fg}">${category}</span>`
      : ''
    return `<li style="display:flex;gap:var(--space-md)">${badge}<span>${escapeHtml(text)}</span></li>`
  })
  return `<ul style="display:flex;flex-direction:column;gap:var(--space-sm);margin:0;padding:var(--space-md) var(--space-lg);border-radius:var(--radius-lg);background:var(--bg);color:var(--text-body);font-size:var(--font-md);line-height:1.5;text-align:left;list-style:none">${items.join('')}</ul>`
}
