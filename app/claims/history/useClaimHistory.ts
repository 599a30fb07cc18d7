import type { ClaimTab, CrawledClaimRecord } from '@bridge/index'
import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import { abortPrevious, ask, failureReason, isCanceled, todayInKorea } from '@/core'
import { readBankService, readDeposits, type Deposit } from '@/payments'
import { useList, type List } from '@/shell/ui'
import { claimLog } from '../run/claim-log'
import { isPaid, matchDeposits } from './deposits'
import {
  historyRow,
  isDay,
  isShownIn,
  passesFilter,
  type HistoryFilter,
  type HistoryRow,
} from './history-row'
import type { Period } from './lookups'

const PAGE_SIZE = 10
const newestFirst = (one: HistoryRow, other: HistoryRow) => other.claimDate.localeCompare(one.claimDate)

/** The four stored lists of the claim history, and the deposits for their claims. */
export function useClaimHistory() {
  const held = shallowReactive<Record<ClaimTab, readonly HistoryRow[]>>({
    'claim-list': [],
    oxygen: [],
    diabetes: [],
    prosthetic: [],
  })
  /** Records of a period replace only the rows of that period. */
  function show(tab: ClaimTab, records?: readonly CrawledClaimRecord[] | null, period?: Period) {
    const isKept = ({ claimDate }: HistoryRow) =>
      !!period && (claimDate < period.startDate || claimDate > period.endDate)
    held[tab] = [...(records ?? []).map(historyRow), ...held[tab].filter(isKept)].sort(newestFirst)
  }

  const filter = reactive<HistoryFilter>({ status: 'all', name: '', days: { start: '', end: '' } })
  const listOf = (tab: ClaimTab): List<HistoryRow> =>
    useList<HistoryRow>({
      rows: () => held[tab],
      where: (row) => isShownIn(tab, row) && passesFilter(row, filter),
      size: PAGE_SIZE,
    })
  const lists: Record<ClaimTab, List<HistoryRow>> = {
    'claim-list': listOf('claim-list'),
    oxygen: listOf('oxygen'),
    diabetes: listOf('diabetes'),
    prosthetic: listOf('prosthetic'),
  }

  const start = abortPrevious()
  const isLoading = ref(false)
  const failed = ref('')
  async function load(): Promise<void> {
    const signal = start()
    isLoading.value = true
    try {
      const { data } = await ask('GET /getSavedClaims', { status: 'all' }, { silent: true, signal })
      // Colleagues may have sent some of the claims again.
      void claimLog.load('reclaim')
      const { delegation, oxygen, diabetes, assistance } = data.claims
      show('claim-list', delegation)
      show('oxygen', oxygen)
      show('diabetes', diabetes)
      show('prosthetic', assistance)
      failed.value = ''
      void loadDeposits()
    } catch (error) {
      if (isCanceled(error)) return
      console.error('저장된 청구내역 불러오기 실패:', (error as Error).message)
      failed.value = failureReason(error, '잠시 후 다시 시도해주세요.')
    }
    isLoading.value = false
  }

  // Deposits

  /** Undefined until loaded; null if the company has no readable account. */
  const deposits = shallowRef<readonly Deposit[] | null>()
  /** The first and the last day that have been read. */
  let known = { since: '', until: '' }
  const startDeposits = abortPrevious()
  async function loadDeposits(): Promise<void> {
    const signal = startDeposits()
    const until = todayInKorea()
    // Even without a paid claim, this finds out whether there is a readable account.
    const since = held.oxygen.findLast((row) => isPaid(row) && isDay(row.claimDate))?.claimDate ?? until
    const isMore = deposits.value && known.since <= since
    try {
      const options = { silent: true, signal }
      const service = await readBankService(options)
      const found = service?.accounts.length
        ? await readDeposits(service, isMore ? known.until : since, options)
        : null
      const before = isMore ? deposits.value!.filter(({ time }) => time < known.until) : []
      deposits.value = found && [...found, ...before]
      known = { since: isMore ? known.since : since, until }
    } catch (error) {
      if (!isCanceled(error)) console.error('입출금내역 조회 실패:', (error as Error).message)
    }
  }
  const payments = computed(() => matchDeposits(held.oxygen, deposits.value ?? []))

  return {
    lists,
    filter,
    show,
    load,
    isLoading,
    failed,
    /** False for a company whose accounts cannot be read. */
    hasBankLog: computed(() => deposits.value !== null),
    /** `state` is empty until the deposits are loaded. */
    paymentOf: (row: HistoryRow): { state: '지급' | '미지급' | ''; deposit?: Deposit } => {
      const deposit = payments.value.get(row)
      if (deposit) return { state: '지급', deposit }
      return { state: deposits.value || !isPaid(row) ? '미지급' : '' }
    },
  }
}

export type ClaimHistory = ReturnType<typeof useClaimHistory>
