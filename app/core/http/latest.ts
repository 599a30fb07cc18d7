import { runIn } from './operation'

/**
 * Lets only the newest of several overlapping requests through: `const run = latest()`, then
 * `const reply = await run(ask(...))`. What comes after the `await` never runs for a superseded one.
 */
export function latest() {
  let newest = 0
  return <T>(work: Promise<T>): Promise<T> => {
    const mine = ++newest
    return new Promise((resolve, reject) => {
      work.then(
        (value) => mine === newest && resolve(value),
        (error) => mine === newest && reject(error),
      )
    })
  }
}

/**
 * Cancels the previous request: `const start = abortPrevious()`, then `ask(path, {}, { signal: start() })`. The
 * cancelled request rejects (`isCanceled`), so its `finally` runs.
 */
export function abortPrevious(): () => AbortSignal {
  let running: AbortController | undefined
  return () => {
    running?.abort()
    running = new AbortController()
    return running.signal
  }
}

/**
 * Calls during a run share the next one: `const load = coalesce(read)`. Each call gets the result of a run that started
 * after it, which therefore includes what was just stored.
 */
export function coalesce<T>(run: () => Promise<T>): () => Promise<T> {
  let running: Promise<T> | undefined
  let next: Promise<T> | undefined
  const begin = (): Promise<T> => {
    next = undefined
    return (running = run().finally(() => (running = undefined)))
  }
  const beginShared = () => runIn(undefined, begin)
  return () => (running ? (next ??= running.then(beginShared, beginShared)) : begin())
}
