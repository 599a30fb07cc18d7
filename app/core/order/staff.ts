import { $globalState, ask } from '@/core'

/** The names of the company's staff; where they cannot be had, the user's own, so that a form can go on. */
export async function fetchStaffNames(): Promise<string[]> {
  try {
    const { data: staff } = await ask('GET /companyMember/:companykey', {}, { silent: true })
    return staff.flatMap(({ name }) => name || [])
  } catch (error) {
    console.error('담당자 목록 조회 실패:', (error as Error).message)
    return [$globalState.manager_name].filter(Boolean)
  }
}
