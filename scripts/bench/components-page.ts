/*
 * Builds a repeatable data set in the browser, mounts the shared table and the dialog host, and
 * puts three functions on window for a driver to call by name. timeTable and timeTyping each mount
 * their own app into the same room, measure changes through time() and unmount again, so they must
 * run one after another. The dialog host lives in an element of its own and stays mounted between
 * calls.
 */
import { createApp, h, nextTick, type Component } from 'vue'
import { $dialog, dialogRequests, settleDialog } from '../../app/core/dialogs/dialog'
import { installTheme } from '../../app/shell/theme'
import DataTable from '../../app/shell/ui/DataTable.vue'
import DialogHost from '../../app/shell/ui/dialogs/DialogHost.vue'
import { useList, type List } from '../../app/shell/ui/useList'

/** Page for `components.mjs`. */
installTheme()
const keys = Array.from({ length: 15 }, (_, index) => `c${index}`)
const columns = keys.map((key) => ({ key, label: key, sort: true }))
const names = '김영자 이춘식 박말순 최병호 정순덕 강대원 조옥희'.split(' ')
/**
 * Computed rather than random, so runs are comparable. Row 1, column c0: 7919 % 7 is 2 and 31 %
 * 997 is 31, which gives '박말순 31'. Within a row the number stays the same and only the name shifts
 * from column to column.
 */
const rows = Array.from({ length: 5000 }, (_, row) => ({
  id: row,
  ...Object.fromEntries(
    keys.map((key, index) => [key, `${names[(row * 7919 + index) % 7]} ${(row * 31) % 997}`]),
  ),
}))

const room = document.body.appendChild(document.createElement('div'))
room.style.cssText = 'display: flex; height: 900px'

/** Milliseconds until a change is laid out. */
async function time(change: () => void) {
  const start = performance.now()
  change()
  await nextTick()
  // Reading offsetHeight forces the layout, so its cost falls inside the measurement. Painting is
  // awaited only after the time is taken, so that it cannot spill into the next change.
  void room.offsetHeight
  const took = performance.now() - start
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  return took
}

/** An editable table of 3,000 rows, as for editing all clients. */
async function timeTyping() {
  const types = ['name', 'phone', 'phone', 'date', 'money'] as const
  // Only the first five columns get a type; c5 to c11 have undefined. Columns c9 to c11 choose
  // from the names, while c5 stays a plain text field, which is why the typing below uses it.
  const typed = columns.slice(0, 12).map((column, index) => ({
    ...column,
    type: types[index],
    edit: index > 8 ? names : true,
  }))
  const app = createApp({
    setup() {
      const list = useList({ key: 'id', rows: () => rows.slice(0, 3000) })
      return () => h(DataTable as Component, { list, columns: typed, markChanged: true })
    },
  })
  const open = await time(() => app.mount(room))
  const fields = [...room.querySelectorAll<HTMLInputElement>('[data-typed=c5] input')]
  fields[0].focus()
  const letters = []
  for (const field of fields.slice(0, 20)) {
    letters.push(
      await time(() => {
        field.value += '가'
        field.dispatchEvent(new Event('input', { bubbles: true }))
      }),
    )
  }
  app.unmount()
  return { open, letter: letters.sort((one, other) => one - other)[10] }
}

/** A table of 5,000 rows, as for claims or rentals. */
async function timeTable() {
  let list!: List
  const app = createApp({
    setup() {
      list = useList({ key: 'id', rows: () => rows, ticks: 'found' })
      return () => h(DataTable as Component, { list, columns, selectable: true })
    },
  })
  // The order matters: mounting runs setup, which assigns the list that the later steps use. The
  // sort step clears the search first, so it orders the full table and not just the matches.
  const times = {
    first: await time(() => app.mount(room)),
    search: await time(() => (list.search = '영자 99')),
    sort: await time(() => ((list.search = ''), (list.sort = { key: 'c3', dir: 'asc' }))),
    scroll: await time(() => {
      const area = room.querySelector('.scroll')!
      area.scrollTop = area.scrollHeight / 2
      area.dispatchEvent(new Event('scroll'))
    }),
    tick: await time(() => list.select([list.rows[2500]], true)),
  }
  app.unmount()
  return times
}

createApp(DialogHost).mount(document.body.appendChild(document.createElement('div')))
async function openAndCloseDialogs(count: number) {
  for (let index = 0; index < count; index++) {
    // Not awaited, because the dialog is answered only by settleDialog below. Each one is settled
    // before the next opens, so the first request is the current one.
    void $dialog.confirm({ title: '삭제할까요?', text: `${index}`, ok: '삭제' })
    await nextTick()
    await nextTick()
    settleDialog(dialogRequests[0].id, null)
    await nextTick()
  }
}

Object.assign(window, { timeTable, timeTyping, openAndCloseDialogs })
