/*
 * Lists the company's logins per supplier shop and lets one shop at a time be edited or deleted.
 * The rows are computed from the logins query, so they follow each renewal of it. Choosing a row
 * sets the shop being edited and fills the form. Saving or deleting ends in one shared step that
 * closes the edit if it concerns that shop, renews the query and tells the caller.
 */
import { SHOPS, type ShopKey } from '@bridge/index'
import { computed, shallowRef, watch } from 'vue'
import { $dialog, $toast, ask, showFailure } from '@/core'
import { useForm, useQuery } from '@/shell/ui'

/** The company's logins for supplier shops, without passwords. */
export const useShopLogins = () =>
  useQuery(async (request) => {
    const { data } = await ask('GET /getCatalogAccounts', {}, request)
    return data.map(({ num, site_id, login_id }) => ({ num, site_id, login_id }))
  }, '사이트 계정을 불러오지 못했습니다.')

/** Edits the logins. Stored passwords are never kept here, so each edit needs a new one. */
export function useCatalogAccounts(onChange: () => void, first?: ShopKey) {
  const accounts = useShopLogins()
  const editing = shallowRef<{ site: ShopKey; name: string; isUpdate: boolean } | null>(null)

  /** One row per shop. If a shop has several logins, the first is used everywhere. */
  const sites = computed(() =>
    (Object.keys(SHOPS) as ShopKey[]).map((site) => {
      // With no stored login, num stays undefined; editing and deleting both use this to tell a
      // new shop from a stored one.
      const account = accounts.data?.find(({ site_id }) => site_id === site)
      return { site, name: SHOPS[site], loginId: account?.login_id ?? '', num: account?.num }
    }),
  )
  type Site = (typeof sites.value)[number]
  // Runs once, when the logins first arrive, to open the shop asked for by the caller. Without the
  // limit, the renewal after each save would open that shop again.
  watch(
    () => accounts.data,
    () => {
      const wanted = sites.value.find(({ site }) => site === first)
      if (wanted) void selectSite(wanted)
    },
    { once: true },
  )

  const account = useForm({
    fields: { login_id: '', login_pw: '' },
    read: async (request) => {
      const { data } = await ask('GET /getCatalogAccounts', {}, request)
      const stored = data.find(({ site_id }) => site_id === editing.value?.site)
      return stored ? { login_id: stored.login_id, login_pw: '' } : null
    },
    labels: { login_id: '아이디', login_pw: '비밀번호' },
    required: ['login_id', 'login_pw'],
    missing: ['입력 오류', '아이디와 비밀번호를 모두 입력해주세요.'],
    async save({ login_id, login_pw }, request) {
      // Needs a selected shop. The name is taken before the request, so the success message names
      // the saved shop whatever is selected later.
      const { site: site_id, name } = editing.value!
      const login = { login_id: login_id.trim(), login_pw: login_pw.trim() }
      await ask('POST /saveCatalogAccount', { site_id, ...login }, request)
      return name
    },
    saved: (name) => ['저장 완료', `${name} 계정이 저장되었습니다.`],
    failed: '계정 저장 중 오류가 발생했습니다.',
    done: () => afterChange(),
  })

  function cancelEdit() {
    editing.value = null
    account.reset()
  }
  async function selectSite({ site, name, loginId, num }: Site) {
    // Must come before the selection changes: if the user keeps the unsaved input, the form still
    // belongs to the shop it was typed for.
    if (!(await account.mayClose())) return
    editing.value = { site, name, isUpdate: num !== undefined }
    account.reset({ login_id: loginId, login_pw: '' })
  }
  // Deleting shop B while A is being edited leaves A's input alone; deleting A closes the edit.
  // After a save, the default is the shop being edited.
  function afterChange(site = editing.value?.site) {
    if (editing.value?.site === site) cancelEdit()
    void accounts.renew()
    onChange()
  }

  async function deleteSiteAccount({ site, name, num }: Site) {
    if (num === undefined) return
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '계정 삭제',
      text: `${name} 계정을 삭제하시겠습니까?`,
      ok: '삭제',
      cancel: '취소',
      danger: true,
    })
    if (answer !== 'ok') return
    try {
      await ask('DELETE /deleteCatalogAccount/:num', { num }, { silent: true })
    } catch (error) {
      return showFailure(error, '계정 삭제 중 오류가 발생했습니다.')
    }
    $toast.success('삭제 완료', `${name} 계정이 삭제되었습니다.`)
    afterChange(site)
  }

  return { sites, accounts, editing, account, selectSite, cancelEdit, deleteSiteAccount }
}
