import { dirname, relative, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '../..')

/** Where an import leads, as a path from the project's root, or null for a package. */
function target(from, source) {
  if (source.startsWith('@/')) return 'app/' + source.slice(2)
  if (source.startsWith('@bridge')) return 'bridge' + source.slice(7)
  if (source.startsWith('.')) return relative(root, resolve(dirname(from), source)).replaceAll('\\', '/')
  return null
}

const OWN_ENTRIES = ['orders/detail']

/** Who may import whom; says what is wrong with an import, or nothing. */
export function judge(file, path) {
  const [room, area] = file.split('/')
  const [otherRoom, otherArea, ...inside] = path.split('/')
  const isTest = /\.test\.ts$|^e2e\/|^scripts\/|\/testing\//.test(file)
  if (isTest || !['app', 'main', 'server', 'bridge'].includes(room)) return null
  if (!['app', 'main', 'server', 'bridge'].includes(otherRoom)) return null
  if (room !== otherRoom) {
    if ((room === 'app' || room === 'main') && otherRoom === 'bridge') return null
    // What firms bring is read by one module on both sides.
    if (room === 'server' && path.startsWith('bridge/imports/')) return null
    return `${room}/ must not import from ${otherRoom}/`
  }
  // Files directly in app/ (the entry, the table of screens) put everything together.
  if (room !== 'app' || !file.slice(4).includes('/') || area === otherArea) return null
  if (otherArea === 'core') return null
  if (area === 'core') return 'app/core must not import from screens'
  if (otherArea === 'shell') return null
  if (area === 'shell') return 'app/shell imports app/core only'
  // A large screen whose parts others show may have an index of its own, so that small things don't bring it along.
  const folders = inside.filter((part) => !/^index(\.ts)?$/.test(part))
  const entry = folders.length === 0 || OWN_ENTRIES.includes(`${otherArea}/${folders.join('/')}`)
  return entry ? null : `import ${otherArea} through app/${otherArea}/index.ts`
}

const rooms = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    const file = relative(root, context.filename).replaceAll('\\', '/')
    const check = (node) => {
      if (typeof node.source?.value !== 'string') return
      const path = target(context.filename, node.source.value)
      const fault = path && judge(file, path)
      if (fault) context.report({ node, message: fault })
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    }
  },
}

export default { rules: { rooms } }
