import { $globalState, ask } from '@/core'

/** Names of the company's staff. If loading fails, only the user's, so that forms stay usable. */
export async function fetchStaffNames(): Promise<string[]> {
  try {
    const { data: staff } = await ask('GET /companyMember/:companykey', {}, { silent: true })
    return staff.flatMap(({ name }) => name || [])
  } catch (error) {
    console.error('담당자 목록 조회 실패:', (error as Error).message)
    return [$globalState.manager_name].filter(Boolean)
  }
}
