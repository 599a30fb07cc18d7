import { $apiUrls, $http, companyKey } from '@/core'

/** The names of the company's staff; none when they cannot be had, so that a form can go on without them. */
export async function fetchStaffNames(): Promise<string[]> {
  try {
    const { data } = await $http.get(`${$apiUrls.corvanta}/companyMember/${companyKey()}`, { silent: true })
    const staff: { name?: string }[] = data?.code === 200 && Array.isArray(data.data) ? data.data : []
    return staff.flatMap(({ name }) => name || [])
  } catch (error) {
    console.error('담당자 목록 조회 실패:', (error as Error).message)
    return []
  }
}
