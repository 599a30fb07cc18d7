import type { ListedOxygenClaim } from '@bridge/server'
import { onActivated, onDeactivated, shallowReactive, watch } from 'vue'
import { ask, coalesce, failureReason, onPageEvents, retryTogether, session } from '@/core'
import { keepIfEqual } from '@/core/memoize'
import { retryRecording, unrecordedClaims } from '../../run/accepted-claims'
import { GENERAL_STAGES } from '../stages'
import { patientRow, type OxygenPatientRow } from './patient-row'

export * from './patient-row'

/**
 * All oxygen claims of the company, shared by board, schedule, dialogs and groups. After changing a claim, call
 * `emitPageEvent('refresh-oxygen-patients', {})` to reload the list.
 */
export const oxygenPatients = shallowReactive({
  rows: [] as readonly OxygenPatientRow[],
  /** Orders of registered recipients of basic livelihood. */
  basicOrderIds: new Set<number>() as ReadonlySet<number>,
  /** A load that is not `silent` is in progress. */
  isLoading: false,
  /** Why the rows are outdated or missing. */
  error: null as string | null,
  load,
  patch,
})

/** False during the first load, and after its failure. */
export const arePatientsKnown = () =>
  oxygenPatients.rows.length > 0 || !(oxygenPatients.isLoading || oxygenPatients.error)

/** For the setup of a page: reloads the list when the page is shown, and on every change while it is visible. */
export function useOxygenPatients() {
  onActivated(() => {
    watchers++
    // One after the other, so that the short list does not delay the long one.
    void reload().then(loadBasicOrders)
  })
  onDeactivated(() => void watchers--)
  return oxygenPatients
}
let watchers = 0
onPageEvents({ 'refresh-oxygen-patients': () => watchers && load({ silent: true }) })

/** The next user may be of another company. */
watch(
  () => session.number,
  () => Object.assign(oxygenPatients, { rows: [], basicOrderIds: new Set(), error: null }),
  { flush: 'sync' },
)

/** Existing rows stay visible during the load. */
const reload = () => load({ silent: oxygenPatients.rows.length > 0 })
const reportRead = retryTogether(() => watchers && reload())

const readShared = coalesce(read)
let loads = 0
/** Resolves when the rows are at least as new as this call. Parallel calls cause two requests at most. */
async function load({ silent = false } = {}): Promise<void> {
  if (!silent) oxygenPatients.isLoading = true
  loads++
  await readShared()
  if (!--loads) oxygenPatients.isLoading = false
}

async function read(): Promise<void> {
  const user = session.number
  try {
    await retryRecording()
    const { data } = await ask('GET /getAllOxygenPatients', {}, { silent: true })
    if (session.number !== user) return
    const accepted = acceptedStages()
    updateRows(data.map(accepted))
    oxygenPatients.error = null
    reportRead(true)
  } catch (error) {
    if (session.number !== user) return
    console.error('산소발생기 환자 목록 로드 실패:', (error as Error).message)
    oxygenPatients.error = failureReason(error, '잠시 후 다시 시도해주세요.')
    reportRead(false)
  }
}

/** Keeps the row objects of unchanged claims, so that values computed from them stay cached. */
function updateRows(claims: readonly ListedOxygenClaim[]): void {
  const known = new Map(oxygenPatients.rows.map((row) => [row.id, row]))
  const rows = claims.map((claim) => {
    const row = known.get(claim.num)
    return row && isSameRecord(row.record, claim) ? row : patientRow(claim)
  })
  oxygenPatients.rows = keepIfEqual(oxygenPatients.rows, rows)
}
function isSameRecord(one: ListedOxygenClaim, other: ListedOxygenClaim): boolean {
  const names = Object.keys(one) as (keyof ListedOxygenClaim)[]
  return names.length === Object.keys(other).length && names.every((name) => one[name] === other[name])
}

/** Shows the next stage of accepted claims that our server has not recorded yet. */
function acceptedStages() {
  const after = { 위임내역등록: '청구등록', 청구등록: '청구완료' } as const
  const stages = new Map(
    unrecordedClaims()
      .filter(({ claimType }) => claimType === 'oxygen')
      .map(({ claimDataId, step }) => [claimDataId, after[step]]),
  )
  const rank = (stage: string | undefined) =>
    (GENERAL_STAGES as readonly (string | undefined)[]).indexOf(stage)
  return (claim: ListedOxygenClaim): ListedOxygenClaim => {
    const status = stages.get(claim.num)
    return status && rank(status) > rank(claim.status) ? { ...claim, status } : claim
  }
}

async function loadBasicOrders(): Promise<void> {
  const user = session.number
  try {
    const { data } = await ask('GET /getBasicRecipients', {}, { silent: true })
    if (session.number !== user) return
    oxygenPatients.basicOrderIds = new Set(data.flatMap(({ order_id }) => Number(order_id) || []))
  } catch (error) {
    console.error('기초수급자 목록 로드 실패:', (error as Error).message)
  }
}

/** Applies a change that the server has confirmed, such as `patch(id, { status })`. */
function patch(id: number, fields: Partial<ListedOxygenClaim>): void {
  oxygenPatients.rows = oxygenPatients.rows.map((row) =>
    row.id === id ? patientRow({ ...row.record, ...fields }) : row,
  )
}
