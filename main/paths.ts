import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync, lstatSync, mkdirSync, readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'

const once = <T>(make: () => T) => {
  let value: T | undefined
  return () => (value ??= make())
}

/** A folder that the program cannot do without. */
function ensureFolder(what: string, folder: string, access = constants.F_OK) {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    accessSync(folder, access)
    return folder
  } catch (error) {
    const text = `${what} 폴더를 사용할 수 없습니다: ${folder}\n드라이브가 연결되어 있고 쓸 수 있는지 확인해 주세요.`
    throw new Error(text, { cause: error })
  }
}

/** What the program keeps between starts: sign-in, settings, logs, automation profiles. `CORVANTA_USER_DATA` names another place. */
export function userData(): string {
  return ensureFolder('데이터', process.env.CORVANTA_USER_DATA || systemUserData(), constants.W_OK)
}

function systemUserData() {
  const home = homedir()
  if (process.platform === 'win32')
    return join(process.env.APPDATA ?? join(home, 'AppData/Roaming'), 'Corvanta')
  if (process.platform === 'darwin') return join(home, 'Library/Application Support/Corvanta')
  return join(process.env.XDG_CONFIG_HOME || join(home, '.config'), 'corvanta')
}

/** The user's Downloads folder as the system names it. `CORVANTA_DOWNLOADS` names another one. */
export function downloads(): string {
  return ensureFolder('다운로드', process.env.CORVANTA_DOWNLOADS || systemDownloads())
}

/** The user may have moved the folder, to another drive for instance; the registry knows where it is. */
export function parseDownloadsFolder(answer: Buffer, env: NodeJS.ProcessEnv = process.env) {
  const read = (encoding: string) => new TextDecoder(encoding, { fatal: true }).decode(answer)
  let text: string
  try {
    text = read('utf-8')
  } catch {
    text = read('euc-kr') // What a Korean Windows speaks on its console.
  }
  const folder = /REG_(?:EXPAND_)?SZ\s+(.+?)\s*$/m.exec(text)?.[1]
  return folder?.replace(/%([^%]+)%/g, (whole, name) => env[name] ?? whole)
}
const SHELL_FOLDERS = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders'
const DOWNLOADS = '{374DE290-123F-4565-9164-39C4925E467B}'

const systemDownloads = once(() => {
  const fallback = join(homedir(), 'Downloads')
  if (process.platform === 'win32') {
    const { stdout } = spawnSync('reg', ['query', SHELL_FOLDERS, '/v', DOWNLOADS], { windowsHide: true })
    return (stdout && parseDownloadsFolder(stdout)) || fallback
  }
  if (process.platform !== 'linux') return fallback
  const table = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs')
  const entry = existsSync(table) && /^XDG_DOWNLOAD_DIR="(.+)"/m.exec(readFileSync(table, 'utf8'))
  return entry ? entry[1].replace('$HOME', homedir()) : fallback
})

/** The system's folder for short-lived files. */
export const tempFolder = () => tmpdir()

/**
 * A folder in there for papers of patients. On Linux all users share the system's folder: what somebody else has made
 * under this name is theirs to read, or keeps this user out.
 */
export function privateTempFolder(name: string): string {
  const user = process.getuid?.()
  const mayUse = (folder: string) => {
    const owner = lstatSync(folder, { throwIfNoEntry: false })?.uid
    return user === undefined || owner === undefined || owner === user
  }
  const folder = [name, `${name}-${user}`].map((name) => join(tmpdir(), name)).find(mayUse)
  if (!folder) throw new Error(`임시 폴더를 사용할 수 없습니다: ${join(tmpdir(), name)}`)
  return folder
}

/** Where the program's own files lie: `dist/`, `assets/`, `templates/` and `package.json`. */
export const appFolder = once(() => {
  let folder = import.meta.dirname
  while (!existsSync(join(folder, 'package.json')) && dirname(folder) !== folder) folder = dirname(folder)
  return folder
})

/** A file that the build lays beside the host's own script. */
export const hostFile = (name: string) => join(appFolder(), 'dist/host', name)

const program = once(
  () =>
    JSON.parse(readFileSync(join(appFolder(), 'package.json'), 'utf8')) as {
      version: string
      packaged?: boolean
    },
)

export const programVersion = () => program().version

/** True in an installation that `npm run package` made. */
export const isPackaged = () => program().packaged === true

/** Holds the versions of an installation, and what counts for all of them. */
export const installationFolder = () => resolve(appFolder(), '../..')

/** A build that is not packaged is a development build unless `NODE_ENV` is "production". */
export const isDevelopment = () => !isPackaged() && process.env.NODE_ENV !== 'production'
