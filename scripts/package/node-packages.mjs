import { spawnSync } from 'node:child_process'
import { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, relative } from 'node:path'

const readJson = (file) => JSON.parse(readFileSync(file, 'utf8'))

/** The project's dependencies that the built files import. */
export function loadedPackages(root, folders) {
  const names = Object.keys(readJson(join(root, 'package.json')).dependencies)
  const code = folders.flatMap((folder) =>
    readdirSync(folder)
      .filter((name) => name.endsWith('.js'))
      .map((name) => readFileSync(join(folder, name), 'utf8')),
  )
  return names.filter((name) => code.some((text) => new RegExp(`["'\`]${name}["'\`/]`).test(text)))
}

/** Like Node, searches `node_modules` in the folder and in those above it. */
function resolvePackage(name, from, root) {
  for (let folder = from; folder.startsWith(root); folder = dirname(folder)) {
    const found = join(folder, 'node_modules', name)
    if (existsSync(join(found, 'package.json'))) return found
  }
  return null
}

/** Native packages declare their platform. Those for Linux with musl are recognised by name. */
const fits = ({ name, os, cpu }, platform) =>
  (!os || os.includes(platform.os)) && (!cpu || cpu.includes(platform.cpu)) && !name.includes('musl')

/** Files for developers. Without them, an update writes half as many files. */
const NOT_NEEDED =
  /^[/\\](\.github|docs|examples|tests?|bench(marks?)?)([/\\]|$)|[/\\]node_modules|\.(map|[cm]?ts|md)$/

/** Copies packages and their dependencies for a platform. Returns the optional ones that are not installed here. */
export function copyPackages(names, root, target, platform) {
  const seen = new Set()
  const missing = {}
  const waiting = names.map((name) => [name, root])
  while (waiting.length) {
    const [name, from, version] = waiting.pop()
    const folder = resolvePackage(name, from, root)
    if (!folder) {
      if (version) missing[name] = version
      continue
    }
    if (seen.has(folder)) continue
    seen.add(folder)
    const description = readJson(join(folder, 'package.json'))
    if (!fits(description, platform)) continue
    cpSync(folder, join(target, relative(root, folder)), {
      recursive: true,
      filter: (file) => !NOT_NEEDED.test(file.slice(folder.length)),
    })
    for (const needed of Object.keys(description.dependencies ?? {})) waiting.push([needed, folder])
    for (const [needed, version] of Object.entries(description.optionalDependencies ?? {}))
      waiting.push([needed, folder, version])
  }
  return missing
}

/** Folders of all dependencies, including those bundled into the page. */
export function installedPackages(root) {
  const found = new Set()
  const waiting = Object.keys(readJson(join(root, 'package.json')).dependencies).map((name) => [name, root])
  while (waiting.length) {
    const folder = resolvePackage(...waiting.pop(), root)
    if (!folder || found.has(folder)) continue
    found.add(folder)
    const { dependencies, optionalDependencies } = readJson(join(folder, 'package.json'))
    for (const name of Object.keys({ ...dependencies, ...optionalDependencies })) waiting.push([name, folder])
  }
  return [...found]
}

/** Writes the licences of all packages into one file. If a package has no licence text, its author is named. */
export function writeLicences(folders, file) {
  const texts = folders.map((folder) => {
    const { name, version, license, author } = readJson(join(folder, 'package.json'))
    const places = [folder, join(folder, 'dist')].filter(existsSync)
    const found = places.flatMap((place) =>
      readdirSync(place)
        .filter((entry) => /^(licen[cs]e|copying|notice)(\.|$)/i.test(entry))
        .map((entry) => readFileSync(join(place, entry), 'utf8').trim()),
    )
    const text = [...new Set(found)].join('\n\n')
    const by = typeof author === 'string' ? author : (author?.name ?? '')
    return `${name} ${version} (${license?.type ?? license ?? ''})\n\n${text || by}`
  })
  writeFileSync(file, texts.sort().join(`\n\n${'-'.repeat(80)}\n\n`) + '\n')
}

/** Installs packages for another platform in a temporary folder, and passes their `node_modules` to the callback. */
export function withForeignPackages(packages, platform, use) {
  const folder = mkdtempSync(join(tmpdir(), 'corvanta-package-'))
  try {
    const options = ['--no-save', '--no-audit', '--no-fund', '--ignore-scripts', '--force']
    const machine = [`--os=${platform.os}`, `--cpu=${platform.cpu}`]
    const { status } = spawnSync(
      'npm',
      ['install', '--prefix', folder, ...options, ...machine, ...packages],
      {
        stdio: ['ignore', 'ignore', 'inherit'],
        shell: process.platform === 'win32',
      },
    )
    if (status !== 0) throw new Error(`Could not fetch: ${packages.join(', ')}`)
    return use(join(folder, 'node_modules'))
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
