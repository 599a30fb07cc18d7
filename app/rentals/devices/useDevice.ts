import type { OxygenDevice } from '@bridge/server'
import { computed, reactive, ref, shallowRef } from 'vue'
import {
  $dialog,
  ask,
  isDemoAccount,
  isRentedOut,
  mergeEdits,
  onPageEvents,
  renterOf,
  saveCompared,
  showFailure,
  type Conflict,
  type EditRequest,
} from '@/core'
import { deviceFault, deviceFields, FIELD_TEXTS, sentDevice, type DeviceFields } from './device-data'

const silent = { silent: true }

/** The device of a card, with its edited fields. */
export function useDevice(given: OxygenDevice, saved: () => void) {
  const device = shallowRef(given)
  const fields = reactive(deviceFields(given))
  /** The stored values on which the edits are based. */
  let base = deviceFields(given)
  const isSaving = ref(false)
  /** "대여가능" can't be changed back here: only an order rents out a device. */
  const isOut = computed(() => fields.status === '1')

  /** Reads the device again and keeps the edits. Null: it now belongs to another patient. */
  async function refresh(): Promise<Conflict[] | null> {
    const { data } = await ask('GET /getOxygenList', { search: device.value.oxy_number ?? '' }, silent)
    const now = data.find(({ num }) => num === device.value.num)
    if (!now) throw new Error('기기를 찾을 수 없습니다.')
    const theirs = deviceFields(now)
    const { merged, conflicts, ...next } = mergeEdits(base, { ...fields }, theirs)
    const factsOf = (one: OxygenDevice) =>
      [one.oxy_number, one.oxy_name, one.oxy_rental_name, one.order_id]
        .map((fact) => String(fact ?? ''))
        .join()
    const isSame = factsOf(now) === factsOf(device.value)
    device.value = now
    // Edits made for one patient must not apply to the next.
    Object.assign(fields, isSame ? merged : theirs)
    base = isSame ? next.base : theirs
    const conflict = (name: keyof DeviceFields): Conflict => {
      const { label, values = {} } = FIELD_TEXTS[name]
      const written = (value: string) => values[value] ?? value
      return { label, theirs: written(theirs[name]), mine: written(merged[name]) }
    }
    return isSame ? conflicts.map(conflict) : null
  }

  const show = () => refresh().catch((error) => console.error('기기 조회 실패:', error.message))
  // The order can be opened from the card, and the device collected there.
  onPageEvents({ 'refresh-oxygen-patients': show })

  /** A free device can be rented out again, although its order continues. */
  async function confirmRelease(): Promise<boolean> {
    if (isOut.value || !isRentedOut(device.value)) return true
    const renter = isDemoAccount() ? '○○○' : renterOf(device.value)
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '대여 중인 기기입니다',
      text: `'${renter}' 고객이 대여 중입니다. 대여가능으로 바꾸면 다른 고객에게 대여할 수 있습니다.`,
      ok: '대여가능으로 변경',
      cancel: '취소',
      danger: true,
      focus: 'cancel',
    })
    if (answer === 'ok') return true
    // The form doesn't offer "대여중" for a free device.
    fields.status = '1'
    return false
  }

  async function save() {
    const missing = deviceFault(device.value, fields)
    if (missing) return void $dialog.alert('warning', '입력 오류', missing)
    if (!(await confirmRelease())) return
    let fault = '수정 중 오류가 발생했습니다.'
    isSaving.value = true
    try {
      const isSaved = await saveCompared(
        async () => {
          const conflicts = await refresh()
          return { conflicts: conflicts ?? [], isOthers: !conflicts }
        },
        async ({ isOthers }, request) => {
          if (isOthers) {
            const text = '그 사이 기기 정보가 바뀌어 새로 불러왔습니다. 확인한 뒤 다시 저장해주세요.'
            void $dialog.alert('warning', '저장하지 않았습니다', text)
            return false
          }
          await ask('POST /updateOxygen', sentDevice(device.value, fields), request)
          saved()
          fault = '제품 정보는 저장했지만 산소치료 시작일은 저장하지 못했습니다.'
          await saveTherapyStart(request)
          return true
        },
      )
      if (!isSaved) return
      void $dialog.alert('success', '수정 완료', '제품 정보가 수정되었습니다.', { brief: true })
      await refresh().catch(() => {})
    } catch (error) {
      await showFailure(error, fault)
    } finally {
      isSaving.value = false
    }
  }

  /** The start of the therapy is stored in the order. */
  async function saveTherapyStart(request: EditRequest) {
    const { order_id: orderId } = device.value
    const { oxygenStart: oxygen_start, status } = fields
    if (!orderId || status === '0' || oxygen_start === deviceFields(device.value).oxygenStart) return
    await ask('POST /updateRental/:orderId', { orderId, oxygen_start }, request)
  }

  const isChanged = () => JSON.stringify(fields) !== JSON.stringify(deviceFields(device.value))
  return reactive({ device, fields, isOut, isSaving, isChanged, show, save })
}
