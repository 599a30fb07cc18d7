import { todayInKorea } from '@/core'

/** This year and the ten before it. */
export const yearOptions = () =>
  Array.from({ length: 11 }, (_, index) => Number(todayInKorea().slice(0, 4)) - 10 + index).map((value) => ({
    value,
    label: `${value}년`,
  }))
export const MONTHS = Array.from({ length: 12 }, (_, index) => ({
  value: index + 1,
  label: `${index + 1}월`,
}))
