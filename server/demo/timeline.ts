import { inThePast, timeText } from '../engine'
import { dayAfter } from './days'

/** Events of a company, scheduled in any order. `replay` runs them in order of time, each at its own simulated time. */
export class Timeline {
  private readonly days = new Map<string, { time: string; work: () => void }[]>()
  readonly now = timeText()
  readonly today = this.now.slice(0, 10)

  /** `time` is "YYYY-MM-DD HH:mm:ss". Events after now are ignored. An event may schedule others for later days. */
  schedule(time: string, work: () => void): void {
    if (time > this.now) return
    const day = time.slice(0, 10)
    const entries = this.days.get(day)
    if (entries) entries.push({ time, work })
    else this.days.set(day, [{ time, work }])
  }

  replay(): void {
    const first = [...this.days.keys()].sort()[0] ?? this.today
    for (let day = first; day <= this.today; day = dayAfter(day, 1)) {
      const entries = this.days.get(day) ?? []
      entries.sort((one, other) => (one.time < other.time ? -1 : Number(one.time > other.time)))
      for (const { time, work } of entries) inThePast(time, work)
    }
    this.days.clear()
  }
}
