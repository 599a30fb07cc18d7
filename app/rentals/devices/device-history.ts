/*
 * Turns entries and schedules into form fields, and into the texts that lists and exports show.
 * Forms start either from the subject of a card or from a stored record, and missing values become
 * "" so that each field has a text. Days pass through dayOf on both ways, but a form drops what is
 * not a day, while a list still shows it.
 */
import type { OxygenDevice, OxygenHistoryEntry, OxygenSchedule } from '@bridge/server'
import { renterOf, todayInKorea, type ExportTable } from '@/core'
import { dayOf } from '@/core/text/days'

/** Events and schedules of devices: form fields and exports. */

export const HISTORY_TYPES = ['대여', '회수', '교체', '청구', '점검', '중지', '재개', '해제']
export const CATEGORIES = ['입원', '사망', '기타']

/** The day as "YYYY-MM-DD"; other texts stay. */
export const shownDay = (value?: string | null): string => dayOf(value) || (value ?? '')

export interface HistoryFields {
  /** "YYYY-MM-DD" */
  created_at: string
  history_type: string
  category: string
  customer_name: string
  notes: string
  /** One or more device numbers. */
  oxy_number: string
}

/** A device, or the devices of a rental. */
export interface CardSubject {
  /**
   * If present, it takes precedence over oxyNumbers, and its renter fills in for an empty
   * customerName.
   */
  device?: OxygenDevice
  oxyNumbers: readonly string[]
  customerName: string
}

/**
 * Without a device the numbers share one field: A and B become "A, B".
 */
export const newHistory = ({ device, oxyNumbers, customerName }: CardSubject): HistoryFields => ({
  created_at: todayInKorea(),
  history_type: HISTORY_TYPES[0],
  category: '',
  notes: '',
  customer_name: customerName || (device ? renterOf(device) : ''),
  oxy_number: device ? device.oxy_number : oxyNumbers.join(', '),
})

/**
 * An entry whose day can't be read opens with today. The number of a given device replaces the one
 * in the entry.
 */
export const historyFields = (entry: OxygenHistoryEntry, device?: OxygenDevice): HistoryFields => ({
  created_at: dayOf(entry.created_at) || todayInKorea(),
  history_type: entry.history_type || HISTORY_TYPES[0],
  category: entry.category ?? '',
  customer_name: entry.customer_name ?? '',
  notes: entry.notes ?? '',
  oxy_number: device ? device.oxy_number : (entry.oxy_number ?? ''),
})

/** Days are "YYYY-MM-DD", "" for none. */
export interface ScheduleFields {
  schedule_type: string
  start_date: string
  end_date: string
  notes: string
}

export const scheduleFields = (schedule: OxygenSchedule): ScheduleFields => ({
  schedule_type: schedule.schedule_type,
  start_date: dayOf(schedule.start_date),
  end_date: dayOf(schedule.end_date),
  notes: schedule.notes ?? '',
})

/** "2026-01-05 ~ " for a hospital stay without an end. */
export function scheduleDays(schedule: OxygenSchedule): string {
  const [start, end] = [shownDay(schedule.start_date), shownDay(schedule.end_date)]
  // From 2026-03-09 without an end, 입원 gives "2026-03-09 ~ " and 기타 just "2026-03-09".
  return end || schedule.schedule_type === '입원' ? `${start} ~ ${end}` : start
}

/** The same table for the workbook and the PDF. */
export const historyTable = (history: readonly OxygenHistoryEntry[], device?: OxygenDevice): ExportTable => ({
  name: '산소발생기 이력',
  title: '산소발생기 이력 목록',
  facts: device ? [`관리번호: ${device.oxy_number || '-'} / 제품명: ${device.oxy_name || '-'}`] : [],
  columns: ['이력 등록일', '구분', '유형', '고객명', '비고'].map((header) => ({ header })),
  rows: history.map((entry) => [
    shownDay(entry.created_at) || '-',
    entry.history_type || HISTORY_TYPES[0],
    entry.category || '-',
    entry.customer_name || '-',
    entry.notes || '-',
  ]),
})

/**
 * P-1 on 9 March 2026 gives "산소발생기이력_P-1_20260309"; without a device, 전체 takes the place of the
 * number.
 */
export const exportName = (device?: OxygenDevice): string =>
  `산소발생기이력_${device ? device.oxy_number : '전체'}_${todayInKorea().replaceAll('-', '')}`
