/*
 * Sorts diabetes orders into the tabs of the board and derives its counts, hints and recipient
 * filter from them. The stage table drives both steps: groupRows looks up the tab of each row's
 * stage in it, and listRows joins the groups in its order. The functions keep no state and leave
 * the rows they get unchanged, so a caller can run them again whenever the orders change.
 */
import { addDays } from '@/core/text/days'
import type { ToneName } from '@/shell/theme'
import { DONE, NOT_ENTERED } from '../../board/board-row'
import type { DiabetesRow } from './rows'

/** The tabs of the board. A claim in any other stage is not listed. */
interface Stage {
  key: StageKey
  label: string
  /** The stage whose colour the tab has. */
  colour: string
  stages: readonly string[]
}
type StageKey = 'wait' | 'saved' | 'pending' | 'done'
export const DIABETES_BOARD_STAGES: readonly Stage[] = [
  { key: 'wait', label: '미입력', colour: '미입력', stages: [NOT_ENTERED] },
  { key: 'saved', label: '청구정보저장', colour: '청구정보저장', stages: ['청구정보저장'] },
  {
    key: 'pending',
    label: '청구대기',
    colour: '위임내역등록',
    stages: ['환자등록', '위임내역등록', '청구등록', '서류준비', '서류전송'],
  },
  { key: 'done', label: '청구완료', colour: '청구완료', stages: [DONE] },
]
export type BoardTab = StageKey | 'failed' | ''

export const DIABETES_RECIPIENT_FILTERS = [
  { key: 'all', label: '전체', title: '모든 수급자' },
  { key: 'normal', label: '일반', title: '기초수급자·의료급여가 아닌 수급자' },
  { key: 'basic', label: '기초', title: '기초수급자·의료급여' },
] as const
export type RecipientFilter = (typeof DIABETES_RECIPIENT_FILTERS)[number]['key']

/**
 * An empty type, as in an order whose claims have not been read, counts as normal, and so does
 * 차상위.
 */
const diabetesRecipientGroup = ({ patientType }: Pick<DiabetesRow, 'patientType'>) =>
  patientType === '기초' || patientType === '의료급여' ? 'basic' : 'normal'

export const filterRows = (rows: readonly DiabetesRow[], recipient: RecipientFilter) =>
  recipient === 'all' ? rows : rows.filter((row) => diabetesRecipientGroup(row) === recipient)

/**
 * The reverse of the table, from stage to tab. A stage has to stay in one tab only, since a second
 * entry would replace the first here.
 */
const keyOfStage = new Map<string, StageKey>(
  DIABETES_BOARD_STAGES.flatMap(({ key, stages }) => stages.map((stage) => [stage, key] as const)),
)

type StageGroups = Record<StageKey | 'unknown', readonly DiabetesRow[]>
export function groupRows(rows: readonly DiabetesRow[]): StageGroups {
  const groups = {
    wait: [],
    saved: [],
    pending: [],
    done: [],
    unknown: [],
  } as Record<keyof StageGroups, DiabetesRow[]>
  for (const row of rows) {
    // A row without a stage goes to `unknown`. A stage that no tab has, such as 보류, gives
    // undefined, and the row is left out of all groups.
    const key = row.stage ? keyOfStage.get(row.stage) : 'unknown'
    if (key) groups[key].push(row)
  }
  return groups
}

/** Without a tab: by stage, followed by orders whose claims have not been read. */
export function listRows(groups: StageGroups, tab: BoardTab): readonly DiabetesRow[] {
  // Failures are not a stage, so the groups have no such key and the lookup below would give
  // undefined.
  if (tab === 'failed') return []
  if (tab) return groups[tab]
  return [...DIABETES_BOARD_STAGES.flatMap(({ key }) => groups[key]), ...groups.unknown]
}

export function periodsOf(rows: readonly DiabetesRow[], today: string, month: string) {
  // Days are compared as text, which works because YYYY-MM-DD sorts by date. From 2026-02-28 the
  // last day is 2026-03-07. An empty end is less than any day and is not counted.
  const soon = addDays(today, 7)
  return {
    endingSoon: rows.filter(({ end }) => end >= today && end <= soon).length,
    started: rows.filter(({ start }) => start.startsWith(month)).length,
    ended: rows.filter(({ end }) => end.startsWith(month)).length,
  }
}

interface Hint {
  before: string
  count: number
  after: string
}
/**
 * The order of the keys is the priority of the tasks, because hintsOf takes the first two that
 * have a count. Each pair holds the text before and after the number.
 */
const HINTS = {
  failed: ['자동화에 실패한 ', '은 실패 사유를 확인하고 다시 청구합니다. '],
  pending: ['청구대기 중인 ', '은 청구완료까지 남은 건입니다. '],
  saved: ['청구정보만 저장된 ', '은 환자등록이 다음 단계입니다. '],
  wait: ['청구정보가 없는 ', '은 청구정보 입력부터 시작합니다. '],
} as const

/** The next tasks, at most two. */
export function hintsOf(total: number, counts: Record<keyof typeof HINTS, number>): Hint[] {
  const open = (Object.keys(HINTS) as (keyof typeof HINTS)[]).filter((key) => counts[key])
  // Nothing is open although there are orders, so a single hint covers them all. With a total of 0
  // the code goes on and returns an empty list.
  if (!open.length && total) return [{ before: '', count: total, after: '이 모두 청구완료입니다. ' }]
  return open.slice(0, 2).map((key) => ({ before: HINTS[key][0], count: counts[key], after: HINTS[key][1] }))
}

export const EVENTS = {
  start: { label: '처방 시작', tag: '시작', tone: 'violet' },
  end: { label: '처방 종료', tag: '종료', tone: 'amber' },
  done: { label: '청구 완료', tag: '완료', tone: 'green' },
} as const satisfies Record<string, { label: string; tag: string; tone: ToneName }>
export type EventKind = keyof typeof EVENTS

/** Documents that a claim needs, with the words that identify their files. */
export const DIABETES_REQUIRED_DOCS = [
  { name: '처방전', words: ['처방전', '처방'] },
  { name: '거래명세서', words: ['거래명세서'] },
  { name: '세금계산서', words: ['세금계산서'], number: 'tax_invoice' },
  { name: '현금영수증', words: ['현금영수증'], number: 'cash_receipt' },
] as const
