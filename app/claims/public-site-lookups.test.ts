// @vitest-environment happy-dom
import type { CrawlResult } from '@bridge/index'
import { afterEach, expect, test, vi } from 'vitest'
import { $dialog, globalMessageSystem } from '@/core'
import { lookUpModels } from './assistive/register/look-up-models'
import { lookUpProducts } from './diabetes/register/lookup'

afterEach(() => {
  vi.restoreAllMocks()
  // Restoring mocks does not undo a plain assignment to `window`, so the bridge is removed by
  // hand.
  window.DesktopBridge = undefined
})

test.each([
  ['assistive devices', () => lookUpModels(['전동휠체어']), '공단 보장구 이관 실패'],
  ['diabetes products', () => lookUpProducts(['혈당측정검사지'], ''), '공단 품목 등록 실패'],
])(
  'a look-up of %s fails if the response has no list; an empty list is a result',
  async (_, lookUp, title) => {
    // `startCrawling` reads this variable at each call, so reassigning it below changes the answer
    // to the second look-up.
    let result: CrawlResult = { success: true }
    window.DesktopBridge = {
      isDesktop: true,
      startCrawling: async () => result,
      onCrawlingProgress: () => () => {},
    } as never
    vi.spyOn($dialog, 'alert').mockResolvedValue()
    const notified = vi.spyOn(globalMessageSystem, 'addMessage').mockReturnValue(undefined as never)
    // Success without `products` must give null and a notification, so that it cannot be mistaken
    // for a search that found nothing.
    expect(await lookUp()).toBeNull()
    expect(notified.mock.lastCall?.[0]).toMatchObject({ title, text: '공단 응답에 목록이 없습니다.' })
    result = { success: true, products: [] }
    expect(await lookUp()).toEqual([])
  },
)
