import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { CrawlTask } from '@bridge'
import { runClaim } from '../claim-run'
import { hideAutomationWindows } from '../common/browser'
import { startPortal } from '../demo/portal'
import { closeAutomationBrowsers, type Flow } from '../flows'

/** Starts the mock portal, with program settings for it in a temporary user-data folder. */
export async function startTestPortal() {
  const portal = await startPortal()
  const folder = mkdtempSync(join(tmpdir(), 'portal-'))
  const { CORVANTA_USER_DATA, CORVANTA_SETTINGS } = process.env
  process.env.CORVANTA_USER_DATA = folder
  process.env.CORVANTA_SETTINGS = join(folder, 'settings.json')
  writeFileSync(process.env.CORVANTA_SETTINGS, JSON.stringify({ portal: portal.origin }))
  hideAutomationWindows()
  return {
    portal,
    folder,
    /** Creates a file to attach. */
    file(name: string, content = name) {
      writeFileSync(join(folder, name), content)
      return join(folder, name)
    },
    async close() {
      await closeAutomationBrowsers()
      await portal.close()
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
      for (const [name, value] of Object.entries({ CORVANTA_USER_DATA, CORVANTA_SETTINGS })) {
        if (value === undefined) delete process.env[name]
        else process.env[name] = value
      }
    },
  }
}

export const certificate = { certificateName: '한빛메디케어', cert_password: 'demo-only' }

export const patient = { name: '홍길동', resident_num1: '600101', resident_num2: '1234567' }

export const runTask = (flow: Flow, task: CrawlTask, signal = new AbortController().signal) =>
  runClaim(task, signal, (beforeSend) =>
    flow.run({ ...certificate, ...task }, { signal, progress: () => {}, beforeSend }),
  )
