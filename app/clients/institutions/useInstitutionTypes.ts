import { ask } from '@/core'
import { useList } from '@/shell/ui'

/** The kinds of institutions: the shared ones and the company's own. */
export const useInstitutionTypes = () =>
  useList({
    key: 'num',
    read: async (_, request) => (await ask('GET /getCompanyTypes', {}, request)).data,
    failed: '거래처 유형을 불러오지 못했습니다.',
  })
