/*
 * Loads the companies that share records with this one together with the open requests, and offers
 * the actions on them. Approving, rejecting, withdrawing and deleting only describe their texts
 * and their request; one common function runs them in a fixed order of right, confirmation, work
 * and result. Sending a new request has its own path, because it needs typed input and has several
 * successful outcomes. Each action renews the lists once its request has ended.
 */
import type { SharedCompany, ShareRequest } from '@bridge/server'
import {
  $dialog,
  ask,
  emitPageEvent,
  isReported,
  mayManage,
  onReactivated,
  showFailure,
  withBusyDialog,
  type DialogKind,
} from '@/core'
import { useQuery } from '@/shell/ui'

const silent = { silent: true }
const ANSWERING = '공유 요청 처리는 관리자만 가능합니다.'

/** Companies that share records with this one, and requests in both directions. */
export function useSharing() {
  const shares = useQuery(async (request) => {
    // Both requests run at the same time, and if either fails the whole query fails, so the lists
    // are never shown half loaded.
    const [shared, requests] = await Promise.all([
      ask('GET /getSharedCompanies', {}, request),
      ask('GET /getShareRequests', {}, request),
    ])
    return { partners: shared.data, ...requests.data }
  }, '공유 업체를 불러오지 못했습니다.')
  onReactivated(shares.reload)

  interface Change {
    /** Shown to users without the right. */
    refusal: string
    /**
     * The title also heads the busy window: "요청 삭제" becomes "요청 삭제 중...".
     */
    question: { kind: DialogKind; title: string; text: string; ok: string; danger?: boolean }
    /**
     * Called only after the right and the confirmation, so it must be a function and not a request
     * already started.
     */
    work: () => Promise<unknown>
    done: [title: string, text: string]
    fault: string
    /** Changes the list of shared companies, which the header shows, too. */
    isShared?: boolean
  }
  async function change({ refusal, question, work, done, fault, isShared }: Change): Promise<void> {
    if (!(await mayManage(refusal))) return
    if ((await $dialog.confirm(question)) !== 'ok') return
    try {
      // The lists are renewed after a failure as well, since the request may have failed because
      // they were out of date. An error from the work still reaches the catch below.
      await withBusyDialog(`${question.title} 중...`, '', () => work().finally(shares.renew))
    } catch (error) {
      return await showFailure(error, '오류', fault)
    }
    // Sent before the message, so that listeners needn't wait until the user closes it.
    if (isShared) emitPageEvent('sharedCompaniesChanged')
    await $dialog.alert('success', ...done)
  }

  /** After a refusal, the dialog opens again with the input: most refused names are only misspelt. */
  async function request(typed = ''): Promise<void> {
    if (!(await mayManage('공유업체 등록은 관리자만 가능합니다.'))) return
    const searchTerm = await $dialog.prompt({
      title: '공유 업체 요청',
      value: typed,
      placeholder: '업체명이나 사업자등록번호를 입력하세요',
      check: (text) => (text.trim() ? null : '검색어는 필수 입력 항목입니다.'),
      ok: '요청 전송',
    })
    // Null means the dialog was cancelled. Blank input can't get here, as the check above refuses
    // it.
    if (searchTerm === null) return
    try {
      const asked = { searchTerm: searchTerm.trim() }
      const { data, message } = await withBusyDialog('공유 요청 전송 중...', '', () =>
        ask('POST /registerSharedCompany', asked, silent).finally(shares.renew),
      )
      // An accepted call need not have created a request: the company may already be shared, or an
      // earlier request may still be waiting. Both are told as information, not as errors.
      if (data?.isAlreadyShared)
        await $dialog.alert('info', '이미 공유 중', '해당 업체는 이미 공유 중입니다.')
      else if (data?.isAlreadyPending)
        await $dialog.alert('info', '요청 대기 중', '이미 승인 대기 중인 요청이 있습니다.')
      else await $dialog.alert('success', '공유 요청 전송', message ?? undefined)
    } catch (error) {
      await showFailure(error, '등록 실패', '공유업체 등록 중 오류가 발생했습니다.')
      // Passes the text as typed, so the user corrects it instead of starting again. The right is
      // checked anew each time, and cancelling the dialog ends the repetition.
      if (!isReported(error)) await request(searchTerm)
    }
  }

  const approve = ({ num }: ShareRequest) =>
    change({
      refusal: ANSWERING,
      question: {
        kind: 'question',
        title: '공유 요청 승인',
        text: '이 업체의 공유 요청을 승인하시겠습니까?\n승인하면 타업체에서 귀사의 데이터에 접근할 수 있습니다.',
        ok: '승인',
      },
      work: () => ask('POST /approveShareRequest', { requestNum: num }, silent),
      done: ['승인 완료', '공유 요청을 승인했습니다.'],
      fault: '승인 처리 중 오류가 발생했습니다.',
      isShared: true,
    })
  // Rejecting leaves the shared companies as they are, so isShared is not set and no event is
  // sent.
  const reject = ({ num }: ShareRequest) =>
    change({
      refusal: ANSWERING,
      question: {
        kind: 'warning',
        title: '공유 요청 거절',
        text: '이 업체의 공유 요청을 거절하시겠습니까?',
        ok: '거절',
        danger: true,
      },
      work: () => ask('POST /rejectShareRequest', { requestNum: num }, silent),
      done: ['거절 완료', '공유 요청을 거절했습니다.'],
      fault: '거절 처리 중 오류가 발생했습니다.',
    })
  const withdraw = ({ num }: ShareRequest) =>
    change({
      refusal: ANSWERING,
      question: {
        kind: 'warning',
        title: '요청 삭제',
        text: '이 공유 요청을 삭제하시겠습니까?',
        ok: '삭제',
        danger: true,
      },
      work: () => ask('POST /deleteShareRequest', { requestNum: num }, silent),
      done: ['삭제 완료', '공유 요청을 삭제했습니다.'],
      fault: '삭제 처리 중 오류가 발생했습니다.',
    })
  const deletePartner = ({ num }: SharedCompany) =>
    change({
      refusal: '공유업체 삭제는 관리자 또는 제조사 사업소 계정만 가능합니다.',
      question: {
        kind: 'warning',
        title: '공유업체 삭제',
        text: '정말로 이 공유업체를 삭제하시겠습니까?',
        ok: '삭제',
        danger: true,
      },
      work: () => ask('DELETE /deleteSharedCompany/:companykey/:id', { id: num }, silent),
      done: ['성공', '공유업체가 삭제되었습니다.'],
      fault: '공유업체 삭제 중 오류가 발생했습니다.',
      isShared: true,
    })

  return { shares, request, approve, reject, withdraw, deletePartner }
}
