import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import path, { join } from 'node:path'
import { appFolder } from '../paths'

/** Path of a file in the folder or its subfolders. Null for paths outside, which on Windows can be on another drive. */
export function resolveInside(folder: string, name: string, { resolve, sep } = path): string | null {
  const file = resolve(folder, name)
  return file.startsWith(resolve(folder) + sep) ? file : null
}

/** Reads a document template from the program's template folder. */
export async function readTemplate(name: string, folder = join(appFolder(), 'templates')) {
  const file = resolveInside(folder, String(name))
  try {
    if (!file || !existsSync(file))
      throw new Error(`파일을 찾을 수 없습니다: ${name}\n시도한 경로:\n${join(folder, String(name))}`)
    return { success: true as const, content: await readFile(file, 'utf8'), fileName: name }
  } catch (error) {
    const text = (error as Error).message || 'HTML 파일 읽기 실패'
    return { success: false as const, error: text, content: null }
  }
}
