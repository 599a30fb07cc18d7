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
 * The same with the requests themselves: `const start = abortPrevious()`, then `ask(path, {}, { signal: start() })`. Each
 * start cancels what the last one began; the cancelled request rejects (`isCanceled`), so that its `finally` runs.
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
 * Many calls at once are two runs: `const load = coalesce(read)`. Each answers with the end of a run that began after it was
 * called, so that what has just been stored is in it.
 */
export function coalesce<T>(run: () => Promise<T>): () => Promise<T> {
  let running: Promise<T> | undefined
  let next: Promise<T> | undefined
  const begin = (): Promise<T> => {
    next = undefined
    return (running = run().finally(() => (running = undefined)))
  }
  return () => (running ? (next ??= running.then(begin, begin)) : begin())
}
