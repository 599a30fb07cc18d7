import { onMounted, shallowRef, watch } from 'vue'
import { onPageEvents, onReactivated, openScreen, usePageState } from '@/core'
import type { RentalChanged } from '../screens'
import { RENTAL_LISTS, type RentalKind } from './rental-lists'
import { useRentalList, type RentalListState, type SavedRentalList } from './useRentalList'

/** Restored at the next start, except for the list of diabetes supplies. */
interface SavedPage extends Partial<Record<Exclude<RentalKind, 'diabetes'>, SavedRentalList>> {
  selectedRental: number | null
}

/** The four lists and the open rental. Both are restored at the next start. */
export function useRentalPage() {
  const { restored, save } = usePageState<SavedPage>('tevoPage', snapshot)
  const lists = Object.fromEntries(
    RENTAL_LISTS.map(({ kind }) => [
      kind,
      useRentalList(kind, kind === 'diabetes' ? {} : { ...restored?.[kind], lastVisit: restored?.lastVisit }),
    ]),
  ) as Record<RentalKind, RentalListState>
  const selectedRental = shallowRef<number | null>(null)

  function snapshot(): SavedPage {
    const { basic, oxygen, assistance } = lists
    return {
      basic: basic.snapshot(),
      oxygen: oxygen.snapshot(),
      assistance: assistance.snapshot(),
      selectedRental: selectedRental.value,
    }
  }
  // The program may end at any moment.
  watch(snapshot, save)

  const reload = () => Promise.all(Object.values(lists).map(({ list }) => list.reload()))

  /** Updates the row. Its position changes when the list reloads. */
  function onChanged({ orderId, ...fields }: RentalChanged) {
    for (const { list } of Object.values(lists)) list.patch(orderId, fields)
  }
  async function open(num: number): Promise<void> {
    selectedRental.value = num
    await openScreen('rental-detail', {
      orderId: num,
      onRentalStatusUpdated: onChanged,
      onOrderUpdated: reload,
    })
    if (selectedRental.value === num) selectedRental.value = null
  }

  onPageEvents({ 'refresh-order-list': reload })
  onReactivated(reload)
  // The rental opens again after the page is shown.
  const openRental = restored?.selectedRental
  if (openRental) onMounted(() => setTimeout(open, 300, openRental))

  return { lists, open, reload }
}
