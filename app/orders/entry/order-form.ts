/*
 * Builds the state behind the new-order form by wiring one reactive draft into modules for lines,
 * customer, claims, memo, diabetes results, storage and submission. They all work on that same
 * draft, so a change made by one is seen by the others. Submission is created last because it
 * takes functions from the modules before it. The finished form reaches child components through
 * Vue's provide and inject.
 */
import { inject, provide, reactive, watch, type InjectionKey } from 'vue'
import { $dialog, $globalState, isDemoAccount, takeScans, todayInKorea } from '@/core'
import type { OrderCopyHandoff } from './copied-order'
import { useDiabetes } from './diabetes/useDiabetes'
import { blankDraft, moveProposedDays, type OrderDraft } from './order-draft'
import { useKeptDraft } from './draft-storage'
import { useClaimCopy } from './useClaimCopy'
import { useCustomer } from './useCustomer'
import { useMemo } from './useMemo'
import { useOrderLines } from './useOrderLines'
import { useSubmission } from './useSubmission'

/**
 * State and actions of the new-order form. `draft` holds the input; the actions have a module each. Components get the
 * form with `useOrderForm()`.
 */
export function createOrderForm(options: {
  /** A stored draft to resume. */
  draft?: OrderDraft | null
  initialData?: OrderCopyHandoff | null
  onOrdered: () => void
  onStored: () => void
  onSaved: () => void
}) {
  const draft: OrderDraft = reactive(options.draft ?? blankDraft(todayInKorea(), $globalState.manager_name))
  const client = draft.client_data_obj
  moveProposedDays(draft, todayInKorea())

  // `submission` is declared further down, so this callback may run only after that point; calling
  // it while `useOrderLines` is still setting up would throw.
  const lines = useOrderLines(draft, () => submission.saving.value !== null)
  /** The switch "스캔 ON". */
  const scanner = reactive({ isOn: false })
  takeScans(lines.handleScan, () => scanner.isOn)
  const customer = useCustomer(draft)
  const claims = useClaimCopy(draft, lines)
  const memo = useMemo(draft)
  const diabetes = useDiabetes({ draft, lines, customer })
  const kept = useKeptDraft(draft)
  const submission = useSubmission({
    draft,
    claims,
    diabetesResults: diabetes.results,
    commentAdd: memo.commentAdd,
    offerNameTagSplit: customer.offerNameTagSplit,
    keep: kept.save,
    onOrdered: options.onOrdered,
    onStored: options.onStored,
    onSaved: options.onSaved,
  })

  // Runs on later changes only, not at once, and an emptied order date leaves both claim dates as
  // they were.
  watch(
    () => client.orderdate,
    (day) => day && Object.assign(draft.diabetesClaimInfo, { purchaseDate: day, useStartDate: day }),
  )

  // A failed copy is reported, but the form opens anyway, with whatever was taken over before the
  // error.
  if (options.initialData) {
    try {
      claims.initializeFromCopy(options.initialData)
    } catch (error) {
      console.error('주문서 복사 실패:', (error as Error).message)
      const text = '주문서 복사 데이터 초기화 중 오류가 발생했습니다.'
      void $dialog.alert('error', '오류', text)
    }
  }
  void customer.getManager()

  // `reactive` unwraps the refs of a module, so users of the form write `submission.saving` where
  // the code above needs `.value`.
  return {
    draft,
    lines: reactive(lines),
    scanner,
    customer: reactive(customer),
    claims: reactive(claims),
    memo: reactive(memo),
    diabetes,
    submission: reactive(submission),
    kept,
    isTestUser: isDemoAccount(),
  }
}
export type OrderForm = ReturnType<typeof createOrderForm>

const key: InjectionKey<OrderForm> = Symbol('order form')
export const provideOrderForm = (form: OrderForm) => provide(key, form)
/**
 * Must be called below a component that has called `provideOrderForm`; otherwise the result is
 * undefined despite its type.
 */
export const useOrderForm = (): OrderForm => inject(key)!
