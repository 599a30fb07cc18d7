import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { CHANNELS } from '@bridge/channels'
import { expect, test, vi } from 'vitest'
import { registeredChannels } from './channels'
import { registerChannels } from './register-channels'

test('the host handles every channel of the bridge, and no others', () => {
  process.env.CORVANTA_USER_DATA = mkdtempSync(join(tmpdir(), 'channels-'))
  vi.spyOn(console, 'log').mockImplementation(() => {})
  registerChannels()
  const declared = Object.values(CHANNELS)
    .filter(({ kind }) => kind === 'request' || kind === 'message')
    .map(({ name }) => name)
  // `automation-settings:update` has no effect, and only the host itself requests `get-crawling-status`.
  const wanted = [...declared.filter((name) => name !== 'automation-settings:update'), 'get-crawling-status']
  expect(registeredChannels().sort()).toEqual(wanted.sort())
})
