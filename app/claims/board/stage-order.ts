import { onActivated, ref, watch, type Ref } from 'vue'

/**
 * Whether the rows of a board stand by their stages. While claims are read for the first time nobody knows these, and no row
 * moves when that is done: they are ordered when something else is asked for, or the page is opened again.
 */
export function useStageOrder(areKnown: () => boolean, question: () => unknown): Ref<boolean> {
  const isOrdered = ref(areKnown())
  const order = () => (isOrdered.value ||= areKnown())
  watch(question, order, { flush: 'sync' })
  onActivated(order)
  return isOrdered
}
