import { readonly, ref, watch } from 'vue'
import { todayInKorea } from './format'

const day = ref(todayInKorea())
setInterval(() => (day.value = todayInKorea()), 15_000)

/** The Korean calendar day, "YYYY-MM-DD". It goes on at midnight, also on a page that stays open. */
export const today = readonly(day)

/** What shows the current month ("YYYY-MM") goes on with the next one when it stays open over the end of the month. */
export const followMonth = (choice: { month: string }) =>
  watch(today, (now, before) => {
    if (choice.month === before.slice(0, 7)) choice.month = now.slice(0, 7)
  })
