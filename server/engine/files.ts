import { randomBytes } from 'node:crypto'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { extname, join } from 'node:path'
import type { Records, Row, Tables } from './store'

/** A file that came with a request; its bytes lie in a temporary place until somebody keeps them. */
export interface Upload {
  field: string
  name: string
  type: string
  size: number
  path: string
}

/** A file that the server makes itself. */
interface NewFile {
  name: string
  type?: string
  bytes: Uint8Array
}

/** A file that is drawn when somebody first looks at it; what `sketch` says is for whoever draws it. */
interface Sketch {
  name: string
  sketch: Row
}

/** Every stored file of every kind; whoever owns it may add fields of its own (a tag, a period). */
export const fileTables: Tables = {
  files: {
    columns: { key: 'text', kind: 'text', owner: 'text', name: 'text', type: 'text', size: 'integer' },
    indexes: ['key', 'kind, owner'],
  },
}

const types: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.pdf': 'application/pdf',
  '.txt': 'text/plain; charset=utf-8',
  '.csv': 'text/csv; charset=utf-8',
  '.zip': 'application/zip',
  '.xls': 'application/vnd.ms-excel',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
}

export function typeOfFile(name: string, claimed = ''): string {
  return types[extname(name).toLowerCase()] ?? (claimed || 'application/octet-stream')
}

/** The bytes and the type of "data:image/png;base64,..."; text without such a head is taken as base64. */
export function decodeDataUrl(text: unknown): { bytes: Buffer; type: string } {
  const [, type = '', data = ''] = /^(?:data:([^;,]*)[^,]*,)?(.*)$/s.exec(String(text ?? ''))!
  return { bytes: Buffer.from(data, 'base64'), type }
}

/** Stored files of one company: a row in `files`, the bytes on disk, an address that anyone who knows it can open. */
export class Files {
  constructor(
    private readonly folder: string,
    /** Known once the server listens. */
    private readonly address: { origin: string },
    private readonly records: Records,
    private readonly draw: (sketch: Row) => Uint8Array = () => Buffer.alloc(0),
  ) {
    mkdirSync(join(folder, 'incoming'), { recursive: true })
  }

  of(records: Records): Files {
    return new Files(this.folder, this.address, records, this.draw)
  }

  /** Keeps a file for its owner, such as `{ kind: 'order', owner: 17 }`, and answers its row with its `url`. */
  store(file: Upload | NewFile | Sketch, about: { kind: string; owner: string | number } & Row): Row {
    const key = randomBytes(16).toString('hex')
    const path = join(this.folder, key)
    if ('path' in file) copyFileSync(file.path, path)
    else if ('bytes' in file) writeFileSync(path, file.bytes)
    const row = this.records.add('files', {
      name: file.name.normalize('NFC'),
      ...('sketch' in file
        ? { type: typeOfFile(file.name), size: 0, sketch: file.sketch }
        : { type: typeOfFile(file.name, file.type), size: statSync(path).size }),
      ...about,
      owner: String(about.owner),
      key,
    })
    return 'sketch' in file ? row : this.withAddress(row)
  }

  /** Gives another owner of the same kind files of their own with the same bytes. */
  copyAll(kind: string, from: string | number, to: string | number): void {
    for (const row of this.records.list('files', { kind, owner: String(from) })) {
      const key = randomBytes(16).toString('hex')
      if (!row.sketch) copyFileSync(this.pathOf(row.key), join(this.folder, key))
      this.records.add('files', { ...row, id: undefined, owner: String(to), key })
    }
  }

  /** The files of an owner, or of several, newest first, each with its `url`. */
  list(kind: string, owner: string | number | (string | number)[]): Row[] {
    const whose = Array.isArray(owner) ? owner.map(String) : String(owner)
    return this.records
      .list('files', { kind, owner: whose }, { sort: 'id desc' })
      .map((row) => this.withAddress(row))
  }

  get(key: unknown): Row | undefined {
    const row = this.records.first('files', { key: String(key) })
    return row && this.withAddress(row)
  }

  bytes(key: string): Buffer {
    return readFileSync(this.pathOf(key))
  }

  pathOf(key: string): string {
    return join(this.folder, key.replace(/[^0-9a-f]/g, ''))
  }

  change(key: string, values: Row): Row | undefined {
    const row = this.records.first('files', { key })
    return row && this.withAddress(this.records.change('files', row.id, values)!)
  }

  /** Forgets a file; its bytes go once the change is certain. */
  remove(key: string): boolean {
    if (!this.records.remove('files', { key })) return false
    this.records.afterCommit(() => rmSync(this.pathOf(key), { force: true }))
    return true
  }

  removeAll(kind: string, owner: string | number): void {
    for (const { key } of this.list(kind, owner)) this.remove(key)
  }

  /** The key inside an address of ours; addresses change with the port, so records hold keys. */
  keyIn(address: unknown): string | undefined {
    return /\/files\/([0-9a-f]{32})\b/.exec(String(address ?? ''))?.[1]
  }

  /** Bytes without a row are left by a process that ended between the two. */
  sweep(): void {
    const known = new Set(this.records.query('select key from files').map((row) => row.key))
    for (const name of readdirSync(this.folder)) {
      if (name !== 'incoming' && !known.has(name)) rmSync(join(this.folder, name), { force: true })
    }
    for (const name of readdirSync(join(this.folder, 'incoming'))) rmSync(join(this.folder, 'incoming', name))
  }

  exists(key: string): boolean {
    return existsSync(this.pathOf(key))
  }

  private withAddress(row: Row): Row {
    if (row.sketch) {
      const bytes = this.draw(row.sketch)
      writeFileSync(this.pathOf(row.key), bytes)
      row = this.records.change('files', row.id, { size: bytes.length, sketch: null })!
    }
    return { ...row, url: `${this.address.origin}/files/${row.key}/${encodeURIComponent(row.name)}` }
  }
}
