/*
 * Mounts the device calendar with generated schedules and history, and puts turnMonths on window,
 * which presses the previous-month button and times each layout. The calendar stays mounted, so a
 * second call goes on from the month where the first stopped.
 */
import { createApp, h, nextTick, type Component } from 'vue'
import DeviceCalendar from '../../app/rentals/devices/DeviceCalendar.vue'
import { addDays } from '../../app/core/text/days'
import { todayInKorea } from '../../app/core/text/format'
import { installTheme } from '../../app/shell/theme'

/** Page for `device-card.mjs`. */
installTheme()
const today = todayInKorea()
/**
 * Entries lie five days apart, going back from today. Index 2 with 3 days gives 3 - 10, seven days
 * ago; index 299 starts 1,495 days ago, still within the rental of 1,500.
 */
const before = (index: number, days: number) => addDays(today, days - index * 5)
const schedules = Array.from({ length: 300 }, (_, num) => ({
  num,
  schedule_type: ['입원', '기타', '회수', '사망'][num % 4],
  start_date: before(num, 0),
  end_date: before(num, 3),
}))
const history = Array.from({ length: 300 }, (_, num) => ({
  num,
  history_type: ['재개', '회수', '점검'][num % 3],
  created_at: `${before(num, 1)} 10:00:00`,
}))
const rental = { start: addDays(today, -1500), end: addDays(today, 100) }
const room = document.body.appendChild(document.createElement('div'))
createApp({ render: () => h(DeviceCalendar as Component, { rental, schedules, history }) }).mount(room)

/** Milliseconds to lay out each month. */
async function turnMonths(count: number) {
  const times = []
  for (let month = 0; month < count; month++) {
    const start = performance.now()
    room.querySelector<HTMLElement>('[title="이전 달"]')!.click()
    await nextTick()
    void room.offsetHeight
    times.push(performance.now() - start)
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  }
  // An empty calendar would turn its months quickly and report a meaningless time. Only the last
  // month shown is checked.
  if (!room.querySelector('.strip')) throw new Error('The calendar is empty')
  return times
}

Object.assign(window, { turnMonths })
