import type { PartnerInstitution } from '@bridge/server'
import { $dialog, ask, companyKey, isOutcomeUnknown, showFailure } from '@/core'
import { ALL_AREAS, ALL_TYPES } from './institution'

async function isFavorite(companyId: string): Promise<boolean | null> {
  const all = { search: '', type: ALL_TYPES, area: ALL_AREAS, page: 1, perPage: 1000, include_stats: false }
  const reply = await ask('GET /getCompany', { ...all, favorite_filter: 'favorites' }, { silent: true })
  return reply.companies.some(({ company_id }) => company_id === companyId)
}

/** Institutions with a running request: a double click must not toggle twice. */
const pending = new Set<string>()

/** Adds or removes a favourite of the company. Returns the new state, or null if the list should stay as it is. */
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
