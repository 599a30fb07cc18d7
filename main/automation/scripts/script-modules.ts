import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join, sep } from 'node:path'
import { log } from '../../log'
import { inspectDriverRuntime } from './driver-runtime'
import type { LogStreamer, ProfileCleanup, ScriptBrowser, ScriptRunner } from './script-contract'
import { scriptSources } from './script-folders'

export const CRAWLER_MODULE_MISSING = 'CRAWLER_MODULE_MISSING'
const DAMAGED =
  '크롤링 구성 파일이 손상되었습니다. 프로그램을 다시 시작하면 자동으로 복구를 시도합니다. 계속되면 프로그램을 다시 설치해 주세요.'

/** The crawler scripts are missing or damaged. The message tells the user what to do. */
export class CrawlerModuleMissing extends Error {
  readonly code = CRAWLER_MODULE_MISSING
  constructor(cause: unknown) {
    super(DAMAGED, { cause })
  }
}

/** The scripts use `require`. Inside a package of ES modules their folder needs a package.json for that. */
function allowRequire(folder: string) {
  for (let at = folder; ; at = dirname(at)) {
    const description = join(at, 'package.json')
    if (existsSync(description)) {
      if (at !== folder && JSON.parse(readFileSync(description, 'utf8')).type === 'module')
        writeFileSync(join(folder, 'package.json'), '{ "type": "commonjs" }\n')
      return
    }
    if (dirname(at) === at) return
  }
}

function load<T>(folder: string, file: string): T {
  allowRequire(folder)
  return createRequire(join(folder, file))(join(folder, file))
}

const folderError = (candidates: string[]) =>
  new Error(`crawlers 폴더를 찾을 수 없습니다: ${candidates.join(', ')}`)

interface ScriptClasses {
  Browser: new () => ScriptBrowser
  Runner: new (category: string) => ScriptRunner
}

/** Finds the scripts' folder and loads each module on first use. */
export class ScriptModules {
  private path: string | null = null
  private streamerFactory: (() => LogStreamer | null) | null = null
  private classes: ScriptClasses | null = null

  constructor(private readonly candidates: () => string[] = scriptSources) {}

  /** True once scripts are loaded: they may load others later. */
  get isInUse() {
    return this.classes !== null
  }

  /** Chooses the folder and loads the log streamer. Without scripts the program works without a streamer. */
  loadStreamer() {
    const candidates = this.candidates()
    this.path =
      candidates.find((folder) => existsSync(join(folder, 'logStreamer.js'))) ??
      candidates.find((folder) => existsSync(folder)) ??
      null
    try {
      if (!this.path) throw folderError(candidates)
      this.streamerFactory = load<{ getStreamer: () => LogStreamer | null }>(
        this.path,
        'logStreamer.js',
      ).getStreamer
    } catch (error) {
      this.streamerFactory = null
      log.warn('Crawler', `logStreamer 로드 실패: ${firstLine(error)}`)
    }
  }

  /** Clears the module cache after new scripts were installed. */
  unload() {
    const { cache } = createRequire(import.meta.url)
    const folders = this.candidates().map((folder) => folder + sep)
    for (const file of Object.keys(cache))
      if (folders.some((folder) => file.startsWith(folder))) delete cache[file]
    this.classes = this.streamerFactory = null
  }

  streamer(): LogStreamer | null {
    return this.streamerFactory?.() ?? null
  }

  /** Prefers a copy with a complete driver library. */
  private chooseFolder(): string | null {
    const complete = this.candidates().filter((folder) => existsSync(join(folder, 'webDriverManager.js')))
    if (complete.length < 2) return complete[0] ?? this.path
    const sound = complete.filter((folder) => {
      const { ok, missing } = inspectDriverRuntime(folder)
      if (!ok) log.warn('Crawler', `드라이버 구성 손상 (${folder}): ${missing.slice(0, 5).join(', ')}`)
      return ok
    })
    if (this.path && sound.includes(this.path)) return this.path
    if (sound[0] && this.path)
      log.info('Crawler', `logStreamer 와 다른 폴더에서 크롤러를 불러옵니다: ${sound[0]}`)
    return sound[0] ?? complete[0]
  }

  /** Throws `CrawlerModuleMissing` if the scripts can't be loaded. */
  ensureLoaded(): ScriptClasses {
    if (this.classes) return this.classes
    const folder = this.chooseFolder()
    try {
      if (!folder) throw folderError(this.candidates())
      const Browser = load<ScriptClasses['Browser']>(folder, 'webDriverManager.js')
      const { CrawlingManager: Runner } = load<{ CrawlingManager: ScriptClasses['Runner'] }>(
        folder,
        'crawlingManager.js',
      )
      return (this.classes = { Browser, Runner })
    } catch (error) {
      log.error('Crawler', `모듈 로드 실패 (${folder}): ${firstLine(error)}`)
      throw new CrawlerModuleMissing(error)
    }
  }

  /** Lets the scripts delete unused browser profiles. Null if they can't do that. */
  async cleanupStaleProfiles(options: object = {}): Promise<ProfileCleanup | null> {
    if (!this.path || !existsSync(join(this.path, 'tempProfiles.js'))) return null
    const scripts = load<{ cleanupStaleProfiles?: (options: object) => Promise<ProfileCleanup> }>(
      this.path,
      'tempProfiles.js',
    )
    return (await scripts.cleanupStaleProfiles?.(options)) ?? null
  }
}

const firstLine = (error: unknown) => String((error as Error)?.message ?? error).split('\n')[0]
