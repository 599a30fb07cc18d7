/*
 * Holds the state of a window in which rented devices are ticked and then either collected or
 * given a replacement. One read of the server feeds both lists and the supply of free devices.
 * Each action takes the ticked devices, asks for confirmation in a dialog, runs under a busy
 * dialog and ends in `done`, which reloads and reports. A shared flag lets one action run at a
 * time.
 */
import { reactive, shallowRef } from 'vue'
import type { OxygenDevice } from '@bridge/server'
import {
  $dialog,
  ask,
  emitPageEvent,
  reportRun,
  showFailure,
  useUnsaved,
  withBusyDialog,
  type RunOutcome,
} from '@/core'
import { fetchStaffNames } from '@/core/order/staff'
import { tellRunningTransfers } from '@/core/order/running-transfers'
import { useList } from '@/shell/ui'
import { doubledDevices, freeDevices, rentedDevices, replaceDevices, type Swap } from '../devices/replacement'
import { stopDevices } from './bulk-stop'
import StopForm, { type BulkStop } from './StopForm.vue'
import SwapCheck from './SwapCheck.vue'

/** Rented concentrators, to be collected or replaced in bulk. */
export function useRentalManagement(onRefresh: () => void) {
  const all = shallowRef<readonly OxygenDevice[]>([])
  const searchIn = ({ oxy_number, oxy_name, oxy_rental_name }: OxygenDevice) => [
    oxy_number,
    oxy_name,
    oxy_rental_name,
  ]
  const stops = useList({
    key: 'num',
    ticks: 'kept',
    searchIn,
    read: async (_, request) => {
      // The full answer is kept because `free` needs the devices that are not rented, while the
      // list gets the rented ones. Both thus come from the same reading.
      all.value = (await ask('GET /getOxygenList', {}, request)).data
      return rentedDevices(all.value)
    },
  })
  const swaps = useList({ key: 'num', ticks: 'kept', searchIn, rows: () => stops.all })

  /** The chosen replacements are lost when the window closes. */
  const unsaved = useUnsaved({
    // `state` is declared below and itself needs `unsaved`, so these must stay functions that look
    // it up when called.
    isChanged: () => state.targets.size > 0,
    isSaving: () => state.isRunning,
    question: '교체하지 않고 닫을까요?',
  })
  const state = reactive({
    isRunning: false,
    mayClose: unsaved.mayClose,
    stops,
    swaps,
    free: () => freeDevices(all.value),
    /** Chosen replacements, by the `num` of the rented device. */
    targets: new Map<number, OxygenDevice>(),
    setTarget,
    stop: () => runAlone(stop),
    swap: () => runAlone(swap),
  })

  async function runAlone(work: () => Promise<unknown>) {
    // Checked and set before the first `await`, so a second click does nothing, even while the
    // first action still waits in its dialog. The `finally` frees the flag after a cancel or an
    // error too.
    if (state.isRunning) return
    state.isRunning = true
    try {
      await work()
    } finally {
      state.isRunning = false
    }
  }

  /** Selected devices in the order of the list, also those hidden by a search. */
  const selectedIn = (list: typeof swaps) => stops.all.filter(list.isSelected)

  async function done(outcome: RunOutcome, title: string, failed: string) {
    // The list is read again before the report opens, also when some devices have failed, so the
    // user reads the report over current data.
    await stops.reload()
    onRefresh()
    emitPageEvent('refresh-oxygen-patients', {})
    await reportRun(outcome, {
      title,
      summary: `성공: ${outcome.done}건`,
      unit: '건',
      failed: { title: failed, summary: `실패: ${outcome.failures.length}건` },
    })
  }

  async function stop(): Promise<void> {
    const chosen = selectedIn(stops)
    if (!chosen.length) return
    const sent = await $dialog.form<BulkStop>(
      StopForm,
      { devices: chosen, staff: await fetchStaffNames() },
      { title: '일괄 대여 중지', ok: '일괄 중지 실행', cancel: '취소', danger: true, width: '1000px' },
    )
    if (!sent) return
    // The devices that the form returns are stopped, not `chosen`.
    const { devices, facts } = sent
    try {
      const outcome = await withBusyDialog(
        '일괄 대여 중지',
        `총 ${devices.length}건의 대여를 중지하고 있습니다...`,
        () => stopDevices(devices, facts),
      )
      // Reached with partial failures as well; when `stopDevices` throws, the ticks stay.
      stops.selected = []
      // Bank transfers continue after the end of a rental, so the user is told.
      void tellRunningTransfers(outcome.ended)
      await done(outcome, '일괄 대여 중지 완료', '일괄 대여 중지 실패')
    } catch (error) {
      await showFailure(error, '일괄 대여 중지 중 오류가 발생했습니다.')
    }
  }

  function setTarget(device: OxygenDevice, target: OxygenDevice | undefined) {
    // Removing a target leaves the device ticked, so `swap` then refuses until it is unticked or
    // gets another target.
    if (!target) return void state.targets.delete(device.num)
    state.targets.set(device.num, target)
    swaps.select([device], true)
  }

  async function swap(): Promise<void> {
    const chosen = selectedIn(swaps)
    const pairs = chosen.flatMap((from): Swap[] => {
      const to = state.targets.get(from.num)
      return to ? [{ from, to }] : []
    })
    // A ticked device without a target is missing from `pairs`: with 5 ticked and 3 targets, 2 are
    // open and nothing is replaced.
    const open = chosen.length - pairs.length
    const warn = (title: string, text: string) => $dialog.alert('warning', title, text)
    if (open) {
      const text = `선택된 ${open}건의 항목에 교체 제품이 지정되지 않았습니다.`
      return warn('교체 제품 미선택', text)
    }
    const doubled = doubledDevices(pairs).map(({ oxy_number }) => oxy_number)
    if (doubled.length) {
      const text = `한 기기를 두 사람에게 줄 수 없습니다: ${doubled.join(', ')}`
      return warn('교체 제품 중복', text)
    }
    // An empty selection passes both checks above and ends here without a message.
    if (!pairs.length) return
    const look = { title: '일괄 제품 교체', ok: '일괄 교체 실행', cancel: '취소', width: '1100px' }
    if (!(await $dialog.form<true>(SwapCheck, { swaps: pairs }, look))) return
    try {
      const text = `총 ${pairs.length}건의 제품을 교체하고 있습니다...`
      const outcome = await withBusyDialog('일괄 제품 교체', text, () => replaceDevices(pairs))
      swaps.selected = []
      // With no targets left, `isChanged` is false again and closing needs no question.
      state.targets.clear()
      await done(outcome, '일괄 제품 교체 완료', '일괄 교체 실패')
    } catch (error) {
      await showFailure(error, '일괄 교체 실패', '교체 처리 중 오류가 발생했습니다.')
    }
  }

  return state
}
