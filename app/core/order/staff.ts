import { $globalState, ask } from '@/core'

/** Names of the company's staff. Rejects if they can't be read. */
export async function readStaffNames(): Promise<string[]> {
  const { data: staff } = await ask('GET /companyMember/:companykey', {}, { silent: true })
  return staff.flatMap(({ name }) => name || [])
}

/** The same for forms: if loading fails, only the user's name, so that they stay usable. */
export async function fetchStaffNames(): Promise<string[]> {
  try {
    return await readStaffNames()
  } catch (error) {
    console.error('담당자 목록 조회 실패:', (error as Error).message)
    return [$globalState.manager_name].filter(Boolean)
  }
}
