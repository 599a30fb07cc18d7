import { createHash } from 'node:crypto'
import { log } from './log'
import { trustSystemCertificates } from './server-requests/certificates'
import { isSecure, settings } from './settings'

export interface FeedAsset {
  name: string
  url: string
  /** "sha256:" and the hash in hexadecimal digits; older releases have none. */
  digest?: string | null
}
export interface FeedRelease {
  tag_name?: string
  name?: string | null
  published_at?: string
  draft?: boolean
  prerelease?: boolean
  assets?: FeedAsset[]
}

/** The feed responded, but not with the requested data. */
class FeedError extends Error {
  constructor(
    message: string,
    readonly status?: number,
  ) {
    super(message)
  }
}

const MAX_REDIRECTS = 5

/** Without a release feed the installation does not update itself. */
export const hasReleaseFeed = () => Boolean(settings().releaseFeed.repository && settings().releaseFeed.token)

async function request(address: string, accept: string, limit: number | AbortSignal): Promise<Response> {
  const { api, token } = settings().releaseFeed
  const signal = typeof limit === 'number' ? AbortSignal.timeout(limit) : limit
  let url = new URL(address)
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    if (!isSecure(url)) throw new FeedError(`암호화되지 않은 주소에서는 받지 않습니다: ${url.origin}`)
    // Assets come from other hosts, which must not get the token.
    const isFeed = url.origin === new URL(api).origin
    const headers: Record<string, string> = { Accept: accept, 'User-Agent': 'Corvanta' }
    if (isFeed) headers.Authorization = `token ${token}`
    trustSystemCertificates(url)
    const reply = await fetch(url, { headers, redirect: 'manual', signal })
    const next = reply.status >= 300 && reply.status < 400 && reply.headers.get('location')
    if (!next) {
      if (!reply.ok) throw new FeedError(`HTTP ${reply.status}`, reply.status)
      return reply
    }
    await reply.body?.cancel()
    url = new URL(next, url)
  }
  throw new FeedError(`too many redirects (${MAX_REDIRECTS})`)
}

async function fetchJson(path: string) {
  const { api, repository } = settings().releaseFeed
  if (!hasReleaseFeed())
    throw new FeedError('업데이트 저장소가 설정되어 있지 않습니다. 관리자에게 문의하세요.')
  const address = `${api}/repos/${repository}/releases${path}`
  return (await request(address, 'application/vnd.github.v3+json', 10_000)).json()
}

/** `path` is "latest" or "tags/<tag>". */
export const fetchRelease = (path: string): Promise<FeedRelease> => fetchJson('/' + path)

/** The newest releases of the program and of the crawler scripts. */
export const fetchReleases = (): Promise<FeedRelease[]> => fetchJson('?per_page=50')

export const findAsset = (release: FeedRelease, name: string) =>
  release.assets?.find((asset) => asset.name === name)

/** Streams an asset. The caller checks the digest. */
export const openAsset = (asset: FeedAsset, signal: AbortSignal) =>
  request(asset.url, 'application/octet-stream', signal)

/** Downloads an asset and checks its digest. Older releases have none. */
export async function downloadAsset(asset: FeedAsset, limit: number): Promise<Buffer> {
  const reply = await request(asset.url, 'application/octet-stream', limit)
  const bytes = Buffer.from(await reply.arrayBuffer())
  if (!asset.digest) log.warn('Crawler Update', `${asset.name}: 검증할 digest 가 없습니다.`)
  else if (asset.digest.toLowerCase() !== `sha256:${createHash('sha256').update(bytes).digest('hex')}`)
    throw new FeedError(`${asset.name} 파일이 손상되었거나 변조되었습니다(SHA-256 불일치).`)
  return bytes
}
