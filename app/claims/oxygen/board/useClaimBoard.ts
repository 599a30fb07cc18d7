/*
 * Keeps the reactive state of a claim board. Rows from `useOxygenPatients` pass through
 * `filterPatients` and then `listPatients`, and the result feeds the paged list. A change of the
 * filter reaches rows, counts and failures through `choice`. Watchers keep stage, flow, order and
 * column sort consistent with each other, and activation loads the failure log.
 */
import { computed, onActivated, reactive, watch } from 'vue'
import { today } from '@/core/text/today'
import { useList } from '@/shell/ui'
import { claimFailures, claimLog } from '../../run/claim-log'
import {
  countBoard,
  filterPatients,
  isStageFilterShown,
  listPatients,
  recipientGroupOf,
  stageAfterPress,
  type BoardChoice,
  type StageTabKey,
} from './board-rules'
import { useOxygenPatients, type OxygenPatientRow } from './patients'

/** State of the board: filters, filtered claims and the counts of the tabs. */
export function useClaimBoard() {
  const patients = useOxygenPatients()
  const filter: BoardChoice = { flow: 'all', stage: 'all', year: '', month: '', search: '', order: 'default' }
  const list = useList<OxygenPatientRow, BoardChoice>({
    key: 'id',
    size: 10,
    filter,
    // The arrow function puts off reading `listed`, a const declared below; reading it here
    // directly would throw.
    rows: () => listed.value,
  })

  // The spread reads each filter field, so a change to any one yields a new object and recomputes
  // what depends on it.
  const choice = computed((): BoardChoice => ({ ...list.filter }))
  const byId = computed(() => new Map(patients.rows.map((row) => [row.id, row])))
  /** Failures of the chosen recipients. Those of deleted claims count as "normal". */
  const failures = computed(() =>
    claimFailures.oxygen.filter(({ patient_id }) => {
      // Map keys compare strictly, so the id must be a number: "5" would not find 5.
      const row = byId.value.get(Number(patient_id))
      const group = row ? recipientGroupOf(row, patients.basicOrderIds) : 'normal'
      return ['all', group].includes(choice.value.flow)
    }),
  )
  const facts = computed(() => ({
    basicOrderIds: patients.basicOrderIds,
    failedIds: new Set(claimFailures.oxygen.map(({ patient_id }) => Number(patient_id))),
    today: today.value,
  }))
  const filtered = computed(() => filterPatients(patients.rows, choice.value, facts.value))
  const listed = computed(() => listPatients(filtered.value, choice.value, facts.value))
  const counts = computed(() => countBoard(patients.rows, choice.value, facts.value))

  watch(
    () => list.filter.flow,
    (flow) => {
      // The sync flush resets the stage within the assignment of the flow, so the code after it
      // does not meet a stage that the flow hides.
      if (!isStageFilterShown(list.filter.stage, flow)) list.filter.stage = 'all'
    },
    { flush: 'sync' },
  )
  // Sorted by a column or by the select, never by both.
  watch(
    () => list.sort,
    (sort) => {
      // This cannot loop with the watcher below: setting 'default' triggers that one, but its
      // condition then fails and the sort stays.
      if (sort) list.filter.order = 'default'
    },
    { flush: 'sync' },
  )
  watch(
    () => list.filter.order,
    (order) => {
      if (order !== 'default') list.sort = null
    },
    { flush: 'sync' },
  )

  // Close the list of failures when its last entry is deleted.
  watch(
    () => claimFailures.oxygen,
    (now, before) => {
      // Only a shrinking list counts, so switching to a flow without failures does not leave the
      // tab. The lengths differ because the array is replaced; a change in place would not trigger
      // this watcher.
      const isGone = now.length < before.length && !failures.value.length
      if (isGone && list.filter.stage === 'failed') list.filter.stage = 'all'
    },
  )

  onActivated(() => void claimLog.load('oxygen'))

  function pressTab(tab: StageTabKey) {
    list.filter.stage = stageAfterPress(tab, list.filter.stage)
    if (tab === 'failed' && !claimFailures.oxygen.length) void claimLog.load('oxygen')
  }

  return reactive({
    patients,
    list,
    filtered,
    counts,
    failures,
    byId,
    pressTab,
  })
}
export type ClaimBoard = ReturnType<typeof useClaimBoard>
