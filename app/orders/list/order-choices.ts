/*
 * Asks the user which way to go and hands over to the matching order operation or form. The
 * functions hold no state; the list and the dialogs are passed in by the caller and given on to
 * the operation that needs them. The value of each option is the link between the dialog and the
 * branch that handles it.
 */
import { mdiCallMerge, mdiCallSplit, mdiFileDocumentMultipleOutline, mdiFileSwapOutline } from '@mdi/js'
import { chooseEntryType, chooseSingleOrBulk } from '@/core/dialogs/choose-entry'
import { convertOrderType, duplicateOrder, mergeOrders, splitOrder } from './operations'
import type { OrderDialogs } from './useOrderDialogs'
import type { OrderList } from './useOrderList'

/** One order is entered in the form, many in a table. */
export async function showOrderTypeChoice(dialogs: OrderDialogs): Promise<void> {
  const choice = await chooseSingleOrBulk({
    title: '주문서 입력 방식 선택',
    singleDesc: '주문서 1건\n직접 입력',
    bulkDesc: '여러 건\n한번에 입력',
  })
  if (choice === 'single') await dialogs.openOrderForm()
  // An answer that matches neither value, such as a closed dialog, opens nothing.
  if (choice === 'bulk') await dialogs.openBulkForm()
}

export async function showOrderManageChoice(list: OrderList, dialogs: OrderDialogs): Promise<void> {
  const choice = await chooseEntryType({
    title: '주문서 관리',
    options: [
      {
        value: 'split',
        label: '주문서 분리',
        text: '가정용·휴대용을\n별도 주문서로 분리',
        icon: mdiCallSplit,
      },
      { value: 'merge', label: '주문서 병합', text: '같은 고객의 주문서를\n하나로 병합', icon: mdiCallMerge },
      {
        value: 'duplicate',
        label: '주문서 복사',
        text: '선택한 주문서 1건을\n새 주문서로 복사',
        icon: mdiFileDocumentMultipleOutline,
      },
      {
        value: 'convert',
        label: '주문서 전환',
        text: '산소 ↔ 일반 대여\n주문서 유형 전환',
        icon: mdiFileSwapOutline,
      },
    ],
  })
  // These strings must equal the option values above; an option without its line here would do
  // nothing when chosen.
  if (choice === 'split') await splitOrder(list)
  if (choice === 'merge') await mergeOrders(list)
  if (choice === 'duplicate') await duplicateOrder(list, dialogs)
  if (choice === 'convert') await convertOrderType(list)
}
