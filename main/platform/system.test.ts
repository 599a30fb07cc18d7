import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { powershell } from './system'

test.skipIf(process.platform === 'win32')(
  'Korean paths in the output of PowerShell are readable',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'powershell-'))
    // Like PowerShell on a Korean Windows: code page 949 unless the script asks for UTF-8. The pause splits a letter.
    const standIn = `#!/bin/sh
case "$4" in
  *OutputEncoding*UTF8*) printf 'C:\\\\Users\\\\\\352'; sleep 0.1; printf '\\271\\200' ;;
  *) printf 'C:\\\\Users\\\\\\261\\350' ;;
esac`
    writeFileSync(join(folder, 'powershell.exe'), standIn, { mode: 0o755 })
    vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
    expect(await powershell('Get-CimInstance Win32_Process')).toBe('C:\\Users\\김')
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  },
)
