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

/** An uploaded file. Its bytes are deleted after the request; `Files.store` keeps a copy. */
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

/** A file that is drawn from `sketch` when it is first read. */
interface Sketch {
  name: string
  sketch: Row
}

/** All stored files. Code that stores one may add fields, such as a tag or a period. */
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

/** Decodes "data:image/png;base64,..."; text without this prefix is read as base64. */
export function decodeDataUrl(text: unknown): { bytes: Buffer; type: string } {
  const [, type = '', data = ''] = /^(?:data:([^;,]*)[^,]*,)?(.*)$/s.exec(String(text ?? ''))!
  return { bytes: Buffer.from(data, 'base64'), type }
}

/** The stored files of one company: a row in `files`, the bytes on disk, and a URL that needs no login. */
export class Files {
  constructor(
    private readonly folder: string,
    /** Set when the server starts to listen. */
    private readonly address: { origin: string },
    private readonly records: Records,
    private readonly draw: (sketch: Row) => Uint8Array = () => Buffer.alloc(0),
  ) {
    mkdirSync(join(folder, 'incoming'), { recursive: true })
  }

  of(records: Records): Files {
    return new Files(this.folder, this.address, records, this.draw)
  }

  /** Stores a file for an owner such as `{ kind: 'order', owner: 17 }`. Returns its row; a sketch has no `url` yet. */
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
    return 'sketch' in file ? row : this.withUrl(row)
  }

  /** Copies all files of an owner to another one of the same kind. */
  copyAll(kind: string, from: string | number, to: string | number): void {
    for (const row of this.records.list('files', { kind, owner: String(from) })) {
      const key = randomBytes(16).toString('hex')
      if (!row.sketch) copyFileSync(this.pathOf(row.key), join(this.folder, key))
      this.records.add('files', { ...row, id: undefined, owner: String(to), key })
    }
  }

  /** The files of an owner, or of several, newest first, each with its `url`. */
  list(kind: string, owner: string | number | (string | number)[]): Row[] {
    const owners = Array.isArray(owner) ? owner.map(String) : String(owner)
    return this.records
      .list('files', { kind, owner: owners }, { sort: 'id desc' })
      .map((row) => this.withUrl(row))
  }

  get(key: unknown): Row | undefined {
    const row = this.records.first('files', { key: String(key) })
    return row && this.withUrl(row)
  }

  bytes(key: string): Buffer {
    return readFileSync(this.pathOf(key))
  }

  pathOf(key: string): string {
    return join(this.folder, key.replace(/[^0-9a-f]/g, ''))
  }

  change(key: string, values: Row): Row | undefined {
    const row = this.records.first('files', { key })
    return row && this.withUrl(this.records.change('files', row.id, values)!)
  }

  /** Deletes a file. Its bytes are deleted after the commit. */
  remove(key: string): boolean {
    if (!this.records.remove('files', { key })) return false
    this.records.afterCommit(() => rmSync(this.pathOf(key), { force: true }))
    return true
  }

  removeAll(kind: string, owner: string | number): void {
    for (const { key } of this.list(kind, owner)) this.remove(key)
  }

  /** The key in a URL of this server. Records store keys, because the URLs change with the port. */
  keyIn(address: unknown): string | undefined {
    return /\/files\/([0-9a-f]{32})\b/.exec(String(address ?? ''))?.[1]
  }

  /** Deletes files without a row and unfinished uploads, left by a process that was killed. */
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

  private withUrl(row: Row): Row {
    if (row.sketch) {
      const bytes = this.draw(row.sketch)
      writeFileSync(this.pathOf(row.key), bytes)
      row = this.records.change('files', row.id, { size: bytes.length, sketch: null })!
    }
    return { ...row, url: `${this.address.origin}/files/${row.key}/${encodeURIComponent(row.name)}` }
  }
}
