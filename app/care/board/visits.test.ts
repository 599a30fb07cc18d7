// @vitest-environment happy-dom
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, type EffectScope } from 'vue'
import { $dialog, $globalState } from '@/core'
import { startForTest, type TestServer } from '../../../server/testing/server'
import { useCareBoard, type CareBoard } from './useCareBoard'
import { deleteTarget, setStatus } from './visits'

let server: TestServer
let scope: EffectScope
let board: CareBoard
/**
 * The dialogs answer at once. "ok" lets completions and deletions go on without a user.
 */
const alert = vi.spyOn($dialog, 'alert').mockResolvedValue()
const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
beforeAll(async () => {
  server = await startForTest()
  window.corvantaSettings = { serverOrigin: server.url } as typeof window.corvantaSettings
  localStorage.setItem('token', await server.token('admin'))
  $globalState.company_key = server.as().company
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterAll(() => server.close())

/**
 * `stored` reads the server's record and `target` the board's row, both anew on each call, so a
 * test can compare the two sides after an action.
 */
const stored = () => server.as().records.first('inspection_targets', { patient_name: '이바다' })!
const target = () => board.lists.filter.all.find(({ name }) => name === '이바다')!
beforeEach(async () => {
  const { records } = server.as()
  records.remove('inspection_targets', {})
  // With this date and cycle, one completion leads to 2027-04-10 and two lead to 2027-07-10.
  records.add('inspection_targets', {
    patient_name: '이바다',
    visit_cycle: '3개월',
    replace_date: '2027-01-10',
    status: '대기',
  })
  // Forgets earlier calls but keeps the mocked answer.
  alert.mockClear()
  // Stops the watchers of the previous test's board before a new one is set up.
  scope?.stop()
  scope = effectScope()
  board = scope.run(useCareBoard)!
  await board.targets.reload()
})

test('after a lost response the date moves by one cycle, not two', async () => {
  // The repeated attempt reads 2027-04-10 instead of the date the user saw and takes over the
  // stored row. A request had been sent and the date is the expected one, so no alert appears.
  server.next('PUT /updateInspectionStatus', { lost: true })
  await setStatus(board, target(), '완료')
  expect([stored().replace_date, target().replaceDate]).toEqual(['2027-04-10', '2027-04-10'])
  expect(alert).not.toHaveBeenCalled()
})

test('a visit that a colleague has completed is not completed again', async () => {
  // Taken before the colleague's request, so it still holds the old date, as an open page would.
  const seen = target()
  await server.ask('PUT /updateInspectionStatus', { num: seen.num, status: '완료' }, 'staff')
  await setStatus(board, seen, '완료')
  expect([stored().replace_date, target().replaceDate]).toEqual(['2027-04-10', '2027-04-10'])
  expect(alert).toHaveBeenCalledWith('info', '이미 변경된 점검입니다', expect.anything())
})

test('if two users complete a visit at the same moment, the second gets a warning', async () => {
  // The colleague's request arrives between our check and our request.
  server.next('GET /getInspectionList', { late: 300 })
  const setting = setStatus(board, target(), '완료')
  // Half of the delay: our check is still under way when the colleague's request goes out.
  await new Promise((resolve) => setTimeout(resolve, 150))
  await server.ask('PUT /updateInspectionStatus', { num: target().num, status: '완료' }, 'staff')
  await setting
  // The colleague moves the date to 2027-04-10, then our request moves it again. That is later
  // than the one cycle expected, hence the warning.
  expect(target().replaceDate).toBe('2027-07-10')
  expect(alert).toHaveBeenCalledWith(
    'warning',
    '점검이 두 번 완료되었습니다',
    expect.stringContaining('2027-07-10'),
  )
})

test('the question before deleting a target shows the number of visits on its sheet', async () => {
  // Two rows, which the question must count as 2 visits.
  const rows = [{ visit_date: '2026-04-01' }, { visit_date: '2026-07-01' }]
  server.as().records.add('inspection_sheets', { target_num: target().num, rows })
  await deleteTarget(board, target())
  expect(confirm.mock.lastCall![0].text).toContain('방문 기록 2건도 함께 삭제됩니다.')
  expect(board.targets.all).toEqual([])
})

test('a target deleted by a colleague disappears from the list', async () => {
  const seen = target()
  server.as().records.remove('inspection_targets', {})
  await deleteTarget(board, seen)
  // The error is checked too, so that a failed reload doesn't pass as an empty list.
  expect([board.targets.all, board.targets.error]).toEqual([[], null])
})

test('a row whose new status is filtered out stays visible until the next query', async () => {
  const { filter } = board.lists
  // A single chosen status makes the filter active. The row then no longer matches it and is shown
  // only because `setStatus` pins it.
  filter.filter.statuses = ['대기']
  await setStatus(board, target(), '진행중')
  expect(filter.rows.map(({ status }) => status)).toEqual(['진행중'])
  // The text matches the patient, so the row goes because the new query clears the pins, not
  // because of the search.
  filter.search = '이바다'
  await nextTick()
  expect(filter.rows).toEqual([])
})
