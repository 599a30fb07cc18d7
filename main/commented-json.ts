/** `line` is where the parser stopped. */
class JsonError extends Error {
  constructor(readonly line: number) {
    super(`${line}번째 줄을 읽을 수 없습니다. 쉼표, 따옴표, 괄호가 맞는지 확인해 주세요.`)
  }
}

/**
 * Sticky, so it matches only at `lastIndex`. It can also match nothing, so skipping can't fail; an
 * unclosed block comment leaves its slash to `TOKEN`, which rejects it.
 */
const SKIPPED = /(?:\s|\/\/[^\n]*|\/\*[^]*?\*\/)*/y
/**
 * The `$` branch yields an empty token at the end of the text.
 */
const TOKEN = /"(?:[^"\\\n]|\\.)*"|[{}[\],:]|[-+.\w]+|$/y

/**
 * Parses JSON with comments and trailing commas. `lineOf("chat.supportKey")` returns the line of that value. `repeated`
 * lists the paths of duplicate keys; their last value counts.
 */
export function parseCommentedJson(text: string) {
  const lines = new Map<string, number>()
  const repeated: string[] = []
  let line = 1
  let end = text.startsWith('\uFEFF') ? 1 : 0
  let token = ''

  function take(what: RegExp) {
    what.lastIndex = end
    const [found] = what.exec(text) ?? []
    if (found === undefined) throw new JsonError(line)
    end = what.lastIndex
    return found
  }
  function next() {
    line += take(SKIPPED).split('\n').length - 1
    return (token = take(TOKEN))
  }
  function scalar(): unknown {
    try {
      return JSON.parse(token)
    } catch {
      throw new JsonError(line)
    }
  }
  /** Reads the items up to the closing bracket. */
  function readItems(close: string, read: () => void) {
    // Testing at the top of the loop accepts an empty list and a trailing comma: in `[1,]` the 1
    // is read, the comma passes, and the next token closes the list.
    for (next(); token !== close; next()) {
      read()
      if (next() === close) return
      if (token !== ',') throw new JsonError(line)
    }
  }
  function value(path: string): unknown {
    // Set before the value is read, so it is the value's first line. List items share one path
    // such as `a[]`, where the last item's line wins.
    lines.set(path, line)
    if (token === '[') {
      const list: unknown[] = []
      readItems(']', () => list.push(value(`${path}[]`)))
      return list
    }
    if (token !== '{') return scalar()
    const record: [string, unknown][] = []
    readItems('}', () => {
      const key = scalar()
      if (typeof key !== 'string' || next() !== ':') throw new JsonError(line)
      next()
      const name = path ? `${path}.${key}` : key
      if (record.some(([earlier]) => earlier === key)) repeated.push(name)
      record.push([key, value(name)])
    })
    return Object.fromEntries(record)
  }

  next()
  const parsed = value('')
  // The empty token at the end of the text is falsy; another token after the value is an error.
  if (next()) throw new JsonError(line)
  return { value: parsed, repeated, lineOf: (path: string) => lines.get(path) ?? 1 }
}
