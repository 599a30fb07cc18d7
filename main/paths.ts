import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync, lstatSync, mkdirSync, readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'

const once = <T>(make: () => T) => {
  let value: T | undefined
  return () => (value ??= make())
}

/** Creates the folder if necessary, and fails if it can't be used. */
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

/** Folder for sign-in data, settings, logs and browser profiles. `CORVANTA_USER_DATA` overrides it. */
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

/** The user's Downloads folder. `CORVANTA_DOWNLOADS` overrides it. */
export function downloads(): string {
  return ensureFolder('다운로드', process.env.CORVANTA_DOWNLOADS || systemDownloads())
}

/** Reads a folder's path from the output of `reg query`. */
export function parseShellFolder(answer: Buffer, env: NodeJS.ProcessEnv = process.env) {
  const read = (encoding: string) => new TextDecoder(encoding, { fatal: true }).decode(answer)
  let text: string
  try {
    text = read('utf-8')
  } catch {
    text = read('euc-kr') // Encoding of a Korean Windows console.
  }
  const folder = /REG_(?:EXPAND_)?SZ\s+(.+?)\s*$/m.exec(text)?.[1]
  return folder?.replace(/%([^%]+)%/g, (whole, name) => env[name] ?? whole)
}
const SHELL_FOLDERS = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders'
const DOWNLOADS = '{374DE290-123F-4565-9164-39C4925E467B}'

/** A user's folder on Windows. Users can move it to another drive, and OneDrive moves the desktop. */
function shellFolder(name: string) {
  const { stdout } = spawnSync('reg', ['query', SHELL_FOLDERS, '/v', name], { windowsHide: true })
  return (stdout && parseShellFolder(stdout)) || undefined
}
export const windowsDesktop = () => shellFolder('Desktop') ?? join(homedir(), 'Desktop')

const systemDownloads = once(() => {
  const fallback = join(homedir(), 'Downloads')
  if (process.platform === 'win32') return shellFolder(DOWNLOADS) ?? fallback
  if (process.platform !== 'linux') return fallback
  const table = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs')
  const entry = existsSync(table) && /^XDG_DOWNLOAD_DIR="(.+)"/m.exec(readFileSync(table, 'utf8'))
  return entry ? entry[1].replace('$HOME', homedir()) : fallback
})

/**
 * A temporary folder for patients' documents. On Linux all users share `/tmp`: if the folder belongs to another user,
 * this user gets one with another name.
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

/** Folder with `dist/`, `assets/`, `templates/` and `package.json`. */
export const appFolder = once(() => {
  let folder = import.meta.dirname
  while (!existsSync(join(folder, 'package.json')) && dirname(folder) !== folder) folder = dirname(folder)
  return folder
})

/** Path of a file in the host's build output. */
export const hostFile = (name: string) => join(appFolder(), 'dist/host', name)

const program = once(
  () =>
    JSON.parse(readFileSync(join(appFolder(), 'package.json'), 'utf8')) as {
      version: string
      packaged?: boolean
    },
)

export const programVersion = () => program().version

/** True in an installation created by `npm run package`. */
export const isPackaged = () => program().packaged === true

/** Folder with all versions of an installation and their common files. */
export const installationFolder = () => resolve(appFolder(), '../..')

/** A build that is not packaged is a development build unless `NODE_ENV` is "production". */
export const isDevelopment = () => !isPackaged() && process.env.NODE_ENV !== 'production'
