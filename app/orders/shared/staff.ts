import { ask } from '@/core'

/** The names of the company's staff; none when they cannot be had, so that a form can go on without them. */
export async function fetchStaffNames(): Promise<string[]> {
  try {
    const { data: staff } = await ask('GET /companyMember/:companykey', {}, { silent: true })
    return staff.flatMap(({ name }) => name || [])
  } catch (error) {
    console.error('담당자 목록 조회 실패:', (error as Error).message)
    return []
  }
}
