import { readonly, ref } from 'vue'
import { todayInKorea } from './format'

const day = ref(todayInKorea())
setInterval(() => (day.value = todayInKorea()), 15_000)

/** The Korean calendar day, "YYYY-MM-DD". It goes on at midnight, also on a page that stays open. */
export const today = readonly(day)
