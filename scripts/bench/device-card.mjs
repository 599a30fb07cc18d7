// Calendar of a device with 300 schedules and 300 history entries: time to show another month.
import { withBuiltPage } from './built-page.mjs'
import { median } from './program.mjs'

const FRAME_MS = 1000 / 60

export const benchDeviceCard = () =>
  withBuiltPage('device-card-page.ts', async (page) => {
    const took = median(await page.evaluate('turnMonths(24)'))
    return [{ name: '기기 달력 (일정·이력 300건): 한 달 넘기기', took, limit: Math.round(2 * FRAME_MS) }]
  })
