/*
 * Loads and edits the history entries and schedules behind one card, which stands for a device, a
 * rental or a set of device numbers. The subject decides which filter a history request gets, and
 * schedules are read only for a device that has a number. Adding and editing share one dialog
 * helper that takes a read and a store function, and deleting has its own helper with a
 * confirmation; both reload the lists after sending a change. Two page events trigger the same
 * reload, so changes made elsewhere on the page show up here.
 */
import type { OxygenHistoryEntry, OxygenSchedule } from '@bridge/server'
import { ref, type Component } from 'vue'
import { $dialog, ask, onPageEvents, showFailure, type EditRequest } from '@/core'
import { useList, type ListRequest } from '@/shell/ui'
import {
  CATEGORIES,
  historyFields,
  newHistory,
  scheduleFields,
  type CardSubject,
  type HistoryFields,
  type ScheduleFields,
} from './device-history'
import HistoryForm from './HistoryForm.vue'
import ScheduleForm from './ScheduleForm.vue'

const silent = { silent: true }
/** A new record has no stored version to compare with. */
const readNothing = async () => null
const showDone = (title: string) => $dialog.alert('success', title, undefined, { brief: true })

/** History and schedules of the devices of a card. */
export function useDeviceHistory(subject: CardSubject & { rentalId?: number | string | null }) {
  const { device, rentalId, oxyNumbers } = subject

  // The device takes precedence over the rental, and the rental over the list of numbers. The
  // options are a parameter because both the list and an open edit form read through here.
  async function readHistory(request: object): Promise<OxygenHistoryEntry[]> {
    const ofNumber = async (oxy_number: string) =>
      (await ask('GET /getOxygenHistory', { oxy_number }, request)).data
    // A device without a number has nothing to filter by, so its history is empty and no request
    // is sent.
    if (device) return device.oxy_number ? ofNumber(device.oxy_number) : []
    if (rentalId) return (await ask('GET /getOxygenHistory', { rental_id: rentalId }, request)).data
    // Without a rental, one request for each device: a request without a filter returns those of the whole company.
    const all = (await Promise.all(oxyNumbers.map(ofNumber))).flat()
    // Different numbers can return the same entry, so entries are merged by `num`: 5, 7 and 7, 9
    // become 5, 7, 9.
    return [...new Map(all.map((entry) => [entry.num, entry])).values()]
  }
  const readSchedules = async (request: object): Promise<OxygenSchedule[]> =>
    (await ask('GET /getOxygenSchedules', { oxy_number: device!.oxy_number }, request)).data

  const history = useList({ key: 'num', read: (_, request) => readHistory(request) })
  const schedules = useList({
    key: 'num',
    read: (_, request) => readSchedules(request),
    enabled: () => Boolean(device?.oxy_number),
  })
  const reload = () => Promise.all([history.reload(), device && schedules.reload()])
  onPageEvents({ 'refresh-oxygen-history': reload, 'refresh-oxygen-patients': reload })

  /** Opens a form, and reloads the lists after it was stored. */
  async function edit<Fields extends object>(
    form: Component,
    fields: Fields,
    texts: { title: string; ok: string; done: string },
    read: (request: ListRequest) => Promise<Fields | null | undefined>,
    store: (fields: Fields, request: EditRequest) => Promise<unknown>,
    more: object = {},
  ) {
    const options = { title: texts.title, ok: texts.ok, cancel: '취소', focus: 'first' as const }
    const isStored = await $dialog.form(form, { fields, read, store, ...more }, options)
    // The dialog was closed without storing, so the lists are still current.
    if (!isStored) return
    // Not awaited, so that the notice doesn't have to wait for the lists.
    void reload()
    await showDone(texts.done)
  }

  /** The entry whose form is open. */
  const edited = ref<number | null>(null)
  async function editHistory(entry?: OxygenHistoryEntry) {
    // A new entry has no `num` and leaves this null, so only an existing entry can be marked as
    // open.
    edited.value = entry?.num ?? null
    await openHistory(entry)
    edited.value = null
  }
  function openHistory(entry?: OxygenHistoryEntry) {
    const rental = rentalId ? { rental_id: rentalId } : {}
    const asksNumber = { asksNumber: !device }
    if (entry) {
      // Reads again with the filter of the card and picks the entry by `num`. Undefined means that
      // it was deleted meanwhile or no longer matches the filter.
      const read = async (request: ListRequest) => {
        const stored = (await readHistory(request)).find(({ num }) => num === entry.num)
        return stored && historyFields(stored, device)
      }
      // The rental of the card comes last and overrides a `rental_id` among the fields; without a
      // rental, nothing is added.
      const change = (fields: HistoryFields, request: EditRequest) =>
        ask('POST /updateOxygenHistory', { num: entry.num, ...fields, ...rental }, request)
      const texts = { title: '이력 수정', ok: '수정 저장', done: '수정 완료' }
      return edit(HistoryForm, historyFields(entry, device), texts, read, change, asksNumber)
    }
    const add = (fields: HistoryFields) => ask('POST /createOxygenHistory', { ...fields, ...rental }, silent)
    const texts = { title: '이력 추가', ok: '이력 추가', done: '추가 완료' }
    return edit(HistoryForm, newHistory(subject), texts, readNothing, add, asksNumber)
  }

  // Needs a card with a device, since the number that is sent comes from the card and not from the
  // schedule.
  function editSchedule(schedule: OxygenSchedule) {
    const { num } = schedule
    const { oxy_number } = device!
    const read = async (request: ListRequest) => {
      const stored = (await readSchedules(request)).find((one) => one.num === num)
      return stored && scheduleFields(stored)
    }
    const change = (fields: ScheduleFields, request: EditRequest) =>
      ask('POST /updateOxygenSchedule', { num, ...fields, oxy_number }, request)
    const texts = { title: '일정 수정', ok: '수정 저장', done: '수정 완료' }
    return edit(ScheduleForm, scheduleFields(schedule), texts, read, change)
  }
  function addSchedule(days = { start: '', end: '' }) {
    const { oxy_number } = device!
    const add = (fields: ScheduleFields) =>
      ask('POST /createOxygenSchedule', { ...fields, oxy_number }, silent)
    const texts = { title: '일정 추가', ok: '일정 추가', done: '등록 완료' }
    const fields = { schedule_type: CATEGORIES[0], start_date: days.start, end_date: days.end, notes: '' }
    return edit(ScheduleForm, fields, texts, readNothing, add)
  }

  async function remove(text: string, work: () => Promise<unknown>) {
    const question = { kind: 'warning', title: '삭제 확인', text, ok: '삭제', danger: true } as const
    if ((await $dialog.confirm(question)) !== 'ok') return
    try {
      await work()
    } catch (error) {
      return showFailure(error, '삭제 중 오류가 발생했습니다.')
    } finally {
      // Also runs after a failure, without waiting for its message to be closed: the entry may be
      // gone already, or the request may have been executed although its response was lost.
      void reload()
    }
    await showDone('삭제 완료')
  }
  const removeHistory = ({ num }: OxygenHistoryEntry) =>
    remove('이 이력을 삭제하시겠습니까?', () => ask('DELETE /deleteOxygenHistory', { num }, silent))
  const removeSchedule = ({ num, schedule_type }: OxygenSchedule) =>
    remove(`${schedule_type} 일정을 삭제하시겠습니까?`, () =>
      ask('DELETE /deleteOxygenSchedule', { num }, silent),
    )

  return {
    history,
    schedules,
    edited,
    reload,
    editHistory,
    removeHistory,
    addSchedule,
    editSchedule,
    removeSchedule,
  }
}
