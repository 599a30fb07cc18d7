import { ask } from '@/core'

/** The names of the colours that goods come in; none when they cannot be had, so that a page can go on without them. */
export async function fetchColorNames(): Promise<string[]> {
  try {
    const { data: colors } = await ask('POST /ColorTableGet', {}, { silent: true })
    return colors.map(({ name }) => name)
  } catch (error) {
    console.error('색상 테이블 가져오기 실패:', (error as Error).message)
    return []
  }
}
