/** Random values. The same seed always gives the same company. */
export class Random {
  constructor(private state: number) {}

  /** From 0 up to, but not including, 1. */
  next(): number {
    this.state = (this.state + 0x6d2b79f5) | 0
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }

  /** A whole number, both limits included. */
  between(from: number, to: number): number {
    return from + Math.floor(this.next() * (to - from + 1))
  }

  /** True with this probability, from 0 to 1. */
  isTrue(share: number): boolean {
    return this.next() < share
  }

  pick<T>(list: readonly T[]): T {
    return list[Math.floor(this.next() * list.length)]
  }

  /** One of the texts, chosen by weight: `{ 일반: 8, 기초: 2 }`. */
  weighted<Name extends string>(shares: Record<Name, number>): Name {
    const entries = Object.entries<number>(shares)
    let left = this.next() * entries.reduce((sum, [, share]) => sum + share, 0)
    const found = entries.find(([, share]) => (left -= share) < 0)
    return (found ?? entries[0])[0] as Name
  }

  digits(count: number): string {
    return Array.from({ length: count }, () => this.between(0, 9)).join('')
  }
}
