/*
 * Runs the replacement of a device in an order: the user picks the old device and a candidate of
 * the same kind, and a candidate that is still rented is first collected from its renter. The
 * candidate list drives computed values that tell whether a return is needed and whether it ends
 * the other rental. An attempt reloads the list, confirms the return, checks the order, collects,
 * swaps and finally moves the claims and tells the caller. Return and swap are separate requests,
 * so the state between attempts remembers those whose response was lost, and a retry picks up from
 * there.
 */
import type { ReplacementCandidate } from '@bridge/server'
import { computed, reactive, ref } from 'vue'
import {
  $dialog,
  $globalState,
  $toast,
  ask,
  emitPageEvent,
  escapeHtml,
  failureReason,
  isOutcomeUnknown,
  useUnsaved,
} from '@/core'
import { fetchStaffNames } from '@/core/order/staff'
import { lineOfStored } from '@/core/order/line-sources'
import { missingReturnField, newReturnEntry, returnFacts } from '@/orders'
import { tellRunningTransfers } from '@/core/order/running-transfers'
import { type OrderLine } from '@/core/order/line'
import { useList } from '@/shell/ui'
import {
  heldDevices,
  isLastOfRental,
  moveClaims,
  replaceDevice,
  returnCandidate,
  type HeldDevice,
  type Replacement,
  type ReplacementNews,
} from './replacement'

/**
 * "기타" is also compared literally when the reason is sent, to use the typed text instead. Renamed
 * only here, the label itself would be sent.
 */
export const REPLACEMENT_REASONS = [
  ...['고장', '소음', '산소 농도 저하', '전원·작동 불량', '알람 발생', '누수·과열'],
  ...['정기 교체', '점검·수리', '기종 변경', '환자 요청', '기타'],
]

/** Distinguishes it from "기타" in the reasons of the replacement. */
export const OTHER_RETURN_REASON = '기타 회수 사유'

type State = 'all' | 'available' | 'rented'
/**
 * A missing `is_rented` counts as available: for null, "available" gives false === false and
 * matches, while "rented" gives true === false and doesn't.
 */
const hasState = (state: State, { is_rented }: ReplacementCandidate) =>
  state === 'all' || (state === 'rented') === Boolean(is_rented)

interface Rental {
  orderId: number | string
  rentalId?: number | string | null
  existingProducts: readonly OrderLine[]
}
/**
 * Escapes before adding the tag, so that a name containing "<" is shown as text.
 */
const bold = (text: unknown) => `<b>${escapeHtml(text)}</b>`
const alert = (kind: 'warning' | 'error' | 'success', title: string, html: string) =>
  $dialog.alert(kind, title, undefined, { html })

/** Replaces a device of a rental. The new device may have to be collected from another patient first. */
export function useReplacement(
  { orderId, rentalId, existingProducts }: Rental,
  tell: (news: ReplacementNews) => void,
) {
  const devices = heldDevices(existingProducts)
  // Undefined if the order holds no concentrator. The kind is then empty, and the list stays
  // disabled.
  const from = ref<HeldDevice | undefined>(devices[0])
  const kind = computed(() => from.value?.kind ?? '')

  const list = useList({
    key: 'oxy_num',
    ticks: 'kept',
    filter: { state: 'all' as State, kind: kind.value },
    enabled: () => kind.value !== '',
    read: async ({ kind }, request) => {
      const excludeRentalId = rentalId ?? undefined
      return (await ask('GET /getReplaceableOxygens', { kind, includeRented: 1, excludeRentalId }, request))
        .data
    },
    where: (candidate, { state }) => hasState(state, candidate),
    searchIn: ({ oxy_number, name3, oxy_name, oxy_rental_name }) => [
      oxy_number,
      name3,
      oxy_name,
      oxy_rental_name,
    ],
  })
  /** As in the latest list: its renter may have changed. */
  const to = computed(() => list.all.find(list.isSelected))
  const needsReturn = computed(() => Boolean(to.value?.is_rented))
  // With a `rental_device_count` of 1 the whole rental is collected, with 2 only this device. An
  // unknown count is treated as partial, so a rental isn't ended by mistake.
  const isWhole = computed(() => needsReturn.value && isLastOfRental(to.value!))
  const renter = computed(() => to.value?.oxy_rental_name || '대여자')
  /** Undefined until loaded. */
  const count = (state: State) =>
    list.count === undefined ? undefined : list.all.filter((candidate) => hasState(state, candidate)).length

  const staff = ref<string[]>([])
  const returnEntry = ref(newReturnEntry([], ''))
  void fetchStaffNames().then((names) => {
    staff.value = names
    // Preset only if the user is among the staff names; otherwise the manager has to be chosen.
    if (names.includes($globalState.manager_name)) returnEntry.value.manager = $globalState.manager_name
  })
  const reason = reactive({ chosen: '', other: '' })
  const isRunning = ref(false)
  useUnsaved({ isSaving: () => isRunning.value })
  const canReplace = computed(() => Boolean(from.value && to.value) && !isRunning.value)

  function selectOld(device: HeldDevice) {
    // Must run before `from` changes, because `kind` is computed from it. A candidate of another
    // kind would not be in the next list.
    if (device.kind !== kind.value) list.selected = []
    from.value = device
    list.filter.kind = device.kind
  }

  /** Selects the device with exactly this number, even if it is filtered out, else the only match. */
  function pickTyped(typed: string) {
    // With "A1" and "A12" in the list, typing "A1" picks the first, although a search may find
    // both. Without an exact or single match, the selection stays as it is.
    const exact = list.all.find(({ oxy_number }) => String(oxy_number) === typed.trim())
    const only = list.found.length === 1 ? list.found[0] : undefined
    const picked = exact ?? only
    if (picked) list.selected = [picked]
  }

  async function confirmReturn(): Promise<boolean> {
    // The entry is checked before the question, so that a confirmed return has all its required
    // fields.
    const missing = missingReturnField(returnEntry.value, { other: OTHER_RETURN_REASON })
    if (missing) {
      await alert('warning', '회수 정보 확인', `${missing}.`)
      return false
    }
    const extent = isWhole.value ? '<b style="color:var(--danger)">주문서 전체 회수</b>' : '부분 회수'
    const [old, next] = [bold(from.value!.number), bold(to.value!.oxy_number)]
    const html = `${bold(renter.value)}님의 ${next}를 ${extent}한 뒤<br>${old} → ${next} 로 교체합니다.`
    const question = { kind: 'question', title: '회수 후 교체', html, ok: '진행', cancel: '취소' } as const
    return (await $dialog.confirm(question)) === 'ok'
  }

  async function readOrder() {
    const { order, products } = await ask('GET /orderDetail/:id', { id: orderId }, { silent: true })
    // `heldDevices` leaves out collected lines, so a device that was already taken back doesn't
    // count as held.
    return { order, held: heldDevices(products.map(lineOfStored)).map((device) => device.number) }
  }

  /** Whether the order still has the device. Checked before another patient's rental ends for this replacement. */
  async function isStillHeld({ number }: HeldDevice): Promise<boolean> {
    try {
      const { order, held } = await readOrder()
      if (!order.is_canceled && held.includes(number)) return true
      const text = order.is_canceled
        ? '다른 사용자가 주문서를 취소했습니다.'
        : `다른 사용자가 이미 ${number || '이 기기'}을(를) 교체하거나 회수했습니다. 지금 기기: ${held.join(', ') || '없음'}`
      await alert('warning', '교체할 수 없습니다', escapeHtml(text))
    } catch (error) {
      // An order that can't be read counts as not held: nothing has been sent yet, so stopping
      // here changes nothing.
      const why = failureReason(error, '주문서를 확인하지 못했습니다.')
      await alert('error', '교체 실패', escapeHtml(`${why} 교체는 진행하지 않았습니다.`))
    }
    return false
  }

  /** The last swap, if its response was lost. */
  let unknownSwap: { swap: Replacement; returnedFrom: string | null } | null = null
  async function isExecuted({ from, to }: Replacement): Promise<boolean> {
    // A failed read gives an empty list and thus false, and the attempt goes on as usual. For a
    // swap of A1 for B2, only an order that holds B2 and no longer A1 counts as executed.
    const { held } = await readOrder().catch(() => ({ held: [] as string[] }))
    return held.includes(to.oxy_number) && !held.includes(from.number)
  }

  /** The last return of a device, if its response was lost. */
  let unknownReturn: {
    device: ReplacementCandidate['oxy_num']
    /** The order whose rental ends with it. */
    endingOrder?: ReplacementCandidate['order_id']
    whose: string
  } | null = null

  /** Returns whether the device was replaced. */
  async function run(): Promise<boolean> {
    if (!rentalId || !orderId) {
      await alert('warning', '교체할 수 없습니다', '대여 정보가 연결되지 않은 주문서입니다.')
      return false
    }
    // Comes first, so that a swap that did go through is neither sent again nor preceded by
    // another return. It finishes the remembered swap, even if the selection has changed since.
    if (unknownSwap && (await isExecuted(unknownSwap.swap)))
      return finish(unknownSwap.swap, unknownSwap.returnedFrom)
    // `to` is looked up in this list, so it becomes undefined if the candidate has disappeared,
    // and the checks below use the current renter.
    await list.reload()
    if (!from.value || !to.value) {
      const text = list.error ?? '고른 기기를 더는 교체에 쓸 수 없습니다. 다른 기기를 골라주세요.'
      await alert('warning', '교체할 수 없습니다', text)
      return false
    }
    // These values are taken before the return. Patching the list afterwards clears the renter and
    // the order, and the computed values would then no longer name them.
    const candidate = to.value
    const isRented = needsReturn.value
    const endingOrder = isWhole.value ? candidate.order_id : null
    const returning = { device: candidate.oxy_num, endingOrder, whose: renter.value }
    if (isRented && !(await confirmReturn())) return false
    // Checked after the confirmation, since the order can change while that dialog is open.
    if (!(await isStillHeld(from.value))) return false
    // If the device is free now, a return without a response was executed.
    let returned = unknownReturn?.device === candidate.oxy_num ? unknownReturn : null
    // Kept for one further attempt only. If a new return also loses its response, it is set again
    // below.
    unknownReturn = null
    if (isRented) {
      returned = returning
      try {
        await returnCandidate(candidate, returnFacts(returnEntry.value))
      } catch (error) {
        // After a definite failure the device is still with its renter, so there is nothing to
        // remember.
        if (isOutcomeUnknown(error)) unknownReturn = returning
        const why = failureReason(error, '기기 회수 중 오류가 발생했습니다.')
        await alert('error', '회수 실패', escapeHtml(`${why} 교체는 진행하지 않았습니다.`))
        return false
      }
      // The device is free now: another attempt must not return it again.
      const free = { is_rented: false, order_id: null, rental_id: null, oxy_rental_name: null }
      list.patch(candidate.oxy_num, free)
    }
    const returnedFrom = returned?.whose ?? null
    // Null for a partial return, because that order keeps its rental.
    if (returned?.endingOrder) void tellRunningTransfers([returned.endingOrder])
    const why = reason.chosen === '기타' ? reason.other.trim() : reason.chosen
    const swap = { orderId, rentalId, from: from.value, to: candidate, reason: why }
    try {
      await replaceDevice(swap)
    } catch (error) {
      // A definite failure also clears an older entry, so that the next attempt starts afresh.
      unknownSwap = isOutcomeUnknown(error) ? { swap, returnedFrom } : null
      const isBack = returnedFrom ? `${returnedFrom}님 회수는 완료됐습니다. ` : ''
      const text = isBack + failureReason(error, '산소발생기 교체 중 오류가 발생했습니다.')
      // The collection stands even though the replacement failed, so the caller must hear of it
      // before the message is closed.
      if (returnedFrom) tell({ returnedFrom, replaced: false })
      await alert('error', '교체 실패', escapeHtml(text))
      return false
    }
    return finish(swap, returnedFrom)
  }

  async function finish(swap: Replacement, returnedFrom: string | null): Promise<true> {
    unknownSwap = null
    // The device is already replaced at this point. A rejection would make the whole replacement
    // look failed, so it becomes a warning and the rest still runs.
    await moveClaims(swap).catch(() =>
      $toast.warning(
        '기기는 교체됐지만 청구 산소번호를 바꾸지 못했습니다.',
        '청구 정보 입력에서 산소번호를 확인해 주세요.',
      ),
    )
    const [oldBarcode, newBarcode] = [swap.from.number, swap.to.oxy_number]
    const first = returnedFrom
      ? `${escapeHtml(returnedFrom)}님의 ${escapeHtml(newBarcode)}를 회수하고<br>`
      : ''
    tell({ oldBarcode, newBarcode, returnedFrom, replaced: true })
    // Device cards and histories that are open on the page listen to these events and read their
    // data again.
    emitPageEvent('refresh-oxygen-patients', {})
    emitPageEvent('refresh-oxygen-history')
    await alert('success', '교체 완료', `${first}${bold(oldBarcode)} → ${bold(newBarcode)} 로 교체했습니다.`)
    return true
  }

  async function replace(): Promise<boolean> {
    if (!canReplace.value) return false
    // Set before the first await: `canReplace` turns false at once, and a second click can't start
    // another run.
    isRunning.value = true
    try {
      return await run()
    } finally {
      isRunning.value = false
    }
  }

  return reactive({
    devices,
    from,
    kind,
    list,
    to,
    needsReturn,
    isWhole,
    renter,
    count,
    staff,
    returnEntry,
    reason,
    isRunning,
    canReplace,
    selectOld,
    pickTyped,
    replace,
  })
}
