import { shallowReactive } from 'vue'
import { $dialog, $toast, createLimiter, openScreen } from '@/core'
import { readOrderDocuments } from '@/core/order/order-documents'
import { readClaimedOrders, readOrNone } from '../../checks/claimed-orders'
import type { ClaimValidationContext } from '../../checks/consistency'
import { oxygenPatients, type OxygenPatientRow } from '../../oxygen/board/patients'
import { readOrderClaims } from '../../oxygen/order-claims'
import { alertNoPatients } from '../may-start'
import type { CheckedPatient } from '../run-check'
import type { RunFile, RunFiles, RunSelection } from '../run-file'
import { validateAllSelectedPatients, type Certificate } from './check'
import { filterFilesByStep, firstChoice, isAutomationTarget, priorityFirst, stepOf } from './targets'

interface OrderFiles {
  /** Documents that the patient's step sends, and the others. */
  needed: readonly RunFile[]
  others: readonly RunFile[]
}
export interface ChosenPatient {
  row: OxygenPatientRow
  files: readonly RunFile[]
  /** The order's documents could not be listed. */
  isListUnread: boolean
}

interface Choice extends RunSelection {
  finalFilesMap: Map<number, readonly RunFile[]>
}

async function readFiles(row: OxygenPatientRow, taxPapers?: readonly string[]): Promise<OrderFiles> {
  if (!row.orderId) return { needed: [], others: [] }
  const files = await readOrderDocuments(row.orderId, { silent: true })
  const needed = filterFilesByStep(files, stepOf(row), row, taxPapers)
  return { needed, others: files.filter((file) => !needed.includes(file)) }
}

/** Reads the documents of many orders behind a busy dialog. */
export function listFiles(rows: readonly OxygenPatientRow[], taxPapers?: readonly string[]) {
  const busy = $dialog.busy('파일 정보 조회 중...', '환자별 첨부 파일 정보를 확인하고 있습니다.')
  return readEach(rows, (row) => readFiles(row, taxPapers)).finally(() => busy.close())
}

/** Reads data of many orders, by `num` of their claim. Those that could not be read are missing. */
async function readEach<Found>(
  rows: readonly OxygenPatientRow[],
  read: (row: OxygenPatientRow) => Promise<Found>,
): Promise<Map<number, Found>> {
  const inTurn = createLimiter(12)
  const found = new Map<number, Found>()
  const add = async (row: OxygenPatientRow) => {
    const data = await readOrNone(inTurn(() => read(row)))
    if (data) found.set(row.id, data)
  }
  await Promise.all(rows.map(add))
  return found
}

/** What is known of the orders, by `num` of their claim. */
async function readContexts(rows: readonly OxygenPatientRow[]): Promise<Map<number, ClaimValidationContext>> {
  const own = rows.filter(({ orderId }) => orderId)
  const [orders, claims] = await Promise.all([
    readClaimedOrders(
      'oxygen',
      own.map(({ orderId }) => orderId),
    ),
    readEach(own, ({ orderId }) => readOrderClaims(orderId)),
  ])
  const contextOf = ({ id, orderId }: OxygenPatientRow): ClaimValidationContext => {
    const [order, found] = [orders.get(orderId)!, claims.get(id)]
    if (!found) return { ...order, unread: ['다른 청구', ...order.unread] }
    const { returnedOn, patientType: eligibility } = found.facts
    return { ...order, claimHistory: found.records, returnedOn, eligibility }
  }
  return new Map(own.map((row) => [row.id, contextOf(row)]))
}

/** Asks for patients and shows the check's results until the user continues. Null: there is no run. */
export async function chooseOxygenClaims(
  company: Certificate,
  among: (row: OxygenPatientRow) => boolean,
): Promise<ChosenPatient[] | null> {
  const papers = new Map<number, OrderFiles>()
  let earlier: Choice | undefined
  for (;;) {
    const targets = priorityFirst(oxygenPatients.rows.filter((row) => among(row) && isAutomationTarget(row)))
    if (!targets.length) {
      await alertNoPatients('현재 청구 대기 상태인 환자가 없습니다.')
      return null
    }
    const unknown = targets.filter(({ id }) => !papers.has(id))
    const found = unknown.length ? await listFiles(unknown) : papers
    for (const row of unknown) {
      const files = found.get(row.id)
      if (!files) continue
      papers.set(row.id, files)
      // Documents that could not be listed before get their default selection now.
      const own = earlier?.finalFilesMap.get(row.id)
      if (own) earlier?.finalFilesMap.set(row.id, [...own, ...firstChoice(row, files.needed)])
    }
    const mapOf = (which: keyof OrderFiles): RunFiles =>
      new Map([...papers].map(([id, files]) => [id, files[which]]))
    const selection = await openScreen('run-patients', {
      patients: targets,
      patientFilesMap: mapOf('needed'),
      patientExcludedFilesMap: mapOf('others'),
      initialSelection: earlier,
    })
    if (!selection) return null
    const ids = new Set(selection.selectedPatientIds)
    const answer = await check(
      targets.filter(({ id }) => ids.has(id)),
      selection,
      papers,
      company,
    )
    if (!('finalFilesMap' in answer)) return answer.chosen
    earlier = answer
  }
}

/** Returns the patients to send, or the updated choice if the user goes back. */
async function check(
  chosen: readonly OxygenPatientRow[],
  { selectedPatientIds, finalFilesMap }: RunSelection,
  papers: Map<number, OrderFiles>,
  company: Certificate,
): Promise<{ chosen: ChosenPatient[] | null } | Choice> {
  const files = new Map(finalFilesMap)
  const text = `선택한 ${chosen.length}명의 청구 정보를 확인하고 있습니다.`
  const busy = $dialog.busy('청구 정보 확인 중...', text)
  const orders = await readContexts(chosen).finally(() => busy.close())
  const validate = () => validateAllSelectedPatients(chosen, files, company, orders)
  const validationResult = shallowReactive(validate())
  let isOpen = true

  /** Checks all patients again after a claim or an order was corrected. */
  async function refresh({ id }: CheckedPatient) {
    await oxygenPatients.load({ silent: true })
    if (!isOpen) return
    const rows = new Map(oxygenPatients.rows.map((row) => [row.id, row]))
    const gone = chosen.filter((old) => !isAutomationTarget(rows.get(old.id) ?? DELETED))
    chosen = chosen.flatMap((old) => (gone.includes(old) ? [] : rows.get(old.id)!))
    const edited = chosen.find((row) => row.id === id)
    if (edited) {
      await takeNewFiles(edited)
      const own = chosen.filter(({ orderId }) => orderId === edited.orderId)
      for (const [id, order] of await readContexts(own)) orders.set(id, order)
    }
    if (!isOpen) return
    Object.assign(validationResult, validate())
    if (!gone.length) return
    const names = gone.map(({ name }) => name).join(', ')
    $toast.warning(
      '자동화 대상에서 빠진 환자가 있습니다',
      `${names} — 청구 단계가 바뀌었거나 청구가 삭제되었습니다.`,
    )
  }

  /** Adds new documents; those that the user has deselected stay deselected. */
  async function takeNewFiles(row: OxygenPatientRow) {
    const now = (await readEach([row], (one) => readFiles(one))).get(row.id)
    if (!now) return
    const before = papers.get(row.id) ?? { needed: [], others: [] }
    const own = files.get(row.id) ?? []
    const known = new Set([...before.needed, ...before.others, ...own].map(({ key }) => key))
    const added = now.needed.filter(({ key }) => !known.has(key))
    if (added.length) files.set(row.id, [...own, ...added])
    papers.set(row.id, { ...before, needed: [...before.needed, ...added] })
  }

  const decision = await openScreen('run-check', {
    validationResult,
    async onEditClaim(patient) {
      const { id, orderId } = chosen.find((row) => row.id === patient.id)!
      await openScreen('oxygen-claim', { orderId, initialClaimId: id })
      await refresh(patient)
    },
    async onEditOrder(patient) {
      const { orderId } = chosen.find((row) => row.id === patient.id)!
      await openScreen('order-detail', { orderId })
      await refresh(patient)
    },
  })
  isOpen = false
  if (!decision) return { chosen: null }
  if (!decision.continues) return { selectedPatientIds, finalFilesMap: files }
  const passed = chosen.filter(({ id }) => !decision.without.includes(id))
  if (passed.length) {
    const choice = (row: OxygenPatientRow): ChosenPatient => ({
      row,
      files: files.get(row.id) ?? [],
      isListUnread: !papers.has(row.id),
    })
    return { chosen: passed.map(choice) }
  }
  await alertNoPatients('검증을 통과한 환자가 없습니다.')
  return { chosen: null }
}
/** Stands for a deleted claim, which is no target. */
const DELETED = { status: '', isSuspended: false, isReturned: false }
