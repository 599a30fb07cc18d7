/*
 * Loads the insurer's product list page by page, sends the selected products to the server for
 * registration, and separately counts the own assistive devices. Both parts wait for begun() when
 * the page is activated, and both report the outcome of each read to a shared retry. A search is
 * fixed by reset, and further pages and retries go on using it. The callback registered tells the
 * caller that the own products may have changed.
 */
import type { InsurerProduct, ListedItem } from '@bridge/server'
import { computed, onActivated, reactive, ref, shallowRef } from 'vue'
import {
  $dialog,
  $toast,
  abortPrevious,
  ask,
  failureReason,
  isReported,
  retryTogether,
  showFailure,
} from '@/core'
import { readOwnItems } from '../../board/own-items'
import { isUnclassified } from './rows'

const PER_PAGE = 30

/** Searches the insurer's devices and registers selected ones as own products. */
export function useInsurerProducts(begun: () => Promise<void>, registered: () => unknown) {
  const products = reactive({
    rows: [] as InsurerProduct[],
    total: 0,
    itemNames: [] as string[],
    choice: { itemName: '', search: '' },
    chosen: new Set<number>(),
    isLoading: true,
    error: null as string | null,
    isSending: false,
    // The selection is emptied because the new result may not contain the selected rows. The input
    // is copied here, so typing afterwards does not affect further pages.
    reset: () => {
      products.chosen.clear()
      asked = { search: products.choice.search.trim(), itemName: products.choice.itemName }
      return load(1)
    },
    // The current page changes after a successful read only. If page 3 fails, page is still 2 and
    // the next call asks for page 3 again.
    more: () => (products.isLoading ? undefined : load(page + 1)),
    // delete returns true if the id was selected. If it was not, the right side adds it.
    toggle: (id: number) => void (products.chosen.delete(id) || products.chosen.add(id)),
    register,
  })
  let page = 1
  /** The search of the current rows. Further pages use it, even if the input has changed. */
  let asked = { search: '', itemName: '' }
  const begin = abortPrevious()
  /** An automatic retry requests only this page, so selection and input stay. */
  let requestedPage = 1
  const reportRead = retryTogether(() => load(requestedPage))

  async function load(wanted: number): Promise<void> {
    // Set before the request, so that a retry asks for the page that failed and not for the last
    // one shown.
    requestedPage = wanted
    const signal = begin()
    products.isLoading = true
    const question = { ...asked, companyConsonant: '', page: wanted, perPage: PER_PAGE }
    try {
      const reply = await ask('GET /getNhisProductList', question, { silent: true, signal })
      page = wanted
      // Page 1 replaces the rows, and later pages are added below them.
      products.rows = wanted === 1 ? reply.products : [...products.rows, ...reply.products]
      products.total = reply.total ?? 0
      if (reply.itemNames) products.itemNames = reply.itemNames
      products.error = null
      reportRead(true)
    } catch (error) {
      // The newer request now owns isLoading and error, so a replaced one leaves both untouched.
      if (signal.aborted) return
      console.error('공단 품목 조회 실패:', (error as Error).message)
      products.error = failureReason(error, '잠시 후 다시 시도해주세요.')
      reportRead(false)
    }
    products.isLoading = false
  }
  onActivated(async () => {
    await begun()
    // On a return to the page the loaded rows and the selection are kept. A list that is still
    // empty is requested again.
    if (!products.rows.length) void load(1)
  })

  async function register(): Promise<void> {
    const chosen = products.rows.filter(({ id }) => products.chosen.has(id))
    if (!chosen.length || products.isSending) return
    // Set before the question is asked, so a second click cannot open another dialog. The finally
    // block resets it after a cancel as well.
    products.isSending = true
    try {
      const answer = await $dialog.confirm({
        kind: 'question',
        title: '품목 등록',
        text: `선택한 ${chosen.length}개 품목을 등록하시겠습니까?`,
        ok: '등록',
        cancel: '취소',
      })
      if (answer !== 'ok') return
      const sent = chosen.map(({ item_name, item_code, model_name, notice_price, company }) => ({
        itemName: item_name,
        itemCode: item_code,
        modelName: model_name,
        noticePrice: notice_price,
        company,
      }))
      const { message } = await ask(
        'POST /registerNhisProducts',
        { products: sent, target: '구입 또는 대여' },
        { silent: true },
      )
      $toast.success('품목 등록 완료', message ?? undefined)
      // Removes just the ids that were sent. Products selected while the request was running stay
      // selected.
      for (const { id } of chosen) products.chosen.delete(id)
      registered()
    } catch (error) {
      if (isReported(error)) return
      console.error('공단 품목 등록 실패:', (error as Error).message)
      // A failed request does not prove that nothing was registered, so the caller is told here
      // too.
      registered()
      await showFailure(error, '오류', '품목 등록 중 오류가 발생했습니다.')
    } finally {
      products.isSending = false
    }
  }

  return products
}
export type InsurerProducts = ReturnType<typeof useInsurerProducts>

/** Counts the own products that are assistive devices. */
export function useOwnDevices(begun: () => Promise<void>) {
  // Null until the first successful read, so counts is null and not a row of zeros. A later
  // failure keeps the last list.
  const all = shallowRef<readonly ListedItem[] | null>(null)
  const error = ref<string | null>(null)
  const begin = abortPrevious()
  const reportRead = retryTogether(load)
  async function load(): Promise<void> {
    const signal = begin()
    try {
      all.value = await readOwnItems('보조기기', signal)
      error.value = null
      reportRead(true)
    } catch (failure) {
      if (signal.aborted) return
      console.error('보장구 품목 조회 실패:', (failure as Error).message)
      error.value = failureReason(failure, '잠시 후 다시 시도해주세요.')
      reportRead(false)
    }
  }
  // Reads again on each activation, unlike the insurer's list, which is kept.
  onActivated(() => void begun().then(load))
  // A price that is null, empty or 0 counts as missing. One product can be in both noPrice and
  // unclassified.
  const counts = computed(
    () =>
      all.value && {
        total: all.value.length,
        noPrice: all.value.filter(({ price }) => !Number(price)).length,
        unclassified: all.value.filter(isUnclassified).length,
      },
  )
  return reactive({ counts, error, load })
}
export type OwnDevices = ReturnType<typeof useOwnDevices>
