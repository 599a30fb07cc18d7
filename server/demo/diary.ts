import { inThePast, timeText } from '../engine'
import { dayAfter } from './days'

/**
 * What happens in a company, noted in any order. Played back it happens in the order of time, each entry at its own
 * moment; what lies ahead of now does not happen. So the records are in the state to which a year of work brings them.
 */
export class Diary {
  private readonly days = new Map<string, { time: string; work: () => void }[]>()
  readonly now = timeText()
  readonly today = this.now.slice(0, 10)

  /** `time` is "YYYY-MM-DD HH:mm:ss". What happens may note what follows from it on a later day. */
  note(time: string, work: () => void): void {
    if (time > this.now) return
    const day = time.slice(0, 10)
    const entries = this.days.get(day)
    if (entries) entries.push({ time, work })
    else this.days.set(day, [{ time, work }])
  }

  playBack(): void {
    const first = [...this.days.keys()].sort()[0] ?? this.today
    for (let day = first; day <= this.today; day = dayAfter(day, 1)) {
      const entries = this.days.get(day) ?? []
      entries.sort((one, other) => (one.time < other.time ? -1 : Number(one.time > other.time)))
      for (const { time, work } of entries) inThePast(time, work)
    }
    this.days.clear()
  }
}
