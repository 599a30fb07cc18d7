/*
 * Turns the known facts about a claim into one card with a tone, a title, text lines and a badge.
 * The cases are tried in a fixed order, and the first that applies wins: a running step, a
 * finished claim, an earlier attempt to send, and last the current step with its warnings. Only
 * that last case collects warnings, adds up their counts for the badge and sorts them by earlier
 * rejections. Goods without a claim are also reported on finished and accepted claims.
 */
import type { ClaimFinding } from '../checks/consistency'
import { missingDocuments, type TypedDocument } from '../checks/documents'
import { LOOK_FIRST } from '../run/claim-log'
import type { SentState } from '../run/sent-before'
import { currentStep, type ClaimState, type ClaimStep } from './steps'

/** A rejection by the insurer. */
export interface Reject {
  category?: string | null
  reason?: string | null
}

export interface GuideFacts {
  steps: readonly ClaimStep[]
  state: ClaimState
  isRunning: boolean
  /** An earlier attempt to send the claim that its stage does not show. */
  sent?: SentState
  /** Unresolved ones only. */
  rejects: readonly Reject[]
  documents: readonly (TypedDocument & { name: string })[]
  missingFields: readonly string[]
  findings: readonly ClaimFinding[]
}

interface GuideLine {
  text: string
  warn: boolean
  category?: string | null
}
export interface ClaimGuide {
  tone: 'busy' | 'done' | 'info' | 'warn'
  title: string
  lines: GuideLine[]
  badge: string | null
}

/**
 * These objects are shared by all calls, so a caller must not change them; withUnclaimed builds a
 * new guide instead of adding to the lines here.
 */
const SENT: Record<SentState, ClaimGuide> = {
  sending: {
    tone: 'busy',
    title: '공단에 보내는 중',
    lines: [{ text: '다른 컴퓨터에서 이 청구를 보내고 있습니다.', warn: false }],
    badge: '진행 중',
  },
  unknown: {
    tone: 'warn',
    title: '접수 여부를 확인하세요',
    lines: [{ text: `접수 여부 모름 — ${LOOK_FIRST}`, warn: true }],
    badge: '확인 필요',
  },
  accepted: {
    tone: 'done',
    title: '공단 접수 확인됨',
    lines: [{ text: '이미 공단에 보낸 청구입니다. 다시 청구하지 마세요.', warn: false }],
    badge: '접수됨',
  },
}

/**
 * Zero and negative counts give an empty text, so callers can subtract the number shown without a
 * check: 3 files with 2 shown give " 외 1건", 1 file gives 1 - 2 = -1 and nothing.
 */
const more = (count: number) => (count > 0 ? ` 외 ${count}건` : '')
const plain = (text: string): GuideLine => ({ text, warn: false })

/** The insurer has the order's claims, but goods or devices without a claim remain. */
function withUnclaimed(guide: ClaimGuide, unclaimed: readonly ClaimFinding[]): ClaimGuide {
  if (!unclaimed.length) return guide
  const lines = [...guide.lines, ...unclaimed.map(({ text }) => ({ text, warn: true }))]
  return { ...guide, tone: 'warn', lines, badge: `확인 필요 ${unclaimed.length}건` }
}

/** The next step, with warnings about missing and inconsistent data. */
export function claimGuide(facts: GuideFacts): ClaimGuide {
  const { steps, state, isRunning, rejects, documents, missingFields } = facts
  const unclaimed = facts.findings.filter(({ isUnclaimed }) => isUnclaimed)
  // isUnclaimed is optional, so a finding without it counts as an inconsistency. These are dropped
  // once the claim is finished or was sent before.
  const findings = facts.findings.filter(({ isUnclaimed }) => !isUnclaimed)
  const step = currentStep(steps)
  if (isRunning) {
    return {
      tone: 'busy',
      title: `${step?.label ?? '청구'} 진행 중`,
      lines: [plain('크롬 창에서 공단 화면을 확인하세요. 창을 닫으면 잠시 후 중단됩니다.')],
      badge: '진행 중',
    }
  }
  if (!step) {
    const title = state.count ? `${state.count}차 청구 완료` : '청구 완료'
    const lines = [plain('모든 단계가 끝났습니다.')]
    return withUnclaimed({ tone: 'done', title, lines, badge: '완료' }, unclaimed)
  }

  // This comes after the check for a finished claim, so a leftover record of an attempt cannot
  // hide that the claim is complete.
  if (facts.sent)
    return facts.sent === 'accepted' ? withUnclaimed(SENT.accepted, unclaimed) : SENT[facts.sent]

  const lines = [plain(step.hint)]
  // Counts problems, not lines: one line about 4 empty fields adds 4.
  let count = 0
  const warn = (text: string, found: number, category?: string | null) => {
    lines.push({ text, warn: true, category })
    count += found
  }

  if (rejects.length) {
    const [{ category, reason }] = rejects
    const kind = `지난 반려(${category || '기타'})${more(rejects.length - 1)}`
    warn(`${kind}: ${reason || '사유 미기록'} — 보완 후 진행하세요.`, rejects.length)
  }
  // With no file checked, the warning adds 0 if the step has required documents, because the
  // missing types are counted below. Two missing types thus give a badge of 2, not 3.
  if (step.usesFiles) {
    const names = documents.filter(({ selected }) => selected).map(({ name }) => name)
    if (names.length)
      lines.push(
        plain(`첨부 예정 ${names.length}건 · ${names.slice(0, 2).join(', ')}${more(names.length - 2)}`),
      )
    else
      warn(
        '체크한 서류가 없습니다 — 이대로 진행하면 서류 없이 등록됩니다.',
        step.requiredDocs ? 0 : 1,
        '서류미비',
      )
  }
  const missing = step.requiredDocs
    ? missingDocuments(step.requiredDocs, documents, Boolean(step.usesFiles))
    : []
  if (missing.length)
    warn(`필수 서류 유형 ${missing.length}건 미충족 · ${missing.join(' · ')}`, missing.length, '서류미비')
  if (missingFields.length) {
    const shown = missingFields.slice(0, 3).join(', ') + more(missingFields.length - 3)
    warn(`비어 있는 청구 정보 ${missingFields.length}건 · ${shown}`, missingFields.length)
  }
  for (const { text } of unclaimed) warn(text, 1)
  // Rejections without a category are left out, so they match no finding and move no line.
  const rejected = new Set(rejects.map(({ category }) => category).filter(Boolean))
  if (findings.length) {
    // Only one finding is quoted: the first whose category was rejected before, otherwise the
    // first of all. The rest appear as a number.
    const again = findings.find(({ rejectCategory }) => rejectCategory && rejected.has(rejectCategory))
    const { text } = again ?? findings[0]
    const found = `값이 어긋난 항목 ${findings.length}건 · ${text}${more(findings.length - 1)}`
    warn(again ? `지난 반려와 같은 유형 — ${found}` : found, findings.length, again?.rejectCategory)
  }

  // Warnings of a category that was rejected before follow directly after the rejection.
  const isKnown = ({ category }: GuideLine) => Boolean(category && rejected.has(category))
  // The first two lines are the hint and, if there are rejections, the newest line about them.
  // Both keep their place, so the rejection has to be added before any other warning.
  const rest = lines.slice(2)
  const sorted = rejects.length
    ? [...lines.slice(0, 2), ...rest.filter(isKnown), ...rest.filter((line) => !isKnown(line))]
    : lines
  const isWarning = lines.some((line) => line.warn)
  // The badge shows at least 1 when a warning added 0. For example, 2 rejections, 4 empty fields,
  // 1 unclaimed item and 2 inconsistencies give 9.
  return {
    tone: isWarning ? 'warn' : 'info',
    title: `${step.label} 차례입니다`,
    lines: sorted,
    badge: isWarning ? `확인 필요 ${Math.max(count, 1)}건` : null,
  }
}
