import { spawnSync } from 'node:child_process'
import { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, relative } from 'node:path'

const readJson = (file) => JSON.parse(readFileSync(file, 'utf8'))

/** The packages that the built files load themselves, out of those that the project lists. */
export function loadedPackages(root, folders) {
  const names = Object.keys(readJson(join(root, 'package.json')).dependencies)
  const code = folders.flatMap((folder) =>
    readdirSync(folder)
      .filter((name) => name.endsWith('.js'))
      .map((name) => readFileSync(join(folder, name), 'utf8')),
  )
  return names.filter((name) => code.some((text) => new RegExp(`["'\`]${name}["'\`/]`).test(text)))
}

/** Where a package finds another one: in its own `node_modules` or in one above. */
function resolvePackage(name, from, root) {
  for (let folder = from; folder.startsWith(root); folder = dirname(folder)) {
    const found = join(folder, 'node_modules', name)
    if (existsSync(join(found, 'package.json'))) return found
  }
  return null
}

/** Packages of machine code say what they are made for; those for Linux without the usual C library go by their name. */
const fits = ({ name, os, cpu }, platform) =>
  (!os || os.includes(platform.os)) && (!cpu || cpu.includes(platform.cpu)) && !name.includes('musl')

/** What a package brings along for its own developers: half of all files, each of which an update writes. */
const NOT_NEEDED =
  /^[/\\](\.github|docs|examples|tests?|bench(marks?)?)([/\\]|$)|[/\\]node_modules|\.(map|[cm]?ts|md)$/

/** Copies packages with all that they need for the given kind of computer; answers which ones this one lacks. */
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

/** The folders of everything that the product is made of: what the page holds is not to be seen in it any more. */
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

/** One file with the licence of each package, or its name where the package brings no text along. */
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

/** Fetches packages made for another kind of computer; the callback gets the folder that holds them. */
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
