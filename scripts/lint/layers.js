import { dirname, relative, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '../..')

/** Path of an import from the project's root, or null for a package. */
function resolveImport(from, source) {
  if (source.startsWith('@/')) return 'app/' + source.slice(2)
  if (source.startsWith('@bridge')) return 'bridge' + source.slice(7)
  if (source.startsWith('.')) return relative(root, resolve(dirname(from), source)).replaceAll('\\', '/')
  return null
}

/** The areas of the frontend, lowest first. Each imports only lower ones. */
const AREAS = [
  'clients',
  'inventory',
  'payments',
  'claims',
  'documents',
  'orders',
  'rentals',
  'care',
  'migration',
  'admin',
]

const OWN_ENTRIES = ['orders/detail']

/** Returns a message if the layers don't allow the import. */
function findViolation(file, path) {
  const [layer, area] = file.split('/')
  const [otherLayer, otherArea, ...inside] = path.split('/')
  const isTest = /\.test\.ts$|^e2e\/|^scripts\/|\/testing\//.test(file)
  if (isTest || !['app', 'main', 'server', 'bridge'].includes(layer)) return null
  if (!['app', 'main', 'server', 'bridge'].includes(otherLayer)) return null
  if (layer !== otherLayer) {
    if ((layer === 'app' || layer === 'main') && otherLayer === 'bridge') return null
    // Frontend and mock server parse workbooks with the same module.
    if (layer === 'server' && path.startsWith('bridge/imports/')) return null
    return `${layer}/ must not import from ${otherLayer}/`
  }
  // Files directly in app/, such as the routes, may import everything.
  if (layer !== 'app' || !file.slice(4).includes('/') || area === otherArea) return null
  if (otherArea === 'core') return null
  if (area === 'core') return 'app/core must not import from screens'
  if (otherArea === 'shell') return null
  if (area === 'shell') return 'app/shell imports app/core only'
  if (!AREAS.includes(area)) return `add app/${area} to AREAS in scripts/lint/layers.js`
  if (AREAS.indexOf(otherArea) > AREAS.indexOf(area))
    return `app/${area} must not import from the higher area app/${otherArea}`
  // A large screen can have its own index, so that importing the area doesn't load it.
  const folders = inside.filter((part) => !/^index(\.ts)?$/.test(part))
  const entry = folders.length === 0 || OWN_ENTRIES.includes(`${otherArea}/${folders.join('/')}`)
  return entry ? null : `import ${otherArea} through app/${otherArea}/index.ts`
}

const layers = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    const file = relative(root, context.filename).replaceAll('\\', '/')
    const check = (node) => {
      if (typeof node.source?.value !== 'string') return
      const path = resolveImport(context.filename, node.source.value)
      const message = path && findViolation(file, path)
      if (message) context.report({ node, message })
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    }
  },
}

export default { rules: { layers } }
