import { computed, reactive, shallowRef, watch } from 'vue'
import { $dialog, afterPaint, openScreen, session } from '@/core'
import { followMonth, today } from '@/core/text/today'
import { oxygenPatients } from '../board/patients'
import { claimEvents, matchesScheduleFilter, type ClaimEvent, type ScheduleFilter } from './claim-events'
import { createNextClaimForPatient, createNextClaims } from './create-next'

/**
 * Events of all claims on the board. They are computed after the board has been painted, so that staff see its first rows
 * sooner.
 */
export const upcomingClaims = shallowRef<readonly ClaimEvent[]>([])
let isDue = false
function update() {
  isDue = false
  upcomingClaims.value = claimEvents(oxygenPatients.rows, today.value)
}
watch(
  [() => oxygenPatients.rows, today],
  ([rows]) => {
    if (!rows.length) return update()
    if (!isDue) void afterPaint().then(update)
    isDue = true
  },
  { immediate: true },
)

/** Shared by calendar and table. */
export const schedule = reactive({
  /** "YYYY-MM" */
  month: today.value.slice(0, 7),
  filter: 'all' as ScheduleFilter,
  shown: computed((): ClaimEvent[] =>
    upcomingClaims.value.filter((event) => matchesScheduleFilter(event, schedule.filter)),
  ),
})

// The next user starts with the current month.
watch(
  () => session.number,
  () => Object.assign(schedule, { month: today.value.slice(0, 7), filter: 'all' }),
)

followMonth(schedule)

const ask = (title: string, text: string) =>
  $dialog.confirm({ kind: 'question', title, text, ok: '생성', cancel: '취소' })

/** Creates a future claim after a confirmation. */
export async function createClaimFromCalendarEvent({ row }: ClaimEvent): Promise<void> {
  const text = `${row.displayName}님의 다음 청구 이력을 생성하시겠습니까?`
  if ((await ask('청구 이력 생성', text)) === 'ok') await createNextClaimForPatient(row)
}

export async function createSelectedFutureClaims(events: readonly ClaimEvent[]): Promise<void> {
  const text = `${events.length}명의 청구 예정 이력을 생성하시겠습니까?`
  if (!events.length || (await ask('청구 이력 일괄 생성', text)) !== 'ok') return
  const options = { title: '청구 이력 생성 중...', skipsReturned: true }
  await createNextClaims(
    events.map(({ row }) => row),
    options,
  )
}

/** Opens a text message to a patient whose prescription expires. */
export const openSmsModal = ({ row }: ClaimEvent) =>
  openScreen('send-message', { name: row.name, phone: row.phone, files: [] })
