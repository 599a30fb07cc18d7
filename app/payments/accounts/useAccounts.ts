import type { VirtualAccountPool, VirtualAccountRecord } from '@bridge/server'
import { computed, reactive, shallowRef, toRaw, watch } from 'vue'
import { $dialog, $globalState, ask, onPageEvents, onReactivated, showFailure, usePageState } from '@/core'
import { presetSpan, type DateSpan } from '@/core/text/date-text'
import { useDateRange } from '@/core/text/today'
import { useList } from '@/shell/ui'
import {
  accountKey,
  filterByState,
  groupByCustomer,
  isSameCustomer,
  newestFirst,
  sumsByState,
  type StateFilter,
} from './record'

export const ALL_TIME: DateSpan = { start: '1999-01-01', end: '2099-01-01' }

/** Restored at the next start. The names are those of stored data. */
interface PageState {
  virtualSearch: string
  virtualSDate: string
  virtualEDate: string
  virtualStatus: StateFilter
  showModal_obj: { virtual_up: boolean; virtual_detail: boolean }
  /** Key of the opened account, without data of its customer. */
  seletedDetail: string
}

/** The accounts of a period with their totals, and the account numbers of the company. */
export function useAccounts() {
  const snapshot = (): PageState => ({
    virtualSearch: state.search,
    virtualSDate: state.range.start,
    virtualEDate: state.range.end,
    virtualStatus: state.list.filter.state,
    showModal_obj: { virtual_up: state.isSending, virtual_detail: Boolean(state.opened) },
    seletedDetail: state.opened ? accountKey(state.opened) : '',
  })
  const pageState = usePageState('accountPage', snapshot)
  const last = pageState.restored ?? {}
  /** Key of the account that was open when the program ended. */
  let reopened = last.showModal_obj?.virtual_detail ? last.seletedDetail : ''

  const range = useDateRange(
    (today) => presetSpan('thisMonth', today),
    () => list.reload(1),
    {
      ...(last.virtualSDate && last.virtualEDate && { start: last.virtualSDate, end: last.virtualEDate }),
      lastVisit: last.lastVisit,
    },
  )
  const loaded = shallowRef<readonly VirtualAccountRecord[]>([])
  const pool = shallowRef<VirtualAccountPool | null>(null)
  /** Search text of the loaded accounts. */
  let searched = ''

  async function readPool(): Promise<void> {
    const { thebill_id, company } = $globalState
    pool.value = (await ask('POST /virtualaccount/getacc', { thebill_id, company }, { silent: true })).data
  }
  const count = () => readPool().catch((error: Error) => console.warn('계좌 수 조회 실패:', error.message))

  const list = useList<VirtualAccountRecord, { state: StateFilter }>({
    key: accountKey,
    filter: { state: last.virtualStatus ?? '전체' },
    where: (row) => folded.value.has(toRaw(row)),
    failed: '가상계좌 목록을 불러오는데 실패했습니다.',
    async read(_, request) {
      const { start, end } = range.value
      const span = { sdate: start || ALL_TIME.start, edate: end || ALL_TIME.end }
      // All states: the page filters them and shows a total for each.
      const all = { status: '전체', paymentType: '전체', company: $globalState.company }
      const { data } = await ask(
        'POST /virtualaccount/getlist',
        { search: searched, ...span, ...all },
        request,
      )
      loaded.value = newestFirst(data)
      // Not in parallel: the server would respond to both more slowly.
      void count()
      state.opened ??= loaded.value.find((row) => reopened && accountKey(row) === reopened) ?? null
      reopened = ''
      return loaded.value
    },
  })
  const filtered = computed((): readonly VirtualAccountRecord[] =>
    filterByState(loaded.value, list.filter.state),
  )
  const folded = computed((): Map<VirtualAccountRecord, number> => groupByCustomer(filtered.value))

  const state = reactive({
    search: last.virtualSearch ?? '',
    range,
    list,
    pool,
    /** All accounts of the chosen state, without grouping. */
    filtered,
    /** Number of other accounts grouped in a row. */
    othersOf: (row: VirtualAccountRecord) => folded.value.get(toRaw(row)) ?? 0,
    /** Null until loaded. */
    sums: computed(() => (list.count === undefined ? null : sumsByState(loaded.value))),
    isSending: Boolean(last.showModal_obj?.virtual_up),
    opened: null as VirtualAccountRecord | null,
    isPoolOpen: false,
    /** All loaded accounts of the same customer. */
    history: computed((): VirtualAccountRecord[] =>
      state.opened ? loaded.value.filter((row) => isSameCustomer(row, state.opened!)) : [],
    ),
    /** Lists the whole period, without a search. */
    load: () => find(''),
    async searchFor(): Promise<void> {
      await find(state.search)
      if (!state.search.trim() || list.error || loaded.value.length) return
      const text = `"${state.search}" 검색 결과를 찾을 수 없습니다.`
      await $dialog.alert('info', '검색 결과 없음', text, { button: '확인' })
    },
    async openPool(): Promise<void> {
      const busy = $dialog.busy('사용중 계좌 목록을 불러오는 중...')
      try {
        await readPool()
        state.isPoolOpen = true
      } catch (error) {
        await showFailure(error, '오류', '사용중 계좌 목록을 불러오는데 실패했습니다.')
      } finally {
        busy.close()
      }
    },
  })
  async function find(words: string): Promise<void> {
    searched = words
    await list.reload(1)
  }

  watch(() => JSON.stringify(snapshot()), pageState.save)
  onReactivated(() => list.reload())
  onPageEvents({ 'refresh-virtual-accounts': () => list.reload() })
  return state
}
export type Accounts = ReturnType<typeof useAccounts>
