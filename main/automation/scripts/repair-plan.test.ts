import { posix, win32 } from 'node:path'
import { expect, test } from 'vitest'
import { classifyCrawlerError } from './crawler-error'
import { inspectDriverRuntime } from './driver-runtime'
import { planRepair, shouldAttemptZipRecovery } from './repair-plan'

test('each copy gets its missing scripts from the other, expected or not', () => {
  const copies = {
    expected: ['a.js', 'b.js', 'c.js'],
    primary: ['a.js', 'extra.js'],
    unpacked: ['a.js', 'b.js'],
  }
  expect(planRepair(copies)).toEqual({
    toPrimary: ['b.js'],
    toUnpacked: ['extra.js'],
    stillMissing: ['c.js'],
  })
})

test.each([
  ['nothing is missing', [], null, false],
  ['never tried', ['a.js'], null, true],
  ['tried with an older version', ['a.js'], { version: '1', unresolved: ['a.js'] }, true],
  ['the release lacks it too', ['a.js'], { version: '2', unresolved: ['a.js'] }, false],
  ['something new is missing', ['a.js', 'b.js'], { version: '2', unresolved: ['a.js'] }, true],
])('download of the archive for missing files: %s', (_, missing, marker, fetched) =>
  expect(shouldAttemptZipRecovery(missing, marker, '2')).toBe(fetched),
)

test.each([
  [{ code: 'EBUSY', message: 'timeout' }, 'permission'],
  [{ status: 403 }, 'auth'],
  [{ status: 404 }, 'notfound'],
  [{ message: 'fetch failed', cause: { code: 'ENOTFOUND' } }, 'network'],
  [{ message: 'The operation was aborted due to timeout' }, 'network'],
  [{ message: 'odd' }, 'unknown'],
  [undefined, 'unknown'],
])('%j is an error of the kind "%s"', (error, kind) => expect(classifyCrawlerError(error).kind).toBe(kind))

test.each([
  ['posix', posix, '/opt/app'],
  ['win32', win32, 'C:\\app'],
])('the driver library is searched like `require` does (%s)', (_, pathApi, root) => {
  const crawlers = pathApi.join(root, 'crawlers')
  expect(inspectDriverRuntime(crawlers, { exists: () => false, pathApi })).toMatchObject({
    ok: false,
    folder: null,
  })

  // All libraries are in the program's folder, one level above the scripts. One file of one library is missing.
  const library = pathApi.join(root, 'node_modules')
  const gone = pathApi.join(library, 'pako', 'index.js')
  const exists = (path: string) => path.startsWith(library) && path.split('node_modules').length === 2
  expect(inspectDriverRuntime(crawlers, { exists, pathApi })).toMatchObject({ ok: true, missing: [] })
  const report = inspectDriverRuntime(crawlers, { exists: (path) => exists(path) && path !== gone, pathApi })
  expect(report).toMatchObject({ ok: false, missing: ['pako/index.js'] })
})
