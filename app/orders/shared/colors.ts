import { ask } from '@/core'

/** Names of all product colours. Empty if loading fails, so that pages stay usable. */
export async function fetchColorNames(): Promise<string[]> {
  try {
    const { data: colors } = await ask('POST /ColorTableGet', {}, { silent: true })
    return colors.map(({ name }) => name)
  } catch (error) {
    console.error('색상 테이블 가져오기 실패:', (error as Error).message)
    return []
  }
}
