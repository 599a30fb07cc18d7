import { $dialog, escapeHtml } from '@/core'
import { textOf } from './order-record'

/** A tag distinguishes customers with the same name. Only screens show it, not contracts and claims. */
export const NAME_TAG_MAX_LENGTH = 10
export const TAG_HINT = '동명이인 구분 (예: A). 화면에만 홍길동(A)로 보이고, 문서와 청구에는 이름만 나갑니다.'
/** A name that includes a tag: 김철수A, 김철수 (B2). */
const NAME_TAG_PATTERN = /^([가-힣]{2,})\s*\(?([A-Za-z0-9]{1,2})\)?$/

export const normalizeNameTag = (value: unknown): string =>
  String(value ?? '')
    .replace(/\s+/g, '')
    .toUpperCase()
    .slice(0, NAME_TAG_MAX_LENGTH)

export function splitNameTag(value: unknown): { name: string; tag: string } | null {
  const match = NAME_TAG_PATTERN.exec(textOf(value))
  return match && { name: match[1], tag: match[2].toUpperCase() }
}

export function formatNameWithTag(name: unknown, tag: unknown): string {
  const [shown, short] = [textOf(name), normalizeNameTag(tag)]
  return shown && short ? `${shown}(${short})` : shown
}

/** Offers to move a tag from the name to its own field. Returns whether it was moved. */
export async function promptNameTagSplit(
  customer: { name?: string; name_tag?: string } | null,
): Promise<boolean> {
  const split = customer && !normalizeNameTag(customer.name_tag) && splitNameTag(customer.name)
  if (!customer || !split) return false
  const bold = (text: string) => `<b>${escapeHtml(text)}</b>`
  const answer = await $dialog.confirm({
    kind: 'question',
    title: '동명이인 구분으로 옮길까요?',
    html:
      `「${escapeHtml(customer.name)}」의 ${bold(split.tag)}를 구분 칸으로 옮깁니다.<br>` +
      `화면에는 ${bold(formatNameWithTag(split.name, split.tag))}로 보이고, 계약서·청구·공단에는 ${bold(split.name)}만 나갑니다.`,
    ok: '옮기기',
    cancel: '그대로 두기',
  })
  if (answer !== 'ok') return false
  Object.assign(customer, { name: split.name, name_tag: split.tag })
  return true
}

/** For the name's `blur` event. Doesn't ask if the user clicks a button, because the dialog would swallow the click. */
export function offerNameTagSplit(event: FocusEvent, customer: { name?: string; name_tag?: string }): void {
  if (!(event.relatedTarget instanceof HTMLButtonElement)) void promptNameTagSplit(customer)
}
