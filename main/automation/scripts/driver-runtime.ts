import { existsSync } from 'node:fs'
import * as platformPath from 'node:path'

/** The web-driver library that the scripts load. It is part of the installation, not of script updates. */
const DRIVER = 'selenium-webdriver'

/** Represents the whole library in lists of missing files. It doesn't end in ".js" like the scripts. */
export const DRIVER_RUNTIME_ITEM = `node_modules/${DRIVER}`

const DRIVER_FILES = [
  'package.json',
  'index.js',
  'chrome.js',
  'chromium.js',
  'lib/webdriver.js',
  'lib/capabilities.js',
  'lib/by.js',
  'lib/until.js',
  'lib/command.js',
  'lib/error.js',
  'http/index.js',
  'remote/index.js',
  'io/index.js',
  'net/portprober.js',
  'common/driverFinder.js',
  'common/seleniumManager.js',
  'bidi/index.js',
  'devtools/CDPConnection.js',
]

interface Library {
  name: string
  file: string
  needs?: Library[]
}
const NEEDED: Library[] = [
  { name: 'ws', file: 'index.js' },
  {
    name: 'jszip',
    file: 'lib/index.js',
    needs: [
      { name: 'pako', file: 'index.js' },
      { name: 'setimmediate', file: 'setImmediate.js' },
    ],
  },
  { name: 'tmp', file: 'lib/tmp.js' },
]

interface DriverRuntimeReport {
  ok: boolean
  /** Folder of the driver library, or null. */
  folder: string | null
  missing: string[]
}

interface Options {
  exists?: (path: string) => boolean
  pathApi?: Pick<typeof platformPath, 'join' | 'dirname' | 'basename'>
}

/** Checks whether scripts in this folder can load a complete web-driver library. Searches like `require`. */
export function inspectDriverRuntime(
  folder: string,
  { exists = existsSync, pathApi = platformPath }: Options = {},
): DriverRuntimeReport {
  const missing: string[] = []

  function find(name: string, from: string, entry: string): string | null {
    for (let at = from; ; at = pathApi.dirname(at)) {
      const library = pathApi.join(at, 'node_modules', name)
      const inLibraries = pathApi.basename(at) === 'node_modules'
      if (
        !inLibraries &&
        (exists(pathApi.join(library, 'package.json')) || exists(pathApi.join(library, entry)))
      )
        return library
      if (pathApi.dirname(at) === at) return null
    }
  }

  function check({ name, file, needs = [] }: Library, from: string) {
    const library = find(name, from, file)
    if (!library || !exists(pathApi.join(library, file))) missing.push(`${name}/${file}`)
    if (library) for (const next of needs) check(next, library)
  }

  const driver = find(DRIVER, folder, 'index.js')
  if (!driver) return { ok: false, folder: null, missing: [DRIVER] }
  for (const file of DRIVER_FILES) if (!exists(pathApi.join(driver, file))) missing.push(`${DRIVER}/${file}`)
  for (const library of NEEDED) check(library, driver)
  return { ok: missing.length === 0, folder: driver, missing }
}
