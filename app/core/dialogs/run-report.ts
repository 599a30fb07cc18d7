import { $dialog } from './dialog'
import { dialogInfoBox, dialogParagraph, escapeHtml } from './dialog-html'
import { failureReason, isReported } from './failure'
import { OUTCOME_UNKNOWN } from '../http/error'

/** The result of a batch. */
export interface RunOutcome {
  total: number
  done: number
  /** Remarks on successful items. */
  notes: string[]
  failures: string[]
}

interface Work<Item, Reply> {
  /** Shown before the item's remark or failure. */
  name: (item: Item) => string
  send: (item: Item) => Promise<Reply>
  /** A remark on a successful item. */
  note?: (reply: Reply) => string | null | undefined
  /** Shown when the reason of a failure is unknown. */
  fault: string
}

/** Sends one request after the other. A failed item does not stop the rest, unless the failure `isReported`. */
export async function runEach<Item, Reply>(
  items: readonly Item[],
  work: Work<Item, Reply>,
): Promise<RunOutcome> {
  const outcome: RunOutcome = { total: items.length, done: 0, notes: [], failures: [] }
  for (const item of items) {
    try {
      const reply = await work.send(item)
      outcome.done++
      const note = work.note?.(reply)
      if (note) outcome.notes.push(`${work.name(item)}: ${note}`)
    } catch (error) {
      if (isReported(error)) throw error
      outcome.failures.push(`${work.name(item)}: ${failureReason(error, work.fault)}`)
    }
  }
  return outcome
}

interface ReportTexts {
  title: string
  summary: string
  /** Counting unit, such as "건" or "개". Without it, the summary gives no number of failures. */
  unit?: string
  /** Used if every item failed. */
  failed: { title: string; summary: string }
}

/** Shows one dialog: the summary, then all remarks and failures. An item of unknown outcome is not called failed. */
export function reportRun({ total, done, notes, failures }: RunOutcome, labels: ReportTexts): Promise<void> {
  const unknown = failures.filter((text) => text.includes(OUTCOME_UNKNOWN)).length
  const unclear = { title: '처리 결과를 확인해주세요', summary: '처리되었는지 알 수 없는 항목이 있습니다.' }
  const { title, summary } = done ? labels : unknown ? unclear : labels.failed
  const { unit } = labels
  const counts = [
    [failures.length - unknown, '실패'],
    [unknown, '결과 확인 필요'],
  ].flatMap(([count, text]) => (count ? `${count}${unit} ${text}` : []))
  const alsoFailed = unit && done && counts.length ? ` (${counts.join(', ')})` : ''
  const lines = (texts: string[]) => texts.map((text) => `• ${escapeHtml(text)}`)
  const red = (line: string) => `<span style="color:var(--danger)">${line}</span>`
  const html = [
    dialogParagraph(summary + alsoFailed),
    notes.length && dialogInfoBox(lines(notes)),
    failures.length && dialogInfoBox(lines(failures).map(red)),
  ]
  return $dialog.alert(done === total ? 'success' : done || unknown ? 'warning' : 'error', title, undefined, {
    html: html.filter(Boolean).join(''),
  })
}
