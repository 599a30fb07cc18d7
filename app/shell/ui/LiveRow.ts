import type { FunctionalComponent } from 'vue'
import type { List } from './useList'

/** Draws a row by itself, so that a letter that is typed in it leaves the others alone. */
const LiveRow: FunctionalComponent<
  { list: List; row: object },
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type -- no events
  {},
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- the row of its list
  { default(cell: { row: any }): unknown }
> = ({ list, row }, { slots }) => slots.default({ row: list.current(row) })
LiveRow.props = ['list', 'row']
export default LiveRow
