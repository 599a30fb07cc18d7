import { buffer } from 'node:stream/consumers'
import { fromBufferPromise } from 'yauzl'

export interface ScriptFile {
  /** Relative path with forward slashes. */
  name: string
  data: Buffer
}

/** Reads a release's archive. The ZIP library rejects archives with paths outside their folder. */
export async function readScriptArchive(bytes: Buffer): Promise<ScriptFile[]> {
  try {
    return await readFiles(bytes)
  } catch (error) {
    throw new Error(`압축 파일이 올바르지 않아 설치하지 않았습니다: ${(error as Error).message}`)
  }
}

async function readFiles(bytes: Buffer): Promise<ScriptFile[]> {
  const archive = await fromBufferPromise(bytes)
  const files: ScriptFile[] = []
  for await (const entry of archive.eachEntry()) {
    if (entry.fileName.endsWith('/')) continue
    files.push({ name: entry.fileName, data: await buffer(await archive.openReadStreamPromise(entry)) })
  }
  return files
}
