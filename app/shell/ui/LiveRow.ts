import type { FunctionalComponent } from 'vue'
import type { List } from './useList'

/** Renders a row as its own component, so that typing in it re-renders no other row. */
const LiveRow: FunctionalComponent<
  { list: List; row: object },
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type -- no events
  {},
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- the row of its list
  { default(cell: { row: any }): unknown }
> = ({ list, row }, { slots }) => slots.default({ row: list.current(row) })
LiveRow.props = ['list', 'row']
export default LiveRow
