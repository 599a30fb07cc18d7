import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { UNSERVED_CHANNELS } from '@bridge'
import { createDesktopBridge } from '@bridge/desktop-bridge'
import { expect, test, vi } from 'vitest'
import { servedChannels } from './channels'
import { registerChannels } from './register-channels'

test('the host serves every channel of the bridge, and no others', async () => {
  process.env.CORVANTA_USER_DATA = mkdtempSync(join(tmpdir(), 'channels-'))
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const requested = new Set<string>()
  const noted = new Set<string>()
  const bridge = createDesktopBridge({
    request: async (channel) => void requested.add(channel),
    message: (channel) => void noted.add(channel),
    subscribe: () => () => {},
    unsubscribeAll: () => {},
  })
  const { automation, ...methods } = bridge
  for (const method of [...Object.values(methods), ...Object.values(automation)])
    if (typeof method === 'function') (method as (argument: unknown) => unknown)({})

  registerChannels()
  const served = new Set(servedChannels())
  const wanted = [...requested, ...noted]
  // The settings of the automation go nowhere, and the status of crawls is asked by the host's own parts only.
  expect(wanted.filter((channel) => !served.has(channel)).sort()).toEqual(
    [...UNSERVED_CHANNELS, 'automation-settings:update'].sort(),
  )
  expect([...served].filter((channel) => !wanted.includes(channel))).toEqual(['get-crawling-status'])
})
