import type { ConfirmCardRequest } from '@bridge/index'
import { mdiHelpCircleOutline, mdiPower, mdiUpdate } from '@mdi/js'

export interface Question {
  title: string
  message: string
  detail: string
  /** Path data on a 24 by 24 ground. */
  icon: string
  /** In display order: the main button (index 0) is last. */
  buttons: { label: string; index: number }[]
  defaultId: number
  cancelId: number
  versions: { from: string; to: string } | null
}

const icons: Record<string, string> = { update: mdiUpdate, quit: mdiPower }

/** The card's content for a host request; null if there is no question. */
export function readQuestion(asked: Partial<ConfirmCardRequest> | null): Question | null {
  if (!asked?.message) return null
  const labels = Array.isArray(asked.buttons) && asked.buttons.length > 0 ? asked.buttons : ['확인']
  const { currentVersion: from, nextVersion: to } = asked
  const indexOr = (value: unknown, otherwise: number) =>
    Number.isInteger(value) ? (value as number) : otherwise
  return {
    title: asked.title ?? '',
    message: asked.message,
    detail: asked.detail ?? '',
    icon: icons[asked.icon ?? ''] ?? mdiHelpCircleOutline,
    buttons: labels.map((label, index) => ({ label, index })).reverse(),
    defaultId: indexOr(asked.defaultId, 0),
    cancelId: indexOr(asked.cancelId, labels.length - 1),
    versions: from && to ? { from, to } : null,
  }
}
