/*
 * Tests `Installation` on real folders and archives. Before each test a temporary root gets
 * version 1.0.0 as the current one; `write` adds further complete versions directly, and `pack`
 * makes an archive for `add`. The tests then compare `current` and the names in `versions`, which
 * together show what an operation changed. The test of `removeConsole` uses only the temporary
 * root, for a made-up program file.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
// @ts-expect-error plain JavaScript
import { removeConsole } from '../../scripts/package.mjs'
// @ts-expect-error plain JavaScript
import { zipFolder } from '../../scripts/package/zip.mjs'
import { Installation, RUNTIME, START_SCRIPT } from './installation'

let root: string
let installation: Installation

/** A program of three files. */
function write(folder: string, version: string) {
  // These are the files that `add` requires, and it compares the version in `package.json` with
  // the requested one. The script takes 15,000 bytes, as each character has three in UTF-8.
  const files = {
    'package.json': JSON.stringify({ version }),
    [RUNTIME]: 'node',
    [START_SCRIPT]: '가'.repeat(5000),
  }
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    // Only the runtime is executable, so the first test can check that packing and unpacking keep
    // this.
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

test('a new version becomes current after its first start, and one older version stays', async () => {
  await installation.add('1.1.0', await pack('1.1.0'))
  expect(installation.current()).toBe('1.0.0')
  const start = join(installation.folder('1.1.0'), START_SCRIPT)
  expect(readFileSync(start, 'utf8')).toBe('가'.repeat(5000))
  expect(statSync(join(installation.folder('1.1.0'), RUNTIME)).mode & 0o111).not.toBe(0)

  // `current` is still 1.0.0 here, so 1.1.0 counts as newer and waits for its start.
  await installation.removeOldVersions()
  expect(versions()).toEqual(['1.0.0', '1.1.0'])
  await installation.confirm('1.1.0')
  await installation.removeOldVersions()
  // No `previous` file exists yet, because 1.1.0 is the first confirmed version. The newest older
  // one, 1.0.0, is kept instead.
  expect([installation.current(), versions()]).toEqual(['1.1.0', ['1.0.0', '1.1.0']])
})

test('a version in use is not removed, and an older one can’t become current', async () => {
  for (const version of ['0.8.0', '0.9.0', '1.10.0']) write(installation.folder(version), version)
  // `remove` searches the command lines of running processes for `versions/0.8.0/`. The added `/x`
  // supplies the separator at the end, without which the idle process would not count as a user of
  // that folder.
  const colleague = spawn(process.execPath, [
    '-e',
    'setInterval(() => {}, 1e6)',
    installation.folder('0.8.0') + '/x',
  ])
  await installation.confirm('1.10.0')
  await installation.removeOldVersions()
  // 1.0.0 stays as the newest older version and 0.8.0 because it is in use, so only 0.9.0 goes.
  expect(versions()).toEqual(['0.8.0', '1.0.0', '1.10.0'])
  await installation.confirm('0.8.0')
  expect(installation.current()).toBe('1.10.0')

  colleague.kill()
  // Until the process has ended, it could still be listed and protect the folder.
  await once(colleague, 'exit')
  await installation.removeOldVersions()
  expect(versions()).toEqual(['1.0.0', '1.10.0'])
})

test('a version that an administrator took back is removed, not the one that ran until the update', async () => {
  // Writes `current` by hand, as an administrator would, and then does what a successful start
  // does.
  const use = async (version: string) => {
    write(installation.folder(version), version)
    writeFileSync(join(root, 'current'), version)
    await installation.confirm(version)
    await installation.removeOldVersions()
  }
  // The second use of 1.0.0 leaves 1.0.1 in place, because it is newer. When 1.0.3 starts,
  // `started` still contains 1.0.0, which moves to `previous`. So 1.0.0 is kept and 1.0.1 removed,
  // although 1.0.1 is the higher of the two.
  for (const version of ['1.0.0', '1.0.1', '1.0.0', '1.0.3']) await use(version)
  expect(versions()).toEqual(['1.0.0', '1.0.3'])
})

test('an incomplete or wrong archive changes nothing', async () => {
  const archive = await pack('1.1.0')
  // The archive is complete, but its `package.json` says 1.1.0.
  await expect(installation.add('1.2.0', archive)).rejects.toThrow('올바르지 않습니다')
  // A ZIP archive has its directory at the end, so the first 300 bytes can't be opened as one.
  writeFileSync(archive, readFileSync(archive).subarray(0, 300))
  await expect(installation.add('1.1.0', archive)).rejects.toThrow()
  expect(() => installation.tryAfterExit('1.1.0')).toThrow()
  expect([installation.current(), versions()]).toEqual(['1.0.0', ['1.0.0']])

  // One process was killed while unpacking; another is still running.
  write(join(root, 'versions/1.1.0.999999999.unfinished'), '1.1.0')
  // The parent of the test process is certainly running, so its folder must survive.
  // `removeOldVersions` reads the process id from the name, between the version and the suffix.
  write(join(root, `versions/1.1.0.${process.ppid}.unfinished`), '1.1.0')
  expect(installation.has('1.1.0')).toBe(false)
  await installation.removeOldVersions()
  expect(versions()).toEqual(['1.0.0', `1.1.0.${process.ppid}.unfinished`])
})

test('the runtime of a Windows package opens no console and has no invalid signature', () => {
  const program = join(root, 'node.exe')
  // The fill value 1 makes it visible which fields become zero. The 5000 bytes are 4000 of program
  // followed by 1000 of signature, so 4000 must remain.
  const data = Buffer.alloc(5000, 1)
  data.writeUInt32LE(0x80, 0x3c)
  const header = 0x80 + 24
  data.writeUInt16LE(0x20b, header)
  data.writeUInt16LE(3, header + 68)
  // Position and length of the signature.
  data.writeUInt32LE(4000, header + 144)
  data.writeUInt32LE(1000, header + 148)
  writeFileSync(program, data)
  removeConsole(program)
  const changed = readFileSync(program)
  expect([changed.length, changed.readUInt16LE(header + 68)]).toEqual([4000, 2])
  // One read of eight bytes covers both the position and the length.
  expect(changed.readBigUInt64LE(header + 144)).toBe(0n)
})

test('a read-only folder is reported before the download', async () => {
  // Without the parent folder `mkdir` fails, and `checkWritable` reports each such error in the
  // same way.
  rmSync(join(root, 'versions'), { recursive: true })
  await expect(installation.checkWritable()).rejects.toThrow(/프로그램 폴더에 쓸 수 없어/)
})
