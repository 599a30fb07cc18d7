import type { PreviousOrderPick } from '../../pickers/picked'
import type { DiabetesResults } from '../order-body'
import type { OrderDraft } from '../order-draft'
import type { Customer } from '../useCustomer'
import type { OrderLines } from '../useOrderLines'
import type { Scanner } from '../useScanner'

/**
 * What the form does for diabetes consumables. It runs from the moment the form opens, so that the first line that is
 * added counts already; the panel that shows it is fetched with the first diabetes line.
 */
export function useDiabetes(form: {
  draft: OrderDraft
  lines: OrderLines
  customer: Customer
  scanner: Scanner
}) {
  return {
    /** Takes over what the user chose of a client's earlier order. */
    async applyPreviousOrder({ client }: PreviousOrderPick): Promise<void> {
      await form.customer.handleClientDetail(client, { historyHandled: true })
    },
    /** What goes along with a diabetes order. */
    results: (): DiabetesResults => ({
      diabetesSummary: null,
      cgmCalculationResult: null,
      diabetesTotals: null,
    }),
  }
}
