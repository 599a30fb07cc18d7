import type { PartnerInstitution } from '@bridge/server'
import { $dialog, ask, companyKey, isOutcomeUnknown, showFailure } from '@/core'
import { ALL_AREAS, ALL_TYPES } from './institution'

async function isFavorite(companyId: string): Promise<boolean | null> {
  const all = { search: '', type: ALL_TYPES, area: ALL_AREAS, page: 1, perPage: 1000, include_stats: false }
  const reply = await ask('GET /getCompany', { ...all, favorite_filter: 'favorites' }, { silent: true })
  return reply.companies.some(({ company_id }) => company_id === companyId)
}

/** A star that is pressed twice in a row would be turned back. */
const pending = new Set<string>()

/** Turns the company's star on an institution over; answers how it is now, or null when it stays. */
export async function toggleFavorite({ company_id: companyId }: PartnerInstitution): Promise<boolean | null> {
  if (!companyKey()) {
    await $dialog.alert('error', '오류', '사업소 정보를 찾을 수 없습니다.')
    return null
  }
  if (pending.has(companyId)) return null
  pending.add(companyId)
  try {
    const { data } = await ask('POST /updateFavorite/:companyId', { companyId }, { silent: true })
    void $dialog.alert('success', '즐겨찾기 업데이트 완료', data.message, { brief: true })
    return data.favorite
  } catch (error) {
    void showFailure(error, '즐겨찾기 업데이트 실패', '즐겨찾기 업데이트에 실패했습니다.')
    return isOutcomeUnknown(error) ? await isFavorite(companyId).catch(() => null) : null
  } finally {
    pending.delete(companyId)
  }
}
