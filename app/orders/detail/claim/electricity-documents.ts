/*
 * Lets the user choose between two electricity forms and opens the chosen one with the data of the
 * order.
 */
import type { OxygenClaim } from '@bridge/server'
import { $dialog, openScreen } from '@/core'
import { prescriptionsOf } from '@/core/order/order-documents'
import { dayOf } from '@/core/text/days'
import { documentProps } from '../record/open-documents'
import type { OrderEditor } from '../record/order-editor'
import type { Claim } from './useClaim'
import type { Documents } from './useDocuments'

/** Opens the application for the electricity discount of oxygen patients, or its cancellation. */
export async function openElectricityDocuments(order: OrderEditor, documents: Documents, claim: Claim) {
  const answer = await $dialog.confirm({
    kind: 'question',
    title: '문서 선택',
    text: `${order.fields.name || '고객'}님의 문서를 선택해주세요.`,
    ok: '할인 신청서',
    other: '해지 신청서',
  })
  // The cancellation gets no prescription, so it opens without waiting for the claims.
  if (answer === 'other') return openScreen('electricity-cancel', documentProps(order))
  if (answer !== 'ok') return
  // The prescription period comes from the latest claim, so the claims must be loaded before it is
  // read. An order without claims still opens the form, with both dates undefined before `dayOf`.
  if (claim.phase !== 'ready') await claim.load()
  const { start_date, end_date } = (claim.latest ?? {}) as Partial<OxygenClaim>
  await openScreen('electricity-discount', {
    ...documentProps(order),
    prescription: { start: dayOf(start_date), end: dayOf(end_date) },
    prescriptions: prescriptionsOf(documents.files),
  })
}
