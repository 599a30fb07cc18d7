import type { PartnerInstitution } from '@bridge/server'
import { $dialog, ask, companyKey, tellFailure } from '@/core'

/** Turns the company's star on an institution over; answers how it is now, or null when it stays. */
export async function toggleFavorite({ company_id: companyId }: PartnerInstitution): Promise<boolean | null> {
  if (!companyKey()) {
    await $dialog.alert('error', '오류', '사업소 정보를 찾을 수 없습니다.')
    return null
  }
  try {
    const { data } = await ask('POST /updateFavorite/:companyId', { companyId }, { silent: true })
    void $dialog.alert('success', '즐겨찾기 업데이트 완료', data.message, { brief: true })
    return data.favorite
  } catch (error) {
    void tellFailure(error, '즐겨찾기 업데이트 실패', '즐겨찾기 업데이트에 실패했습니다.')
    return null
  }
}
