/*
 * Column definitions for lists of rented devices, in three groups that a list can combine as it
 * needs.
 */
import type { OxygenDevice } from '@bridge/server'
import { unitKind } from '@/core'
import type { Column } from '@/shell/ui'

/** Columns that identify a rented device. */
export const deviceColumns: Column<OxygenDevice>[] = [
  { key: 'oxy_number', label: '관리번호', width: '130px', format: (number) => number || '-' },
  { key: 'oxy_name', label: '제품명', format: (name) => name || '-' },
  { key: 'oxy_rental_name', label: '대여자', type: 'name', blur: true, format: (name) => name || '-' },
]
export const dateColumns: Column<OxygenDevice>[] = [
  { key: 'oxy_rental_start', label: '대여시작일', type: 'date' },
  { key: 'oxy_rental_end', label: '대여종료일', type: 'date' },
]

/**
 * The position is the code: 0 shows 매장, 2 shows 비급여. Reordering changes what stored codes mean.
 */
const BILLING = ['매장', '급여', '비급여', '기초수급자', '차상위']
export const billingColumns: Column<OxygenDevice>[] = [
  { key: 'kind', label: '구분', width: '80px', align: 'center', value: unitKind },
  {
    key: 'oxy_rental_status',
    label: '급여/비급여',
    width: '100px',
    align: 'center',
    // `Number(null)` and `Number('')` are 0, so without this check a missing code would show as
    // 매장. A code beyond the list, such as 7, shows "-".
    format: (code) => (code === null || code === '' ? '-' : (BILLING[Number(code)] ?? '-')),
  },
]
