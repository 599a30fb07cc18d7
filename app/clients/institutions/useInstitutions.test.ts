// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { $dialog, $globalState } from '@/core'
import { fakeServer } from '@/testing/fake-server'
import { useInstitutions, type Institutions } from './useInstitutions'

test('a filter without results shows a message, a page that no longer exists does not; a deleted kind is removed from the filter', async () => {
  $globalState.company_key = 43
  const alert = vi.spyOn($dialog, 'alert').mockResolvedValue()
  const some = [{ num: 1, company_id: 'A1', company_name: '가온의원', companykey: 43 }]
  let types = [{ num: 1, type_code: '14', type_name: '약국', companykey: 43, share: 0 }]
  fakeServer({
    'GET /getCompanyTypes': () => ({ data: types }),
    'GET /getCompany': ({ page, area }) => {
      // 017 is the code of 제주, the last entry of `AREAS`.
      const isFound = area !== '017'
      // Page 2 is empty while the total is still 1, like a list that has become shorter.
      return { companies: isFound && page === 1 ? some : [], total: isFound ? 1 : 0, total_pages: 1 }
    },
  })
  let institutions!: Institutions
  // The composable runs in the setup of a real component, which renders nothing; the assignment
  // hands its state to the test.
  const setup = () => ((institutions = useInstitutions()), () => null)
  createApp({ setup }).mount(document.createElement('div'))
  const { list } = institutions
  list.filter.searchArea = '001'
  await vi.waitFor(() => expect(list.rows).toHaveLength(1))
  list.page = 2
  // The empty page 2 sends the list back to page 1. No message may appear, since there are
  // results.
  await vi.waitFor(() => expect([list.page, list.loading]).toEqual([1, false]))
  expect(alert).not.toHaveBeenCalled()
  list.filter.searchArea = '017'
  await vi.waitFor(() => expect(alert.mock.calls.join()).toContain('적용된 조건: 지역: 제주'))

  // Type 14 is known only from the server's list, so it disappears with the reload and the filter
  // falls back to 00.
  list.filter.searchType = '14'
  types = []
  await institutions.types.reload()
  await vi.waitFor(() => expect(list.filter.searchType).toBe('00'))
})
