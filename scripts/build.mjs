// `npm run build` builds the frontend into dist/page, the host into dist/host and the mock server into dist/server.
// Skips parts whose sources have not changed.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { prepare } from './prepare.mjs'

const root = join(import.meta.dirname, '..')
const dist = join(root, 'dist')
/**
 * A change in any of these rebuilds every part. The bridge is among them because bundles can
 * contain its modules through the alias.
 */
const common = ['package-lock.json', 'tsconfig.json', 'scripts/build.mjs', 'bridge']

/**
 * Base for what Node runs. npm packages stay imports, so they must be installed where the output
 * runs.
 */
const node = {
  absWorkingDir: root,
  bundle: true,
  packages: 'external',
  alias: { '@bridge': './bridge' },
  platform: 'node',
  format: 'esm',
  target: 'node20',
  sourcemap: true,
  logLevel: 'warning',
}

/**
 * Each key is also the part's name in build() and in its stamp file. The sources must list
 * whatever a part reads beyond the common ones, or changes there go unnoticed.
 */
const parts = {
  page: {
    sources: ['app', 'assets', 'vite.config.ts'],
    async build() {
      const { build } = await import('vite')
      // Files of earlier builds stay for a day, because a running program may still load them.
      await build({
        configFile: join(root, 'vite.config.ts'),
        logLevel: 'warn',
        build: { emptyOutDir: false },
      })
      removeOld(join(dist, 'page/assets'))
    },
  },
  host: {
    sources: ['main'],
    async build() {
      const { build } = await import('esbuild')
      const outdir = join(dist, 'host')
      await build({
        ...node,
        entryPoints: ['main/start.ts', 'main/browser-edition.ts', 'main/settings.ts', 'main/update/trial.ts'],
        outdir,
        splitting: true,
      })
      removeOld(outdir)
      // These scripts run in pages, which can't resolve npm packages, so each brings its own along
      // in one self-running file.
      const inPage = {
        ...node,
        packages: 'bundle',
        platform: 'browser',
        format: 'iife',
        target: 'chrome120',
        sourcemap: false,
      }
      const entryPoints = ['main/platform/chromium/page-side.ts', 'main/window/page-script.ts']
      // The entry names put page-side.js and page-script.js directly into dist/host. Otherwise
      // they would land in subfolders such as platform/chromium.
      await build({ ...inPage, entryPoints, outdir, entryNames: '[name]', minify: true })
    },
  },
  server: {
    sources: ['server', 'scripts/serve-mock.ts'],
    async build() {
      const { build } = await import('esbuild')
      const entryPoints = { index: 'server/index.ts', serve: 'scripts/serve-mock.ts' }
      await build({ ...node, entryPoints, outdir: join(dist, 'server') })
    },
  },
}

const DAY = 24 * 3600 * 1000

function removeOld(folder) {
  if (!existsSync(folder)) return
  for (const name of readdirSync(folder)) {
    const file = join(folder, name)
    if (Date.now() - statSync(file).mtimeMs > DAY) rmSync(file, { recursive: true, force: true })
  }
}

function* files(path) {
  if (!existsSync(path)) return
  if (!statSync(path).isDirectory()) return yield path
  // Sorted, because the fingerprint depends on the order, which must not differ between runs.
  for (const name of readdirSync(path).sort()) yield* files(join(path, name))
}

/** Changes when a source file changes. */
function fingerprintOf(sources) {
  const hash = createHash('sha256')
  for (const source of [...common, ...sources]) {
    for (const file of files(join(root, source))) {
      if (/\.test\.ts$/.test(file)) continue
      // Time and size stand for the content, which spares reading the files. Saving a file
      // unchanged therefore also causes a build.
      const { mtimeMs, size } = statSync(file)
      hash.update(`${relative(root, file)} ${mtimeMs} ${size}\n`)
    }
  }
  return hash.digest('hex')
}

const isAlive = (id) => {
  try {
    process.kill(id, 0)
    return true
  } catch {
    return false
  }
}

/** Prevents simultaneous builds, for example by parallel tests. */
async function withLock(work) {
  const lock = join(dist, '.building')
  mkdirSync(dist, { recursive: true })
  for (;;) {
    try {
      // The flag makes writing fail if the file exists, so only one process can create it.
      writeFileSync(lock, String(process.pid), { flag: 'wx' })
      break
    } catch {
      const owner = Number(existsSync(lock) && readFileSync(lock, 'utf8'))
      // A lock left by a process that has ended is deleted, and the loop tries again.
      if (owner && owner !== process.pid && isAlive(owner)) await pause(200)
      else rmSync(lock, { force: true })
    }
  }
  try {
    return await work()
  } finally {
    rmSync(lock, { force: true })
  }
}

/** Builds the named parts, or all, if they are out of date. */
export function build(names = Object.keys(parts)) {
  return withLock(async () => {
    for (const name of names) {
      const { sources, build: make } = parts[name]
      const stamp = join(dist, `.${name}`)
      // Calculated under the lock, so a process that waited sees the other's stamps and skips
      // finished parts. It also precedes the build: a source saved meanwhile no longer fits the
      // stamp and causes another build.
      const fingerprint = fingerprintOf(sources)
      if (existsSync(stamp) && readFileSync(stamp, 'utf8') === fingerprint) continue
      const start = Date.now()
      process.stdout.write(`Building the ${name} ...`)
      await make()
      // Written last, so a failed build is tried again next time.
      writeFileSync(stamp, fingerprint)
      console.log(` ${((Date.now() - start) / 1000).toFixed(1)} s`)
    }
  })
}

// False when another script imports the module, which then calls build() itself.
if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  await prepare()
  await build()
}
