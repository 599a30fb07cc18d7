import { $dialog } from './dialog'
import { dialogInfoBox, dialogParagraph, escapeHtml } from './dialog-html'
import { failureReason, isReported } from './failure'

/** What became of several things that were worked on in one go. */
export interface RunOutcome {
  total: number
  done: number
  /** Remarks on some that went well. */
  notes: string[]
  failures: string[]
}

interface Work<Item, Reply> {
  /** Whom a remark or a failure is about. */
  name: (item: Item) => string
  send: (item: Item) => Promise<Reply>
  /** What the user should know of an accepted request. */
  note?: (reply: Reply) => string | null | undefined
  /** Where nobody says why one failed. */
  fault: string
}

/** One request after another; a refusal does not stop the others. Rejects only when the session has ended. */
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

interface Telling {
  title: string
  summary: string
  /** What is counted: "건", "개". Without it the summary names the failures itself. */
  unit?: string
  /** When nothing was done at all. */
  failed: { title: string; summary: string }
}

/** The one dialog at the end: how many, then remarks and failures line by line. */
export function reportRun({ total, done, notes, failures }: RunOutcome, telling: Telling): Promise<void> {
  const { title, summary } = done ? telling : telling.failed
  const { unit } = telling
  const alsoFailed = unit && done && failures.length ? ` (${failures.length}${unit} 실패)` : ''
  const lines = (texts: string[]) => texts.map((text) => `• ${escapeHtml(text)}`)
  const red = (line: string) => `<span style="color:var(--danger)">${line}</span>`
  const html = [
    dialogParagraph(summary + alsoFailed),
    notes.length && dialogInfoBox(lines(notes)),
    failures.length && dialogInfoBox(lines(failures).map(red)),
  ]
  return $dialog.alert(done === total ? 'success' : done ? 'warning' : 'error', title, undefined, {
    html: html.filter(Boolean).join(''),
  })
}
