import { SHOPS, type ShopKey } from '@bridge/index'
import { computed, reactive, ref, shallowRef } from 'vue'
import { $dialog, ask, tellFailure } from '@/core'

interface Registered {
  num: number
  site_id: string
  login_id: string
}

/** The company's logins at the supplier shops. A stored password is never kept here: it is changed by typing it anew. */
export function useCatalogAccounts(onChange: () => void) {
  const accounts = shallowRef<Registered[]>([])
  const loadState = ref<'loading' | 'error' | 'ready'>('loading')
  const editing = shallowRef<{ site: ShopKey; name: string; isUpdate: boolean; before: string } | null>(null)
  const form = reactive({ login_id: '', login_pw: '' })
  const isBusy = ref(false)

  /** One row for each shop; of several logins every reader takes the first. */
  const sites = computed(() =>
    (Object.keys(SHOPS) as ShopKey[]).map((site) => {
      const account = accounts.value.find(({ site_id }) => site_id === site)
      return { site, name: SHOPS[site], loginId: account?.login_id ?? '', num: account?.num }
    }),
  )
  type Site = (typeof sites.value)[number]
  const isTouched = computed(
    () => editing.value !== null && (form.login_id !== editing.value.before || form.login_pw !== ''),
  )

  async function loadAccounts() {
    try {
      const { data } = await ask('GET /getCatalogAccounts', {}, { silent: true })
      accounts.value = data.map(({ num, site_id, login_id }) => ({ num, site_id, login_id }))
      loadState.value = 'ready'
    } catch (error) {
      console.error('카탈로그 계정 조회 실패:', (error as Error).message)
      loadState.value = 'error'
    }
  }
  void loadAccounts()

  function fill(login_id = '') {
    Object.assign(form, { login_id, login_pw: '' })
  }
  function selectSite({ site, name, loginId, num }: Site) {
    editing.value = { site, name, isUpdate: num !== undefined, before: loginId }
    fill(loginId)
  }
  function cancelEdit() {
    editing.value = null
    fill()
  }

  /** Tells of the change once the list shows it. */
  async function change(done: string, text: string, failed: string, work: () => Promise<unknown>) {
    if (isBusy.value) return
    isBusy.value = true
    try {
      await work()
      await loadAccounts()
      onChange()
    } catch (error) {
      return await tellFailure(error, failed)
    } finally {
      isBusy.value = false
    }
    await $dialog.alert('success', done, text)
  }

  async function saveAccount() {
    const shop = editing.value
    const [login_id, login_pw] = [form.login_id.trim(), form.login_pw.trim()]
    if (!shop) return
    if (!login_id || !login_pw)
      return $dialog.alert('warning', '입력 오류', '아이디와 비밀번호를 모두 입력해주세요.')
    const text = `${shop.name} 계정이 저장되었습니다.`
    await change('저장 완료', text, '계정 저장 중 오류가 발생했습니다.', async () => {
      await ask('POST /saveCatalogAccount', { site_id: shop.site, login_id, login_pw }, { silent: true })
      cancelEdit()
    })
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
    const text = `${name} 계정이 삭제되었습니다.`
    await change('삭제 완료', text, '계정 삭제 중 오류가 발생했습니다.', async () => {
      await ask('DELETE /deleteCatalogAccount/:num', { num }, { silent: true })
      if (editing.value?.site === site) cancelEdit()
    })
  }

  return {
    sites,
    loadState,
    loadAccounts,
    editing,
    form,
    isBusy,
    isTouched,
    selectSite,
    cancelEdit,
    saveAccount,
    deleteSiteAccount,
  }
}
