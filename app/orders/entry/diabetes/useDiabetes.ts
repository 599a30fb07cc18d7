/*
 * Connects the support calculation with the order form: it fills conditions from added lines, a
 * recognised prescription or an earlier order, and resets them when the client changes. The
 * calculation drives the claim data through two watchers, so code that sets both must set the
 * calculation first. `cameWith` marks where a line came from, which lets lines of a client or an
 * earlier order be removed again. Loading an earlier order leaves a snapshot in the draft, and
 * undoing it restores that snapshot.
 */
import { reactive, ref, watch } from 'vue'
import type { DiabetesClaim } from '@bridge/server'
import { $toast, ask, latest } from '@/core'
import { claimTypeOf, conditionsOf, useSupport } from '../../diabetes/support'
import { quantityCorrections } from '../../diabetes/support-view'
import type { PickedClient, PreviousOrderPick } from '../../pickers/picked'
import { setQuantity, type OrderLine } from '@/core/order/line'
import { isInsulinItem, isSensor } from '@/core/order/line-kinds'
import { itemOfStock, lineOfItem, lineToOrderAgain } from '@/core/order/line-sources'
import { fetchChoices } from '../copied-order'
import type { DiabetesResults } from '../order-body'
import { blankDraft, type OrderDraft } from '../order-draft'
import type { Customer } from '../useCustomer'
import type { OrderLines } from '../useOrderLines'
import { readPrescription } from './prescription-reading'

const doctorOf = (claim: DiabetesClaim) => ({
  diseaseCode: String(claim.disease_code ?? ''),
  doctorLicense: String(claim.doctor_number ?? ''),
  specialistLicense: String(claim.specialist_number ?? ''),
})

/**
 * Diabetes support and claim data of the form. It is created with the form, so that it handles the first added line,
 * too. The panel that shows it loads with the first diabetes line.
 */
export function useDiabetes(form: { draft: OrderDraft; lines: OrderLines; customer: Customer }) {
  const { draft, lines, customer } = form
  // These references are kept as long as the form exists, so the objects must be changed in place,
  // as `Object.assign` does below. Replacing them on the draft would disconnect the support
  // calculation.
  const { diabetesCalc: calc, diabetesClaimInfo: info, store_products: products } = draft

  const support = useSupport({
    calc,
    lines: () => products,
    residentNumber: () => draft.client_data_obj.number,
    purchasedOn: () => info.purchaseDate,
  })
  // With `sync` the claim follows within the assignment itself. A later flush would overwrite
  // claim fields that are set right after the calculation.
  watch(
    () => calc.diabetesType,
    (type) => (info.diabetesType = claimTypeOf(type)),
    { flush: 'sync' },
  )
  watch(
    () => calc.insulinUsage,
    (usage) => (info.insulinType = usage),
    { flush: 'sync' },
  )

  /** Insulin supplies imply insulin use. A sensor also implies type 1. */
  function deduceConditions(line: OrderLine) {
    if (isInsulinItem(line.item)) calc.insulinUsage = '투여'
    if (!isSensor(line.item)) return
    // Must precede the assignment below, because a change of type clears insulin use and the
    // sensor choice. If type 1 is already set, the entered values are kept.
    if (calc.diabetesType !== '제1형') support.handleDiabetesTypeChange('제1형')
    Object.assign(calc, { insulinUsage: '투여', useCGM: true })
    support.chooseSensorFor(line)
  }
  lines.onLineAdded(deduceConditions)

  function matchDiabetesQuantities() {
    const matches = quantityCorrections(support.view)
    // The corrections were all calculated before the first quantity changes. With 90 days and 4
    // tests a day, 8 boxes of 50 strips become 7.
    for (const [line, quantity] of matches) setQuantity(line, quantity)
    if (matches.length > 0) {
      const description = `${matches.length}개 품목 수량을 구매 가능 최대치로 맞췄습니다.`
      $toast.success('수량 매칭 완료', description)
    } else {
      const description = '구매 가능 수량을 계산할 수 있는 품목이 없거나 이미 최대치입니다.'
      $toast.info('매칭할 수량 없음', description)
    }
  }

  async function analyzePrescription(file: File) {
    // Remembered before the wait, to be compared with the client afterwards.
    const patient = draft.lastClient
    const reading = await readPrescription(file)
    // Another client may have been picked meanwhile.
    if (!reading || draft.lastClient !== patient) return
    // Conditions first: their watchers overwrite fields of the claim.
    Object.assign(calc, reading.calc)
    Object.assign(info, reading.info)
  }

  /** Copies the chosen parts of a client's earlier order. */
  async function applyPreviousOrder({ client, order, products: earlier, claim, parts }: PreviousOrderPick) {
    await customer.handleClientDetail(client, { historyHandled: true })
    // An order loaded earlier is undone first, otherwise the snapshot below would contain its
    // conditions.
    undoPreviousOrder({ silent: true })
    const { diseaseCode, doctorLicense, specialistLicense } = info
    // Taken before lines are added, since these already change the calculation through
    // `deduceConditions`. The type and insulin use of the claim need no copy: the watchers restore
    // them along with the calculation.
    const snapshot = { calc: { ...calc }, claimInfo: { diseaseCode, doctorLicense, specialistLicense } }

    let skipped = 0
    for (const stored of parts.items ? earlier : []) {
      const line = lines.handleProductDetail(lineToOrderAgain(stored))
      if (!line) skipped++
      else {
        // `lineToOrderAgain` starts with a quantity of 1, so the stored one is set here.
        setQuantity(line, stored.quantity)
        // Runs in the background, as the line is usable without choices; `fetchChoices` handles
        // its own errors.
        void fetchChoices(line)
      }
    }
    // Follows the lines, so that stored conditions take precedence over deduced ones and
    // `setSensors` can find the product from a sensor line.
    if (claim && parts.calc) {
      Object.assign(calc, conditionsOf(claim))
      if (claim.continuous_glucose) support.setSensors(true)
    }
    if (claim && parts.doctor) Object.assign(info, doctorOf(claim))
    draft.prevOrderLoad = { num: order.num, orderdate: order.orderdate, snapshot }
    if (skipped > 0) {
      $toast.warning(
        '일부 품목을 불러오지 못했습니다',
        `${skipped}건은 구입·대여 구분이 맞지 않아 빠졌습니다.`,
      )
    }
  }

  function undoPreviousOrder({ silent = false } = {}) {
    const load = draft.prevOrderLoad
    if (!load) return
    lines.removeStoreProducts((line) => line.cameWith === 'earlier order')
    Object.assign(calc, load.snapshot.calc)
    Object.assign(info, load.snapshot.claimInfo)
    // Makes a second call do nothing.
    draft.prevOrderLoad = null
    if (!silent) $toast.info('불러오기 전으로 되돌렸습니다')
  }
  customer.onClientLeft(() => {
    undoPreviousOrder({ silent: true })
    // Purchase date and start of use are carried over the reset. The conditions are then deduced
    // again from the lines that remain, so a sensor line left in the form sets type 1 again.
    const { purchaseDate, useStartDate } = info
    const blank = blankDraft('', '')
    Object.assign(calc, blank.diabetesCalc)
    Object.assign(info, blank.diabetesClaimInfo, { purchaseDate, useStartDate })
    products.forEach(deduceConditions)
  })

  const newest = latest()
  /** Adds the diabetes items registered for the client. Ignores a late response for an earlier client. */
  async function applyDiabetesProductsForRecipient(client: PickedClient) {
    if (!client.id) return
    const request = ask('GET /getRecipientDiabetesProducts/:recipientId', { recipientId: client.id })
    const { data } = await newest(request)
    for (const product of data?.products ?? []) {
      // The mark lets the next pick of a client remove these lines.
      lines.handleProductDetail({ ...lineOfItem(itemOfStock(product)), cameWith: 'client' })
    }
  }
  customer.onClientPicked((client, { historyHandled }) => {
    // Happens on every pick, even if an earlier order is being loaded; only the request for
    // registered items is then left out.
    lines.removeStoreProducts((line) => line.cameWith === 'client')
    if (!historyHandled) {
      applyDiabetesProductsForRecipient(client).catch((error: Error) =>
        console.error('고객 당뇨 품목 조회 실패:', error.message),
      )
    }
  })

  return reactive({
    support,
    /** The panel shows only its summary. */
    collapsed: ref(false),
    matchDiabetesQuantities,
    analyzePrescription,
    applyPreviousOrder,
    undoPreviousOrder,
    /** Sent with a diabetes order. */
    results: (): DiabetesResults => ({
      useCGM: support.view.usesSensors,
      diabetesSummary: support.view.cap,
      cgmCalculationResult: support.view.sensor,
      diabetesTotals: support.view.totals,
    }),
  })
}
