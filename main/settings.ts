import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { PageSettings } from '@bridge'
import { parseCommentedJson } from './commented-json'
import { log } from './log'
import { installationFolder, isPackaged, userData } from './paths'

/** URLs and keys of external services. URLs have no trailing slash; an empty text means "not configured". */
interface Settings {
  /** Origin of the central server. If empty, the program starts the mock server. */
  server: string
  brandSite: string
  imageStorage: string
  /** Repository with the releases of the program and the crawler scripts. Updates need a token. */
  releaseFeed: { api: string; repository: string; token: string }
  /** `channelKeys` holds the brand chat's key for each login id that may use it. */
  chat: {
    supportScript: string
    supportKey: string
    channelScript: string
    channelKeys: Record<string, string>
  }
  postcodeScript: string
  /** Host name of the Kakao authorisation server. */
  kakaoHost: string
  /** REST key of the program's Kakao app. */
  kakaoKey: string
  /** Website and phone number of the software vendor, shown on the login page. */
  homepage: string
  contactPhone: string
  firstPassword: string
  /** Portal of the insurance service where claims are registered. */
  portal: string
  /** Public site of the insurance service: consumables, models, notice prices. */
  publicSite: string
  /** Host names of the supplier shops. */
  shops: { haimedi: string[]; eroum: string[]; kaha: string[]; medall: string[] }
  couriers: { lotte: string; cj: string; hanjin: string; logen: string; post: string }
}

const defaults: Settings = {
  server: '',
  brandSite: '',
  imageStorage: '',
  releaseFeed: { api: 'https://api.github.com', repository: '', token: '' },
  chat: { supportScript: '', supportKey: 'corvanta', channelScript: '', channelKeys: {} },
  postcodeScript: 'https://t1.daumcdn.net/mapjsapi/bundle/postcode/prod/postcode.v2.js',
  kakaoHost: 'kauth.kakao.com',
  kakaoKey: '',
  homepage: '',
  contactPhone: '',
  firstPassword: '',
  portal: 'https://medicare.nhis.or.kr',
  publicSite: 'https://www.nhis.or.kr',
  shops: { haimedi: [], eroum: [], kaha: [], medall: [] },
  couriers: {
    lotte: 'https://www.lotteglogis.com',
    cj: 'https://trace.cjlogistics.com',
    hanjin: 'https://www.hanjin.com',
    logen: 'https://www.ilogen.com',
    post: 'https://service.epost.go.kr',
  },
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Settings that hold a URL. */
const URLS = [
  'server',
  'brandSite',
  'imageStorage',
  'postcodeScript',
  'homepage',
  'portal',
  'publicSite',
  'releaseFeed.api',
]
const isWebUrl = (text: string) => /^https?:\/\/[^/\s]/i.test(text) && URL.canParse(text)

/** Settings that need "https://", with the reason shown to the user. */
const UNENCRYPTED = '비밀번호와 환자 정보가 암호화되지 않고 서류도 열리지 않습니다'
const HTTPS_ONLY: Record<string, string> = {
  server: UNENCRYPTED,
  brandSite: UNENCRYPTED,
  imageStorage: UNENCRYPTED,
  'releaseFeed.api': '다른 사람이 토큰을 읽고 업데이트 파일을 바꿀 수 있습니다',
}
/** HTTPS, or HTTP on this computer. */
export const isSecure = ({ protocol, hostname }: URL) =>
  protocol === 'https:' ||
  (protocol === 'http:' && /(^|\.)localhost$|^127(\.\d+){3}$|^\[::1\]$/.test(hostname))

/** Returns nothing if the URL is valid. */
function findUrlError(name: string, text: string): string | undefined {
  if (!isWebUrl(text)) return '"https://" 또는 "http://"로 시작해야 합니다'
  const url = new URL(text)
  if (name in HTTPS_ONLY && !isSecure(url))
    return `"https://"로 시작해야 합니다. "http://"로는 ${HTTPS_ONLY[name]}`
  // A script from elsewhere could read the user's session.
  const { origin } = new URL(defaults.postcodeScript)
  if (name === 'postcodeScript' && url.origin !== origin) return `"${origin}"에 있어야 합니다`
}

/**
 * Merges the given values into the defaults. Values of the wrong type are reported and ignored. If a default record is
 * empty, any key with a text is accepted.
 */
function mergeSettings<T extends object>(
  base: T,
  given: unknown,
  report: (name: string, error: string) => void,
  path = '',
): T {
  const merged = { ...base } as Record<string, unknown>
  const anyName = Object.keys(base).length === 0 ? '' : undefined
  for (const [key, value] of Object.entries(isRecord(given) ? given : {})) {
    const name = path + key
    const wanted = merged[key] ?? anyName
    if (wanted === undefined) report(name, `"${name}"은(는) 알 수 없는 설정입니다.`)
    else if (isRecord(wanted) && isRecord(value))
      merged[key] = mergeSettings(wanted, value, report, name + '.')
    else if (Array.isArray(wanted) && Array.isArray(value) && value.every((item) => typeof item === 'string'))
      merged[key] = value
    else if (typeof wanted === 'string' && typeof value === 'string') {
      const given = value.trim().replace(/\/+$/, '')
      const text = name === 'server' ? given.replace(/\/api$/, '') : given
      const error = text && URLS.includes(name) && findUrlError(name, text)
      if (error) report(name, `"${name}" 주소는 ${error}: ${text}`)
      else merged[key] = text
    } else report(name, `"${name}" 값의 형식이 올바르지 않습니다.`)
  }
  return merged as T
}

const FILE = 'settings.json'
/** The file in the installation applies to all users of the computer. Without it, each user can have one. */
const settingsFiles = () =>
  [...(isPackaged() ? [installationFolder()] : []), userData()].map((folder) => join(folder, FILE))

function settingsFile(): string {
  const own = settingsFiles()
  return process.env.CORVANTA_SETTINGS || own.find(existsSync) || own.at(-1)!
}

/** Wrong names are common: Windows hides file extensions, and the example file has another one. */
const MISNAMED = /^settings(\.jsonc?)?\.(txt|jsonc)$/i

function findMisnamed(files: string[]) {
  const folders = files.map(dirname).filter(existsSync)
  const name = folders.flatMap((folder) => readdirSync(folder)).find((other) => MISNAMED.test(other))
  return name ? [`"${name}" 파일의 이름을 "${FILE}"으로 바꿔 주세요.`] : []
}

/** Windows editors may save the file as UTF-16. */
function readText(file: string) {
  const bytes = readFileSync(file)
  return new TextDecoder(bytes[0] === 0xff && bytes[1] === 0xfe ? 'utf-16le' : 'utf-8').decode(bytes)
}

/** Reads the file without caching. Invalid values are reported in `errors` and replaced by those of `base`. */
export function readSettings(file = settingsFile(), base = defaults) {
  const errors: string[] = []
  if (!existsSync(file)) {
    errors.push(
      ...(process.env.CORVANTA_SETTINGS
        ? ['설정 파일을 찾을 수 없습니다.']
        : findMisnamed([file, ...settingsFiles()])),
    )
    return { settings: base, errors }
  }
  try {
    const { value, lineOf, repeated } = parseCommentedJson(readText(file))
    const report = (name: string, error: string) => errors.push(`${lineOf(name)}번째 줄: ${error}`)
    if (!isRecord(value)) report('', '설정은 중괄호 { } 안에 적어 주세요.')
    for (const name of repeated) report(name, `"${name}" 설정이 두 번 적혀 있습니다.`)
    return { settings: mergeSettings(base, value, report), errors }
  } catch (error) {
    return { settings: base, errors: [(error as Error).message] }
  }
}

let current: Settings | null = null

export function settings(): Settings {
  return (current ??= readSettings().settings)
}

/**
 * Logs errors in the settings file. Throws if they leave the program without a server: it would then start as a demo
 * instead of showing the firm's data.
 */
export function checkSettings() {
  const { settings, errors } = readSettings()
  const where = `설정 파일: ${settingsFile()}`
  if (errors.length && !settings.server) throw new Error([...errors, where].join('\n'))
  for (const error of errors) log.warn('Settings', `${error} (${where})`)
}

/** The settings file still overrides these. */
export function setDefaultSites(sites: Pick<Settings, 'portal' | 'publicSite' | 'shops'>) {
  current = readSettings(settingsFile(), { ...defaults, ...sites }).settings
}

export function pageSettings(serverOrigin: string): PageSettings {
  const { server, brandSite, imageStorage, chat, postcodeScript, kakaoHost, kakaoKey, publicSite } =
    settings()
  // The demo shows examples where an installation shows its own values.
  const homepage = settings().homepage || (server ? '' : 'https://www.example.com')
  const contactPhone = settings().contactPhone || (server ? '' : '010-0000-0000')
  return {
    serverOrigin,
    brandSite: brandSite || serverOrigin,
    imageStorage: imageStorage || serverOrigin,
    chat,
    postcodeScript,
    kakao: { host: kakaoHost, key: kakaoKey },
    insurerSite: publicSite,
    homepage,
    contactPhone,
    firstPassword: settings().firstPassword,
  }
}
