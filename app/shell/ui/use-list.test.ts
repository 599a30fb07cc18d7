// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, ref, shallowRef } from 'vue'
import { CanceledError } from '@/core/http/error'
import { useList, type List, type ListOptions } from './useList'

// Lists live as long as their component. One left mounted could react to a retry in a later test.
enableAutoUnmount(afterEach)
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))

interface Device {
  id: number
  name: string
  state?: string
}
/**
 * Ids count up from `from`, so devices(2, 5) gives ids 5 and 6.
 */
const devices = (count: number, from = 1): Device[] =>
  Array.from({ length: count }, (_, index) => ({ id: from + index, name: `기기 ${from + index}` }))

/** A list in a component that lives as long as the test. */
function listOf<Filter extends object>(options: ListOptions<Device, Filter>): List<Device, Filter> {
  let list!: List<Device, Filter>
  // Setup assigns the list and then returns the render function. The list needs a real component
  // around it, but what is drawn does not matter.
  mount(defineComponent({ setup: () => ((list = useList(options)), () => h('i')) }))
  return list
}
const ids = (list: List<Device>) => list.rows.map(({ id }) => id)

/** A server with `count` devices that responds when the test says so. */
function server(count: number) {
  const asked: {
    question: any
    signal: AbortSignal
    answer: () => Promise<unknown>
    refuse: (error?: Error) => Promise<unknown>
  }[] = []
  const state = { count }
  const read = (question: any, { signal }: { signal: AbortSignal }) =>
    new Promise<any>((resolve, reject) => {
      // The question is copied when it is asked, so later changes to the list cannot alter what
      // the test compares.
      const seen = { ...question }
      const { page, size } = seen
      const answer = () => {
        // Rows are cut from the count at the time of the answer, so a test can change
        // `state.count` between request and response.
        const rows = devices(state.count).slice((page - 1) * size, page * size)
        resolve({ rows, total: state.count })
        // Awaiting `answer` or `refuse` also waits until the list has dealt with the response.
        return flushPromises()
      }
      const refuse = (error = new Error('closed')) => (reject(error), flushPromises())
      asked.push({ question: seen, signal, answer, refuse })
    })
  return { asked, read, state }
}

test('changes made together cause one request; a new query starts on page 1', async () => {
  const { asked, read } = server(95)
  const list = listOf({ key: 'id', filter: { state: 'all' }, read })
  expect(list.loading).toBe(true)
  await asked[0].answer()
  // 95 devices at 10 per page make 10 pages, and page 1 ends with id 10.
  expect([list.pages, list.total, ids(list).at(-1), list.loading]).toEqual([10, 95, 10, false])
  list.page = 7
  await flushPromises()
  await asked[1].answer()
  expect(ids(list)[0]).toBe(61)
  // Three changes in one tick lead to a single request. The trailing space is cut off, and page 7
  // gives way to page 1 because the old position means nothing in a new result.
  list.search = '산소 '
  list.filter.state = 'rented'
  list.sort = { key: 'name', dir: 'desc' }
  await flushPromises()
  expect(asked.slice(2).map(({ question }) => question)).toEqual([
    { state: 'rented', search: '산소', page: 1, size: 10, sort: { key: 'name', dir: 'desc' } },
  ])
  // The old rows stay until the response.
  expect(ids(list)[0]).toBe(61)
  // Unconfirmed search text is applied with any other change.
  list.typed = '당뇨'
  list.filter.state = 'all'
  await flushPromises()
  expect(asked.slice(3).map(({ question }) => question)).toMatchObject([{ state: 'all', search: '당뇨' }])
})

test('the newest query wins, whichever response comes last', async () => {
  const { asked, read } = server(95)
  const list = listOf({ key: 'id', read })
  // Each change of page aborts the request before it. The answers then arrive as third, first,
  // second, and only the third may have an effect, so neither the late rows nor the late error
  // appear.
  list.page = 2
  await flushPromises()
  list.page = 3
  await flushPromises()
  await asked[2].answer()
  await asked[0].answer()
  await asked[1].refuse()
  expect([ids(list)[0], list.loading, list.error]).toEqual([21, false, null])
  expect(asked.map(({ signal }) => signal.aborted)).toEqual([true, true, false])
})

test('a page that lost its last row is replaced by the previous one', async () => {
  const { asked, read, state } = server(11)
  const list = listOf({ key: 'id', read, page: 2 })
  await asked[0].answer()
  // Page 2 held only id 11. With 10 devices left it comes back empty, so the list asks for page 1
  // by itself; that is the third request.
  state.count = 10
  void list.reload()
  await asked[1].answer()
  await asked[2].answer()
  expect([list.page, ids(list).length, asked.length]).toEqual([1, 10, 3])
})

test.each([
  ['a failure', new Error('closed'), ''],
  ['a query that the user has left', new CanceledError({ url: '' }), '조회를 중단했습니다.'],
])('%s replaces the rows until a retry succeeds', async (_, error, reason) => {
  const { asked, read } = server(3)
  const list = listOf({ key: 'id', read, failed: '기기를 불러오지 못했습니다.' })
  // Undefined means that the count is not known, which differs from a known count of 0. During a
  // reload the old count stays, but after a failure it is unknown again.
  expect(list.count).toBe(undefined)
  await asked[0].answer()
  void list.reload()
  expect(list.count).toBe(3)
  await asked[1].refuse(error)
  expect([ids(list), list.error, list.count]).toEqual([[], '기기를 불러오지 못했습니다.', undefined])
  // An ordinary error adds no reason to the message from `failed`; a cancelled query explains
  // itself.
  expect(list.reason).toBe(reason)
  void list.reload()
  await asked[2].answer()
  expect([ids(list), list.error]).toEqual([[1, 2, 3], null])
})

test('a successful retry of one list retries the others; a failed list has no count', async () => {
  const servers = [server(0), server(3), server(2)]
  const lists = servers.map(({ read }) => listOf({ key: 'id', read }))
  const counts = () => lists.map(({ count }) => count)
  expect(counts()).toEqual([undefined, undefined, undefined])
  for (const { asked } of servers) await asked[0].refuse()
  expect(counts()).toEqual([undefined, undefined, undefined])
  // Only the first list is reloaded by hand. Its success shows that the server is back, so the two
  // others send their second request on their own.
  void lists[0].reload()
  await servers[0].asked[1].answer()
  await servers[1].asked[1].answer()
  // The third list fails again and stays without a count. The second list's success does not start
  // yet another attempt, hence two requests each.
  await servers[2].asked[1].refuse()
  expect(counts()).toEqual([0, 3, undefined])
  // A list that keeps failing is not retried forever.
  expect(servers.map(({ asked }) => asked.length)).toEqual([2, 2, 2])
})

test('search, sorting and paging that the request ignores are done locally', async () => {
  // The request uses only `state` and returns a plain array with all rows, so the list has to
  // search, sort and cut pages itself.
  const read = vi.fn(async ({ state }: { state: string }) =>
    devices(25).map((device) => ({ ...device, state })),
  )
  const list = listOf({ key: 'id', filter: { state: 'free' }, size: 10, read })
  await flushPromises()
  // In descending order 25 rows fill pages 25 to 16, 15 to 6 and 5 to 1, so page 3 has five rows.
  list.sort = { key: 'id', dir: 'desc' }
  list.page = 3
  await flushPromises()
  expect([ids(list), list.pages, list.total]).toEqual([[5, 4, 3, 2, 1], 3, 25])
  // The names contain a space, as in 기기 2, so the search ignores spaces. It finds 2 and 20 to 25
  // and returns to page 1.
  list.search = '기기2'
  await flushPromises()
  expect([ids(list), list.page]).toEqual([[25, 24, 23, 22, 21, 20, 2], 1])
  expect(read).toHaveBeenCalledTimes(1)
  // The request does use this value, so changing it needs a second read.
  list.filter.state = 'rented'
  await flushPromises()
  expect(read).toHaveBeenCalledTimes(2)
})

test('rows from elsewhere are filtered and stay up to date', () => {
  const held = shallowRef(devices(3))
  const list = listOf({
    rows: () => held.value,
    filter: { odd: true },
    where: ({ id }, { odd }) => !odd || id % 2 === 1,
  })
  expect(ids(list)).toEqual([1, 3])
  // There is no waiting before the next check: the rows follow their source and the filter at
  // once. Id 6 appears because the filter now lets even ids through.
  held.value = devices(2, 5)
  list.filter.odd = false
  expect(ids(list)).toEqual([5, 6])
})

test('only visible rows stay selected, unless the list keeps its selection', async () => {
  // Each list gets row 2 selected on page 1, rows 3 and 4 on page 2, and then a search that finds
  // only 3. `page` ends with nothing, `found` keeps 3, and `kept` keeps all three.
  const lists = (['page', 'found', 'kept'] as const).map((ticks) =>
    listOf({ key: 'id', size: 2, ticks, rows: () => devices(5) }),
  )
  for (const list of lists) {
    list.select([list.rows[1]], true)
    list.page = 2
    await flushPromises()
    list.select(list.selectable, true)
    list.search = '3'
    await flushPromises()
  }
  expect(lists.map(({ selected }) => selected.map(({ id }) => id))).toEqual([[], [3], [2, 3, 4]])
})

test('`patch` changes rows without a request', async () => {
  const { asked, read } = server(3)
  const list = listOf({ key: 'id', read })
  await asked[0].answer()
  // No row has key 99, and that key is passed over without an error.
  list.patch([2, 99], { name: '새 이름' })
  expect([list.rows[1].name, asked.length]).toEqual(['새 이름', 1])
})

test('a disabled list does not read; it reads whenever it is enabled', async () => {
  const { asked, read } = server(3)
  const awake = ref(false)
  const list = listOf({ key: 'id', read, enabled: () => awake.value })
  list.search = '산소'
  await flushPromises()
  expect(asked).toHaveLength(0)
  // Enabling starts a read, disabling aborts it, and enabling again starts a new one: two requests
  // for three steps. The search entered while disabled is already in the first.
  for (const shown of [true, false, true]) {
    awake.value = shown
    await flushPromises()
  }
  expect(asked.map(({ signal, question }) => [signal.aborted, question.search])).toEqual([
    [true, '산소'],
    [false, '산소'],
  ])
})

test('search, filter and page are restored at the next start', async () => {
  localStorage.clear()
  localStorage.setItem('token', 't')
  const { asked, read } = server(95)
  const options: ListOptions<Device, { state: string }> = {
    key: 'id',
    storageKey: 'devices',
    filter: { state: 'all' },
    read,
  }
  const list = listOf(options)
  list.search = '산소'
  list.filter.state = 'rented'
  list.page = 4
  await flushPromises()
  // The next list must get its state back without anything from sessionStorage.
  sessionStorage.clear()
  listOf(options)
  // There is no waiting here because the first request is sent during setup. It must already
  // contain the restored page 4, not start on page 1 and correct itself later.
  expect(asked.at(-1)!.question).toMatchObject({ search: '산소', state: 'rented', page: 4 })
})

test('a list derived from another one shows its loading and error states, and retries it', async () => {
  const { asked, read } = server(3)
  const source = listOf({ key: 'id', read })
  // `from` ties this list to the state of its source, while `rows` only picks from the rows the
  // source has read.
  const list = listOf({ key: 'id', from: source, rows: () => source.all.filter(({ id }) => id > 1) })
  expect(list.loading).toBe(true)
  await asked[0].refuse()
  expect([list.loading, list.error]).toEqual([false, source.error])
  // The derived list has no request of its own, so its reload makes the failed source read again.
  void list.reload(1)
  await asked[1].answer()
  expect([ids(list), list.error]).toEqual([[2, 3], null])
  // Now that the source has its rows, the same call sends nothing: the number of requests stays at
  // 2.
  void list.reload(1)
  expect(asked).toHaveLength(2)
})
