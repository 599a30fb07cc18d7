/*
 * Wraps what differs between Windows, macOS and Linux: opening addresses and files, keeping the
 * computer awake, listing and ending processes, and registering a URL scheme. Commands whose
 * result matters go through `run`, which collects their output; programs that should outlive this
 * one go through `startDetached`. Process lists from `ps` are brought into the line format of the
 * PowerShell script, so one parser reads both.
 */
import { spawn } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { isSystemAddress } from '../window/window-rule'
import { findBrowser } from './find-browser.mjs'
import type { RunningProcess } from './index'

const { platform } = process

/** Runs a system command and returns its output. */
export function run(command: string, args: string[], { within = 10_000, env = {} } = {}): Promise<string> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, {
      env: { ...process.env, ...env },
      timeout: within,
      windowsHide: true,
    })
    let output = ''
    let errors = ''
    // The stream's decoder keeps an incomplete character until the next chunk. Joining chunks that
    // were decoded separately would garble a Korean letter split between two of them.
    for (const stream of [child.stdout, child.stderr]) stream.setEncoding('utf8')
    child.stdout.on('data', (data) => (output += data))
    child.stderr.on('data', (data) => (errors += data))
    child.on('error', reject)
    // `close` comes after both streams have ended, so the output is complete; `exit` can come
    // earlier. A command stopped by the timeout has the code null and is rejected as well.
    child.on('close', (code) =>
      code === 0 ? resolve(output) : reject(new Error(errors.trim() || `${command}: ${code}`)),
    )
  })
}

/** Otherwise Korean paths arrive in the console's code page 949. */
const UTF8_OUTPUT = '[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false; '

export const powershell = (script: string, options?: { within?: number; env?: Record<string, string> }) =>
  run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', UTF8_OUTPUT + script], options)

/** Starts a program that outlives this one. Rejects only if it fails within three seconds. */
function startDetached(command: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { detached: true, stdio: 'ignore' })
    // A program still running after three seconds counts as started. The promise is settled then,
    // so a later exit code changes nothing.
    const settled = setTimeout(resolve, 3000)
    child.on('error', reject)
    child.on('exit', (code) => {
      clearTimeout(settled)
      // On Windows the exit code is 1 also after success.
      if (code && platform !== 'win32') reject(new Error(`${command}: ${code}`))
      else resolve()
    })
    child.unref()
  })
}

function openBySystem(target: string): Promise<void> {
  if (platform === 'win32') return startDetached('rundll32.exe', ['url.dll,FileProtocolHandler', target])
  return startDetached(platform === 'darwin' ? 'open' : 'xdg-open', [target])
}

export async function openExternal(address: string) {
  if (!isSystemAddress(address)) throw new Error(`허용되지 않는 주소입니다: ${address}`)
  try {
    await openBySystem(address)
  } catch (error) {
    // A Linux without `xdg-open` still has the browser that the program uses.
    const browser = findBrowser()
    // The browser is a fallback for web addresses only. For other schemes, such as `mailto:`, the
    // first error is passed on.
    if (platform !== 'linux' || !browser || !/^https?:/i.test(address)) throw error
    await startDetached(browser, [address])
  }
}

/**
 * Never rejects: an empty string means success, otherwise the result is the error's message.
 */
export async function openFile(path: string): Promise<string> {
  try {
    await openBySystem(path)
    return ''
  } catch (error) {
    return (error as Error).message
  }
}

const KEEP_AWAKE = `
$power = Add-Type -PassThru -Name Power -Namespace Corvanta -MemberDefinition '
  [DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint state);'
[void]$power::SetThreadExecutionState([uint32]'0x80000001')
Wait-Process -Id $env:CORVANTA_HOST`

/** The helper process watches this one and ends with it, even after a crash. */
export function blockPowerSave(): () => void {
  const host = String(process.pid)
  // Each command is tied to this process id. On Linux the lock lasts as long as the command given
  // to `systemd-inhibit`, and `tail --pid` ends when this process does.
  const [command, args] =
    platform === 'win32'
      ? ['powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', KEEP_AWAKE]]
      : platform === 'darwin'
        ? ['caffeinate', ['-i', '-w', host]]
        : [
            'systemd-inhibit',
            ['--what=idle:sleep', '--who=Corvanta', 'tail', `--pid=${host}`, '-f', '/dev/null'],
          ]
  const child = spawn(command as string, args as string[], {
    stdio: 'ignore',
    windowsHide: true,
    env: { ...process.env, CORVANTA_HOST: host },
  })
  child.on('error', () => {}) // Without this command there is no power saving to block.
  child.unref()
  return () => void child.kill()
}

/**
 * The tab, written `` `t `` in PowerShell, marks where the name ends, because names can contain
 * spaces.
 */
const LIST_PROCESSES =
  'Get-CimInstance Win32_Process | ForEach-Object { "$($_.ProcessId) $($_.ParentProcessId) $($_.Name)`t$($_.CommandLine)" }'

/** One process per line: id, parent, name, a tab and the command line. */
function parseProcesses(list: string): RunningProcess[] {
  return list.split(/\r?\n/).flatMap((line) => {
    // `10 1 my app.exe`, a tab and `app --x` give id 10, parent 1, name `my app.exe` and command
    // `app --x`. Lines that don't match, such as empty ones, are dropped.
    const [, id, parent, name, command] = /^\s*(\d+)\s+(\d+)\s+([^\t]*?)\s*\t\s*(.*)$/.exec(line) ?? []
    return id ? [{ id: Number(id), parent: Number(parent), name, command }] : []
  })
}

export async function processes(): Promise<RunningProcess[]> {
  if (platform === 'win32') return parseProcesses(await powershell(LIST_PROCESSES))
  // `ps` is asked twice because names and arguments can both contain spaces, and one combined line
  // could not be split reliably. The process id joins the two lists.
  const [names, commands] = await Promise.all([
    run('ps', ['-eo', 'pid=,ppid=,comm=']),
    run('ps', ['-eo', 'pid=,args=']),
  ])
  const commandOf = new Map(
    commands
      .split('\n')
      .map((line) => /^\s*(\d+)\s+(.*)$/.exec(line)?.slice(1) as [string, string])
      .filter(Boolean),
  )
  // A process that is missing from the second list keeps an empty command line. The empty last
  // line becomes a lone tab, which the parser drops.
  return parseProcesses(
    names
      .split('\n')
      .map((line) => `${line}\t${commandOf.get(/\d+/.exec(line)?.[0] ?? '') ?? ''}`)
      .join('\n'),
  )
}

export function isRunning(id: number) {
  try {
    // Signal 0 only checks whether the process exists and ends nothing.
    return process.kill(id, 0)
  } catch (error) {
    // The process belongs to another user.
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

export async function endProcess(id: number) {
  // `/T` also ends the child processes. On the other systems only the process itself is killed.
  if (platform === 'win32') await run('taskkill', ['/PID', String(id), '/T', '/F'])
  else process.kill(id, 'SIGKILL')
}

/** Makes the system run this command for every URL that begins with `scheme:`. */
export async function registerScheme(scheme: string, command: string[]) {
  const quoted = command.map((part) => `"${part}"`).join(' ')
  if (platform === 'win32') {
    // The key belongs to the current user, so no administrator rights are needed. `/f` overwrites
    // earlier values without asking, so registering can be repeated.
    const key = `HKCU\\Software\\Classes\\${scheme}`
    await run('reg', ['add', key, '/ve', '/d', `URL:${scheme}`, '/f'])
    await run('reg', ['add', key, '/v', 'URL Protocol', '/d', '', '/f'])
    await run('reg', ['add', `${key}\\shell\\open\\command`, '/ve', '/d', `${quoted} "%1"`, '/f'])
  } else if (platform === 'linux') {
    // `||` rather than `??`, so that an empty `XDG_DATA_HOME` also leads to the default folder.
    const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'applications')
    const name = `${scheme}-address.desktop`
    const entry = [
      '[Desktop Entry]',
      'Type=Application',
      'Name=Corvanta',
      'NoDisplay=true',
      `Exec=${quoted} %u`,
      `MimeType=x-scheme-handler/${scheme};`,
    ]
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, name), entry.join('\n') + '\n')
    // The entry must be written first, because `xdg-mime` refers to it by its file name.
    await run('xdg-mime', ['default', name, `x-scheme-handler/${scheme}`])
  }
}
