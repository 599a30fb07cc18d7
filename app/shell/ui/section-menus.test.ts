/*
 * Checks which menu entries a company gets, in order, and which entry a path falls under.
 */
import { expect, test } from 'vitest'
import { currentMenu, visibleMenus } from './section-menus'

test.each([
  ['no features known', {}, ['산소 대시보드', '그룹 관리', '산소 일정 관리', '청구 내역']],
  [
    'diabetes',
    { company_features: ['diabetes'] },
    ['산소 대시보드', '그룹 관리', '산소 일정 관리', '당뇨 대시보드', '청구 내역'],
  ],
])('claim menu: %s', (_, company, labels) =>
  expect(visibleMenus('claim', company).map((menu) => menu.label)).toEqual(labels),
)

// A key may be text: `visibleMenus` compares `Number('32')`.
test.each([
  ['32', true],
  [43, false],
])('company %s sees the logistics page: %s', (company_key, sees) =>
  expect(visibleMenus('manage', { company_key }).some((menu) => menu.page === 'partner')).toBe(sees),
)

// '/claims' starts with the base path but lacks the slash after it, so it lies outside.
test.each([
  ['/claim', ''],
  ['/claim/', ''],
  ['/claim/list/123', 'list'],
  ['/claims', null],
  ['/order', null],
])('%s belongs to the entry %j', (path, page) => expect(currentMenu('claim', path)).toBe(page))
