/*
 * Sorts the rows of the assistive board into groups and derives its lists, hints and age counts
 * from them. `groupRows` places each row once, by its claim stage and deposit state; `listRows`
 * and `hintsOf` then work on that result. `ofFlow` and `agesOf` take plain rows instead. Rows
 * whose claim has not been read stay in a group of their own and are left out of hints and ages.
 */
import { daysBetween } from '@/core/text/days'
import { isDepositPaid, type DepositState } from '../deposits'
import { DONE, NOT_ENTERED } from '../../board/board-row'
import type { AssistiveRow } from './rows'

/** The tabs of the board. A claim in any other stage is listed only under "전체". */
export const ASSISTIVE_CLAIM_STAGES = [
  { key: 'wait', label: '대기', colour: NOT_ENTERED, stages: [NOT_ENTERED] },
  { key: 'saved', label: '청구정보저장', colour: '청구정보저장', stages: ['청구정보저장'] },
  {
    key: 'registered',
    label: '청구등록',
    colour: '청구등록',
    stages: ['청구등록', '서류준비', '서류전송'],
  },
  { key: 'done', label: DONE, colour: DONE, stages: [DONE] },
  { key: 'paid', label: '입금완료', colour: '입금완료', stages: [] },
] as const
export type StageKey = (typeof ASSISTIVE_CLAIM_STAGES)[number]['key']

const FLOW = '청구정보저장 → 청구등록 → 청구완료'
export const ASSISTIVE_FLOWS = [
  { key: 'normal', label: '일반', title: `기초가 아닌 수급자 — ${FLOW}` },
  { key: 'basic', label: '기초', title: `기초 수급자 — ${FLOW}` },
] as const
export type Flow = (typeof ASSISTIVE_FLOWS)[number]['key']

/**
 * Any type other than "기초" falls under "normal", also the empty one of an unread order.
 */
export const ofFlow = (rows: readonly AssistiveRow[], flow: Flow) =>
  rows.filter(({ patientType }) => (patientType === '기초') === (flow === 'basic'))

/** "other" for a stage that the board has no tab for, "unknown" for a claim that could not be read. */
type Group = StageKey | 'other' | 'unknown'
/**
 * The paid test must come before the search for a tab: the "paid" tab has no stages, and a paid
 * claim still has the stage `DONE`, so it would land under "done".
 */
function groupOf({ stage }: AssistiveRow, deposit: DepositState): Group {
  if (!stage) return 'unknown'
  if (stage === DONE && isDepositPaid(deposit)) return 'paid'
  const tab = ASSISTIVE_CLAIM_STAGES.find(({ stages }) => (stages as readonly string[]).includes(stage))
  return tab?.key ?? 'other'
}

/**
 * The order of the full list. Each `Group` must be named here, since `groupRows` creates its
 * arrays from this list and would fail on a missing one.
 */
const GROUPS = ['wait', 'saved', 'registered', 'other', 'done', 'paid', 'unknown'] as const
export function groupRows(
  rows: readonly AssistiveRow[],
  depositOf: (row: AssistiveRow) => DepositState,
): Record<Group, readonly AssistiveRow[]> {
  const groups = Object.fromEntries(GROUPS.map((key) => [key, [] as AssistiveRow[]])) as Record<
    Group,
    AssistiveRow[]
  >
  for (const row of rows) groups[groupOf(row, depositOf(row))].push(row)
  return groups
}
/**
 * An empty stage gives all groups one after another.
 */
export const listRows = (groups: Record<Group, readonly AssistiveRow[]>, stage: StageKey | '') =>
  stage ? groups[stage] : GROUPS.flatMap((key) => groups[key])

/**
 * The order of the keys is the priority: `hintsOf` shows the first two that have claims.
 */
const HINTS = {
  registered: ['청구등록까지 끝난 ', '은 공단 결과 확인 후 청구완료만 남았습니다. '],
  saved: ['청구정보만 저장된 ', '은 청구등록이 다음 단계입니다. '],
  wait: ['청구정보가 없는 ', '은 청구정보 입력부터 시작합니다. '],
  other: ['환자등록·위임 단계에 있는 ', '은 주문서에서 다음 단계를 확인합니다. '],
} as const

/** The next tasks, at most two. */
export function hintsOf(groups: Record<Group, readonly AssistiveRow[]>) {
  const open = (Object.keys(HINTS) as (keyof typeof HINTS)[]).filter((key) => groups[key].length)
  const done = groups.done.length + groups.paid.length
  // With nothing open and nothing completed the result is an empty list, so no completion is
  // announced for an empty board.
  if (!open.length && done) return [{ before: '', count: done, after: '이 모두 청구완료입니다. ' }]
  return open
    .slice(0, 2)
    .map((key) => ({ before: HINTS[key][0], count: groups[key].length, after: HINTS[key][1] }))
}

/** Orders without a completed claim, counted by age in days. */
export function agesOf(rows: readonly AssistiveRow[], today: string) {
  // An order without a usable date gives NaN, which fails every comparison and is not counted.
  const ages = rows
    .filter(({ stage }) => stage && stage !== DONE)
    .map(({ orderedOn }) => daysBetween(orderedOn, today))
  const over = (days: number) => ages.filter((age) => age >= days).length
  // `soon` is 7 to 29 days. Ages of 3, 10 and 40 days give over(7) = 2 and over(30) = 1, so `soon`
  // is 1. `over30` includes those in `over90`.
  return { over30: over(30), over90: over(90), soon: over(7) - over(30) }
}
