import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join, relative, resolve } from 'node:path'
import { appFolder } from '../paths'

/** Reads a document template that is shipped with the program. Nothing outside the template folder exists for it. */
export async function readTemplate(name: string, folder = join(appFolder(), 'templates')) {
  const file = resolve(folder, String(name))
  try {
    if (!/^\w/.test(relative(folder, file)) || !existsSync(file))
      throw new Error(`파일을 찾을 수 없습니다: ${name}\n시도한 경로:\n${join(folder, String(name))}`)
    return { success: true as const, content: await readFile(file, 'utf8'), fileName: name }
  } catch (error) {
    const text = (error as Error).message || 'HTML 파일 읽기 실패'
    return { success: false as const, error: text, content: null }
  }
}
