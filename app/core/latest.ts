/**
 * Lets only the newest of several overlapping requests through: `const run = latest()`, then
 * `const reply = await run($http.get(...))`. What comes after the `await` never runs for a superseded one.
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
