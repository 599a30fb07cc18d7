/*
 * Deletes one client or all non-benefit clients. Both ways first gather what the question needs,
 * ask with the focus on cancel, and send the request only after an explicit "ok". Failures are
 * shown here and not thrown, so callers need only the returned boolean to decide whether their
 * list has changed.
 */
import { isSamePerson } from '@bridge/imports/person'
import type { ClientCounts, ClientRecord } from '@bridge/server'
import {
  $dialog,
  $format,
  ask,
  birthDateFromResidentNumber,
  dialogDangerNote,
  dialogParagraph,
  mayManage,
  showFailure,
  withBusyDialog,
  type HttpError,
} from '@/core'

/**
 * Any other status, or none at all, gets the general title 삭제 실패.
 */
const TITLES: Record<number, string> = {
  400: '입력 오류',
  401: '인증 오류',
  403: '권한 오류',
  404: '고객을 찾을 수 없음',
  500: '서버 오류',
}

/** Delivered, waiting and on the way. */
const RUNNING = '1,2,5'

/** The number of a client's running rentals; 0 if the server does not respond. */
async function countRunningRentals({ name, number, phone1, phone2 }: ClientRecord): Promise<number> {
  const client = { name, number, phone1, phone2 }
  try {
    const query = { search: name, delivery_status: RUNNING, page: 1, contentsSize: 100 }
    const { orders } = await ask('GET /orders', query, { silent: true, timeout: 5000 })
    // The search by name can also return other people's orders, so each one must contain a rental
    // and belong to the same person. The order's own name takes precedence in that comparison.
    return orders.filter(
      (order) =>
        (order.hasRentalProduct || order.hasOxygenGenerator) &&
        isSamePerson(client, { ...order, name: order.order_name || order.name }),
    ).length
  } catch (error) {
    // The lookup only adds a warning, so its failure does not prevent the question.
    console.warn('대여 중인 주문서 조회 실패:', (error as Error).message)
    return 0
  }
}

/** Asks before deleting a client. Returns whether the client is deleted. */
export async function removeClient(client: ClientRecord): Promise<boolean> {
  const { id: recipientId, name } = client
  // Has to finish before the dialog opens, because its text includes the number.
  const running = await countRunningRentals(client)
  const warning = running ? `\n대여 중인 주문서가 ${running}건 있습니다.` : ''
  const known = [birthDateFromResidentNumber(client.number), $format.phone(client.phone1)]
  // Birth date and phone help to tell namesakes apart; whatever is missing is left out, along with
  // its separator.
  const identity = known.filter(Boolean).join(' · ')
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '고객 삭제',
    text: [`"${name}" 고객을 삭제하시겠습니까?${warning}`, identity].filter(Boolean).join('\n'),
    ok: '삭제',
    danger: true,
    focus: 'cancel',
  })
  // Closing the dialog counts as a refusal, just like cancelling.
  if (answer !== 'ok') return false
  try {
    const { message } = await withBusyDialog('고객 삭제 중...', '잠시만 기다려주세요.', () =>
      ask('DELETE /deleteRecipient', { recipientId }, { silent: true }),
    )
    void $dialog.alert('success', '삭제 완료', message || '고객이 성공적으로 삭제되었습니다.', {
      brief: true,
    })
    return true
  } catch (error) {
    const status = (error as HttpError).response?.status ?? 0
    await showFailure(error, TITLES[status] ?? '삭제 실패', '고객 삭제 중 오류가 발생했습니다.')
    // A colleague has already deleted the client.
    return status === 404
  }
}

/** Asks before deleting all non-benefit clients. Returns whether they are deleted. */
export async function removeNonBenefitClients(counts: ClientCounts | null): Promise<boolean> {
  // The role is checked first, so other users get neither the messages about the counts nor the
  // question.
  if (!(await mayManage('비급여 고객 전체 삭제는 관리자만 가능합니다.'))) return false
  // Null means that the counts are unknown, which is reported as an error; a known total of 0 gets
  // its own message below.
  if (!counts) {
    await $dialog.alert('error', '오류', '고객 수를 불러오지 못했습니다. 잠시 후 다시 시도해주세요.')
    return false
  }
  // Adds up only the counts whose name starts with `non_benefit_`: { non_benefit_general_cnt: 3 }
  // gives 3, and names without the prefix add 0.
  const count = Object.entries(counts).reduce(
    (sum, [name, number]) => sum + (name.startsWith('non_benefit_') ? number : 0),
    0,
  )
  if (!count) {
    await $dialog.alert('info', '삭제할 고객 없음', '비급여 고객이 없습니다.')
    return false
  }
  // Contains markup, so the question is passed as `html`, unlike the plain `text` used for a
  // single client.
  const number = `<b style="color:var(--danger)">${$format.price(count)}명</b>`
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '비급여 고객 전체 삭제',
    html:
      dialogParagraph(`비급여 고객 ${number}을 모두 삭제하시겠습니까?`) +
      dialogDangerNote('이 작업은 되돌릴 수 없습니다.'),
    ok: '전체 삭제',
    danger: true,
    focus: 'cancel',
  })
  if (answer !== 'ok') return false
  try {
    // Allows far more time than the lookup of rentals, as one request removes all these clients.
    const { message } = await withBusyDialog('비급여 고객 삭제 중...', '잠시만 기다려주세요.', () =>
      ask('DELETE /bulkDeleteNonBenefitRecipients', {}, { silent: true, timeout: 300_000 }),
    )
    await $dialog.alert('success', '삭제 완료', message || '비급여 고객이 삭제되었습니다.')
    return true
  } catch (error) {
    await showFailure(error, '삭제 실패', '비급여 고객 삭제 중 오류가 발생했습니다.')
    return false
  }
}
