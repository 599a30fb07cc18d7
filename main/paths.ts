import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

const once = <T>(make: () => T) => {
  let value: T | undefined
  return () => (value ??= make())
}

function created(folder: string) {
  mkdirSync(folder, { recursive: true })
  return folder
}

/** What the program keeps between starts: sign-in, settings, logs, automation profiles. `CORVANTA_USER_DATA` names another place. */
export function userData(): string {
  const named = process.env.CORVANTA_USER_DATA
  if (named) return created(named)
  const home = homedir()
  if (process.platform === 'win32')
    return created(join(process.env.APPDATA ?? join(home, 'AppData/Roaming'), 'Corvanta'))
  if (process.platform === 'darwin') return created(join(home, 'Library/Application Support/Corvanta'))
  return created(join(process.env.XDG_CONFIG_HOME || join(home, '.config'), 'corvanta'))
}

/** The user's Downloads folder as the system names it. `CORVANTA_DOWNLOADS` names another one. */
export function downloads(): string {
  return created(process.env.CORVANTA_DOWNLOADS || systemDownloads())
}

const systemDownloads = once(() => {
  const fallback = join(homedir(), 'Downloads')
  if (process.platform !== 'linux') return fallback
  const table = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs')
  const entry = existsSync(table) && /^XDG_DOWNLOAD_DIR="(.+)"/m.exec(readFileSync(table, 'utf8'))
  return entry ? entry[1].replace('$HOME', homedir()) : fallback
})

/** The system's folder for short-lived files. */
export const temporary = () => tmpdir()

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

/** A build that is not packaged is a development build unless `NODE_ENV` is "production". */
export const isDevelopment = () => !isPackaged() && process.env.NODE_ENV !== 'production'
