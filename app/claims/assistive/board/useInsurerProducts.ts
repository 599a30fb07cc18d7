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

/** The devices that the insurer pays for: searched, chosen, and taken into the own stock. */
export function useInsurerProducts(begun: () => Promise<void>, registered: () => unknown) {
  const products = reactive({
    rows: [] as InsurerProduct[],
    total: 0,
    itemNames: [] as string[],
    /** What is looked for. */
    choice: { itemName: '', search: '' },
    chosen: new Set<number>(),
    isLoading: true,
    error: null as string | null,
    isSending: false,
    reset: () => {
      products.chosen.clear()
      asked = { search: products.choice.search.trim(), itemName: products.choice.itemName }
      return load(1)
    },
    more: () => (products.isLoading ? undefined : load(page + 1)),
    toggle: (id: number) => void (products.chosen.delete(id) || products.chosen.add(id)),
    register,
  })
  let page = 1
  /** What the rows answer: more of them belong to the same question, whatever is being typed. */
  let asked = { search: '', itemName: '' }
  const begin = abortPrevious()
  /** What is read again by itself is the same page: what was chosen stays, and what is being typed waits for its Enter. */
  let tried = 1
  const tellRead = retryTogether(() => load(tried))

  async function load(wanted: number): Promise<void> {
    tried = wanted
    const signal = begin()
    products.isLoading = true
    const question = { ...asked, companyConsonant: '', page: wanted, perPage: PER_PAGE }
    try {
      const reply = await ask('GET /getNhisProductList', question, { silent: true, signal })
      page = wanted
      products.rows = wanted === 1 ? reply.products : [...products.rows, ...reply.products]
      products.total = reply.total ?? 0
      if (reply.itemNames) products.itemNames = reply.itemNames
      products.error = null
      tellRead(true)
    } catch (error) {
      if (signal.aborted) return
      console.error('공단 품목 조회 실패:', (error as Error).message)
      products.error = failureReason(error, '잠시 후 다시 시도해주세요.')
      tellRead(false)
    }
    products.isLoading = false
  }
  onActivated(async () => {
    await begun()
    if (!products.rows.length) void load(1)
  })

  async function register(): Promise<void> {
    const chosen = products.rows.filter(({ id }) => products.chosen.has(id))
    if (!chosen.length || products.isSending) return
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
      for (const { id } of chosen) products.chosen.delete(id)
      registered()
    } catch (error) {
      if (isReported(error)) return
      console.error('공단 품목 등록 실패:', (error as Error).message)
      registered()
      await showFailure(error, '오류', '품목 등록 중 오류가 발생했습니다.')
    } finally {
      products.isSending = false
    }
  }

  return products
}
export type InsurerProducts = ReturnType<typeof useInsurerProducts>

/** The devices in the own stock, as far as the board counts them. */
export function useOwnDevices(begun: () => Promise<void>) {
  const all = shallowRef<readonly ListedItem[] | null>(null)
  const error = ref<string | null>(null)
  const begin = abortPrevious()
  const tellRead = retryTogether(load)
  async function load(): Promise<void> {
    const signal = begin()
    try {
      all.value = await readOwnItems('보조기기', signal)
      error.value = null
      tellRead(true)
    } catch (failure) {
      if (signal.aborted) return
      console.error('보장구 품목 조회 실패:', (failure as Error).message)
      error.value = failureReason(failure, '잠시 후 다시 시도해주세요.')
      tellRead(false)
    }
  }
  onActivated(() => void begun().then(load))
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
