import { createApp, h, nextTick, shallowRef } from 'vue'
import { $dialog, dialogRequests, settleDialog } from '../../app/core/dialog'
import { installTheme } from '../../app/shell/theme'
import DataTable from '../../app/shell/ui/DataTable.vue'
import DialogHost from '../../app/shell/ui/dialogs/DialogHost.vue'

/** The page that `components.mjs` measures. */
installTheme()
const keys = Array.from({ length: 15 }, (_, index) => `c${index}`)
const columns = keys.map((key) => ({ key, label: key }))
const rows = Array.from({ length: 1000 }, (_, row) => ({
  id: row,
  ...Object.fromEntries(keys.map((key, index) => [key, `${row} 김영자 ${index}`])),
}))

const room = document.body.appendChild(document.createElement('div'))
/** Runs, draws, and says how long both took. */
function time(run: () => void): number {
  const start = performance.now()
  run()
  void room.offsetHeight
  return performance.now() - start
}

/** Mounts the table, then writes the very same markup as text. */
function compareTable() {
  const app = createApp({ render: () => h(DataTable as any, { columns, rows, rowKey: 'id' }) })
  const component = time(() => app.mount(room))
  const html = room.innerHTML
  app.unmount()
  const plain = time(() => (room.innerHTML = html))
  room.innerHTML = ''
  return { component, plain }
}

/** One tick box changes: how long until it is drawn. */
async function updateTable() {
  const selected = shallowRef<number[]>([])
  const app = createApp({
    render: () => h(DataTable as any, { columns, rows, rowKey: 'id', selected: selected.value }),
  })
  app.mount(room)
  void room.offsetHeight
  const start = performance.now()
  selected.value = [500]
  await nextTick()
  void room.offsetHeight
  const took = performance.now() - start
  app.unmount()
  return took
}

createApp(DialogHost).mount(document.body.appendChild(document.createElement('div')))
async function openAndCloseDialogs(count: number) {
  for (let index = 0; index < count; index++) {
    void $dialog.confirm({ title: '삭제할까요?', text: `${index}`, ok: '삭제' })
    await nextTick()
    await nextTick()
    settleDialog(dialogRequests[0].id, null)
    await nextTick()
  }
}

Object.assign(window, { compareTable, updateTable, openAndCloseDialogs })
