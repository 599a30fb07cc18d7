import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
// @ts-expect-error plain JavaScript
import { zipFolder } from '../../scripts/package/zip.mjs'
import { Installation, RUNTIME, START_SCRIPT } from './installation'

let root: string
let installation: Installation

/** A program of three files. */
function write(folder: string, version: string) {
  const files = {
    'package.json': JSON.stringify({ version }),
    [RUNTIME]: 'node',
    [START_SCRIPT]: '가'.repeat(5000),
  }
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text, { mode: name === RUNTIME ? 0o755 : 0o644 })
  }
}
async function pack(version: string) {
  write(join(root, 'new'), version)
  await zipFolder(join(root, 'new'), join(root, 'new.zip'))
  return join(root, 'new.zip')
}

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'installation-'))
  write(join(root, 'versions/1.0.0'), '1.0.0')
  writeFileSync(join(root, 'current'), '1.0.0\n')
  installation = new Installation(root)
})
afterEach(() => rmSync(root, { recursive: true, force: true }))
const versions = () => readdirSync(join(root, 'versions'))

test('a new version stands whole beside the old one until the program switches to it', async () => {
  await installation.add('1.1.0', await pack('1.1.0'))
  expect(installation.current()).toBe('1.0.0')
  const start = join(installation.folder('1.1.0'), START_SCRIPT)
  expect(readFileSync(start, 'utf8')).toBe('가'.repeat(5000))
  expect(statSync(join(installation.folder('1.1.0'), RUNTIME)).mode & 0o111).not.toBe(0)

  await installation.removeOldVersions()
  expect(versions()).toEqual(['1.0.0', '1.1.0'])
  await installation.switchTo('1.1.0')
  await installation.removeOldVersions()
  expect([installation.current(), versions()]).toEqual(['1.1.0', ['1.1.0']])
})

test('a cut-off, damaged or wrong archive changes nothing', async () => {
  const archive = await pack('1.1.0')
  await expect(installation.add('1.2.0', archive)).rejects.toThrow('올바르지 않습니다')
  writeFileSync(archive, readFileSync(archive).subarray(0, 300))
  await expect(installation.add('1.1.0', archive)).rejects.toThrow()
  await expect(installation.switchTo('1.1.0')).rejects.toThrow()
  expect([installation.current(), versions()]).toEqual(['1.0.0', ['1.0.0']])

  // The program was killed in the middle of it.
  write(join(root, 'versions/1.1.0.unfinished'), '1.1.0')
  expect(installation.has('1.1.0')).toBe(false)
  await installation.removeOldVersions()
  expect(existsSync(join(root, 'versions/1.1.0.unfinished'))).toBe(false)
})
