/*
 * Loads the claims of an order, shows the prescription of one of them in a form, and writes the
 * edits back after the order itself has been stored. read() merges three versions: the baseline in
 * stored, the form in calc and the claim from the server. Saving goes through read() again, then
 * either creates the claims or changes the open ones, and afterwards sets the baseline to the
 * form. How many claims there are and of which kind follows needed(), a list of booleans in which
 * true stands for a sensor claim.
 */
import { reactive, ref, shallowRef } from 'vue'
import type { DiabetesClaim, DiabetesClaimRecord } from '@bridge/server'
import {
  diabetesClaimOfRow,
  enteredClaim,
  isBilled,
  isSensorClaim,
  sentDiabetesClaim,
  siblingClaim,
} from '@/claims'
import {
  $dialog,
  $toast,
  ask,
  isReported,
  mergeEdits,
  saveCompared,
  stableStringify,
  type EditRequest,
} from '@/core'
import { dayOf } from '@/core/text/days'
import { digitsOf } from '@/core/text/digits'
import { plainPhone, wholeNumber } from '@/core/order/order-record'
import {
  blankCalc,
  claimTypeOf,
  conditionsOf,
  neededClaims,
  useSupport,
  type DiabetesCalc,
} from '../../diabetes/support'
import type { OrderEditor } from '../record/order-editor'

/**
 * read() looks up the label of a conflict by its field name, so the keys have to match those of
 * conditions().
 */
const LABELS = {
  diabetesType: '당뇨 구분',
  insulinUsage: '인슐린 투여여부',
  bloodTestCount: '혈당검사횟수',
  insulinCount: '인슐린주사횟수',
  totalPeriodDays: '총 처방기간',
  useCGM: '연속혈당측정',
}
type Conditions = ReturnType<typeof conditions>

/**
 * Both sides of a comparison pass through here, so counts are compared as wholeNumber() gives them
 * and not as they were typed.
 */
const conditions = (of: DiabetesCalc) => ({
  diabetesType: of.diabetesType,
  insulinUsage: of.insulinUsage,
  bloodTestCount: wholeNumber(of.bloodTestCount),
  insulinCount: wholeNumber(of.insulinCount),
  totalPeriodDays: wholeNumber(of.totalPeriodDays),
  useCGM: of.useCGM,
})
/**
 * useCGM is not sent. The caller decides per claim whether it is the one for sensors, because one
 * prescription can be split into a sensor claim and one for other supplies.
 */
const recordOf = (of: Conditions, isForSensors: boolean): DiabetesClaimRecord => ({
  diabetesType: claimTypeOf(of.diabetesType),
  insulinType: of.insulinUsage,
  bloodSugarCount: of.bloodTestCount,
  insulinInjectionCount: of.insulinCount,
  paymentDays: of.totalPeriodDays,
  continuousGlucose: isForSensors ? 1 : 0,
})

/** The prescription in the order's claims. It is edited in the diabetes panel and stored with the order. */
export function useClaimConditions(order: OrderEditor) {
  const calc = reactive(blankCalc())
  /** The order's claims, newest first: for sensors, for other supplies, or both. */
  const claims = shallowRef<readonly DiabetesClaim[]>([])
  // A billed claim can still be the one shown when no other exists, but changeClaims() leaves it
  // alone.
  const openClaims = () => claims.value.filter((claim) => !isBilled('diabetes', claim))
  /** The claim whose prescription is shown. */
  const shownClaim = (): DiabetesClaim | undefined => openClaims().at(0) ?? claims.value.at(0)
  const support = useSupport({
    calc,
    isStored: true,
    lines: () => order.lines,
    residentNumber: () => order.fields.number,
    purchasedOn: () =>
      dayOf((shownClaim() ?? enteredClaim(order.stored))?.purchase_date) || dayOf(order.fields.orderdate),
  })

  const stored = ref(conditions(calc))
  const editedFields = () => {
    const now = conditions(calc)
    return (Object.keys(now) as (keyof Conditions)[]).filter((name) => now[name] !== stored.value[name])
  }
  const needed = () => neededClaims(order.lines, calc.useCGM)
  /** The claims that the order needed when it was last read or stored. */
  let neededBefore = needed()

  /** Claim data from the order form that isn't shown here. It doesn't apply to another customer. */
  function enteredFacts(): DiabetesClaimRecord | undefined {
    const { diabetes_claim_info: info, name, number } = order.stored
    // Both the name and the number must differ. After a corrected name with an unchanged number
    // the facts still apply, and hyphens in the number make no difference.
    const isOtherCustomer = name !== order.fields.name && digitsOf(number) !== digitsOf(order.fields.number)
    if (!info || isOtherCustomer) return
    const { prescriptionDate, purchaseDate, useStartDate, diseaseCode, doctorLicense, specialistLicense } =
      info
    return { prescriptionDate, purchaseDate, useStartDate, diseaseCode, doctorLicense, specialistLicense }
  }

  /** Merges the stored prescription with the edits, and returns the conflicts. */
  async function read() {
    const { data } = await ask('GET /diabetesClaimData/:orderId', { orderId: order.id }, { silent: true })
    claims.value = data
    // Set here and not in load(), so that a read during saving also ends a failed phase.
    reading.phase = 'ready'
    const isNew = !data.length
    const source = shownClaim() ?? enteredClaim(order.stored)
    if (!source) return { isNew, conflicts: [] }
    // One sensor claim is enough, even if the shown claim is for other supplies.
    const useCGM = [source, ...data].some(isSensorClaim)
    const theirs = conditions({ ...calc, ...conditionsOf(source), useCGM })
    const mine = conditions(calc)
    const { merged, conflicts, base } = mergeEdits(stored.value, mine, theirs)
    const { useCGM: usesSensors, ...others } = merged
    Object.assign(calc, others)
    if (usesSensors !== calc.useCGM) support.setSensors(usesSensors)
    // Replaced only after the merge has used the old baseline. editedFields() compares with the
    // new one from here on.
    stored.value = base
    return {
      isNew,
      conflicts: conflicts.map((name) => ({ label: LABELS[name], theirs: theirs[name], mine: mine[name] })),
    }
  }
  /** The patient's share is unknown until the prescription is loaded. */
  const reading = reactive({ phase: 'loading' as 'loading' | 'ready' | 'failed', load })
  async function load(): Promise<void> {
    reading.phase = 'loading'
    try {
      await read()
      // read() may have switched useCGM, on which needed() depends, so this has to follow it.
      neededBefore = needed()
    } catch (error) {
      console.error('당뇨 청구 정보 조회 중 오류:', (error as Error).message)
      reading.phase = 'failed'
    }
  }
  // Has to stay below reading, which load() writes before its first await.
  void load()

  const create = (record: DiabetesClaimRecord) =>
    ask('POST /diabetesClaimData', { orderId: order.id, ...record }, { silent: true })

  async function createClaims(): Promise<void> {
    const { name, number, phone1 } = order.fields
    const patient = {
      name,
      residentNumber: number.replaceAll('-', '') || null,
      phone: plainPhone(phone1) || null,
    }
    const record = { ...patient, ...enteredFacts() }
    // If needed() is [false, true], the first request carries continuousGlucose 0 and the second 1
    // with forceNew. They go out one after the other, and recordOf() is spread after the entered
    // facts so that the form wins.
    for (const [at, isForSensors] of needed().entries())
      await create({
        ...record,
        ...recordOf(conditions(calc), isForSensors),
        ...(at > 0 && { forceNew: true }),
      })
  }

  /** Changes the open claims of the shown prescription. Each keeps its own values in fields that were not edited. */
  async function changeClaims(edited: readonly (keyof Conditions)[], request: EditRequest): Promise<void> {
    const now = conditions(calc)
    const prescribedOn = dayOf(shownClaim()?.diabetes_date)
    for (const claim of openClaims().filter((one) => dayOf(one.diabetes_date) === prescribedOn)) {
      const own = conditions({ ...blankCalc(), ...conditionsOf(claim) })
      // If only bloodTestCount was edited, a claim with a different insulinCount keeps that count.
      // useCGM is fixed here because the kind of the claim is decided separately below.
      const next = { ...own, ...Object.fromEntries(edited.map((name) => [name, now[name]])), useCGM: false }
      // A single claim follows the lines.
      const isSettled = claims.value.length > 1 || needed().includes(isSensorClaim(claim))
      // A lone claim for other supplies turns into a sensor claim when needed() is [true]: the
      // kind goes from false to true, and the request is sent even if no field differs.
      const isForSensors = isSettled ? isSensorClaim(claim) : needed()[0]
      if (isForSensors === isSensorClaim(claim) && stableStringify(next) === stableStringify(own)) continue
      await ask('PUT /diabetesClaimData/:num', { num: claim.num, ...recordOf(next, isForSensors) }, request)
    }
    if (edited.includes('useCGM') && needed().length > 1 && !claims.value.some(isSensorClaim)) {
      // Sensors were switched on beside other supplies, so a second claim is derived from the
      // shown one. That one exists, because this function runs only when read() found at least one
      // claim.
      const sibling = sentDiabetesClaim(siblingClaim(diabetesClaimOfRow(shownClaim()!)))
      await create({ ...sibling, ...recordOf(now, true), forceNew: true })
    }
    if (!openClaims().length && edited.some((name) => name !== 'useCGM'))
      await $dialog.alert(
        'warning',
        '처방 정보는 저장하지 않았습니다',
        '공단에 보낸 청구의 처방 정보는 바꾸지 않습니다. 주문은 저장되었습니다.',
      )
  }

  async function warnAboutSensorClaim(): Promise<void> {
    const isDropped = neededBefore.includes(true) && !needed().includes(true)
    // Moved on before the alert, so that the next save doesn't warn about the same drop again.
    neededBefore = needed()
    const isOpen = (claim: DiabetesClaim) => isSensorClaim(claim) && claim.status !== '청구완료'
    if (isDropped && claims.value.length > 1 && claims.value.some(isOpen))
      await $dialog.alert(
        'warning',
        '센서 청구 이력이 남아 있습니다',
        '이 주문은 이제 연속혈당측정용 전극을 청구하지 않습니다.\n청구 정보에서 전극의 청구 이력을 확인해주세요.',
      )
  }

  order.trackChanges(() => editedFields().length > 0)
  order.onSaved(async () => {
    // Taken before the read that saving starts with, since read() replaces the baseline that
    // editedFields() compares with.
    const edited = editedFields()
    try {
      // Another window may have created the claims since.
      const isStored = await saveCompared(read, async ({ isNew }, request) => {
        await (isNew ? createClaims() : changeClaims(edited, request))
        stored.value = conditions(calc)
      })
      if (isStored === false)
        return void $toast.warning('처방 정보는 저장하지 않았습니다', '주문은 저장되었습니다.')
      await warnAboutSensorClaim()
      // Picks up claims that were just created. The prescription is stored by now, so a failure is
      // logged and not reported as a failed save.
      await read().catch((error: Error) => console.error('당뇨 청구 정보 조회 중 오류:', error.message))
    } catch (error) {
      if (isReported(error)) return
      console.error('당뇨 청구 정보 저장 중 오류:', (error as Error).message)
      $toast.error('처방 정보 저장 실패', '주문은 저장되었습니다. 처방 정보는 다시 저장해주세요.')
    }
  })

  return { support, reading }
}
