import { createHash } from 'node:crypto'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { crc32 } from 'node:zlib'

/** Creates a ZIP archive. It checks no names, so that tests can use invalid paths. */
function zip(files: Record<string, string>): Buffer {
  const local: Buffer[] = []
  const central: Buffer[] = []
  let offset = 0
  for (const [name, content] of Object.entries(files)) {
    const [path, data] = [Buffer.from(name), Buffer.from(content)]
    const head = Buffer.alloc(26)
    head.writeUInt16LE(20, 0)
    head.writeUInt16LE(0x0800, 2)
    head.writeUInt32LE(crc32(data), 10)
    head.writeUInt32LE(data.length, 14)
    head.writeUInt32LE(data.length, 18)
    head.writeUInt16LE(path.length, 22)
    local.push(Buffer.from('PK\x03\x04'), head, path, data)
    const tail = Buffer.alloc(14)
    tail.writeUInt32LE(offset, 10)
    central.push(Buffer.from('PK\x01\x02\x14\x00'), head, tail, path)
    offset += 30 + path.length + data.length
  }
  const directory = Buffer.concat(central)
  const end = Buffer.alloc(18)
  const count = Object.keys(files).length
  end.writeUInt16LE(count, 4)
  end.writeUInt16LE(count, 6)
  end.writeUInt32LE(directory.length, 8)
  end.writeUInt32LE(offset, 12)
  return Buffer.concat([...local, directory, Buffer.from('PK\x05\x06'), end])
}

interface Published {
  version?: string
  scripts?: Record<string, string>
  digest?: string
}

/** Mock release feed. As in the real one, its assets come from another origin. */
export class ReleaseFeed {
  token = 'feed-token-0123456789'
  /** Requests as "path authorization". */
  readonly requests: string[] = []
  private assets: { name: string; data: Buffer; digest?: string }[] = []
  private programTag = 'v1.0.0'

  private constructor(
    private readonly feed: Server,
    private readonly storage: Server,
  ) {}

  static async start() {
    const servers = [createServer(), createServer()] as const
    for (const server of servers)
      await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', () => resolve()))
    const feed = new ReleaseFeed(...servers)
    feed.serve()
    return feed
  }

  private address = (server: Server) => `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  get url() {
    return this.address(this.feed)
  }

  publish({ version, scripts, digest }: Published, programTag = this.programTag) {
    this.programTag = programTag
    this.assets = []
    this.requests.length = 0
    if (version !== undefined)
      this.assets.push({ name: 'crawlers-version.json', data: Buffer.from(JSON.stringify({ version })) })
    if (!scripts) return
    const data = zip(scripts)
    const hash = createHash('sha256').update(data).digest('hex')
    this.assets.push({ name: 'crawlers.zip', data, digest: digest ?? `sha256:${hash}` })
  }

  private serve() {
    this.feed.on('request', ({ url = '', headers }, reply) => {
      this.requests.push(`${url} ${headers.authorization}`)
      if (headers.authorization !== `token ${this.token}`) return reply.writeHead(401).end()
      const name = /^\/assets\/(.+)/.exec(url)?.[1]
      if (name) return reply.writeHead(302, { location: `${this.address(this.storage)}/${name}` }).end()
      const assets = this.assets.map(({ name, digest }) => ({
        name,
        digest,
        url: `${this.url}/assets/${name}`,
      }))
      const isProgram = url.endsWith('/releases/latest')
      reply.end(JSON.stringify(isProgram ? { tag_name: this.programTag, assets: [] } : { assets }))
    })
    this.storage.on('request', ({ url = '', headers }, reply) => {
      this.requests.push(`storage${url} ${headers.authorization}`)
      reply.end(this.assets.find(({ name }) => url === `/${name}`)?.data)
    })
  }

  close() {
    for (const server of [this.feed, this.storage]) {
      server.close()
      server.closeAllConnections()
    }
  }
}
