import { onScopeDispose, reactive } from 'vue'
import type { Feedback, OrderMemo } from '@bridge/server'
import {
  $dialog,
  $globalState,
  $getErrorMessage,
  ask,
  createOnce,
  isReported,
  latest,
  reportFailure,
  tellFailure,
  tellPage,
} from '@/core'
import type { StoredOrderState } from '../record/stored-order'
import FeedbackForm, { type FeedbackText } from './FeedbackForm.vue'

/** The memos of an order, with their pictures, and what colleagues are asked about them. */
export function useMemos(order: StoredOrderState) {
  const state = reactive({
    memos: [] as OrderMemo[],
    feedbacks: [] as Feedback[],
    isLoading: true,
    /** Why the memos could not be read; they are not "none" then. */
    failed: false,
    /** The next memo. It stays until it is stored. */
    text: '',
    images: [] as File[],
    isSending: false,
    load,
    send,
    remove,
    askColleague,
    hasFeedback: (memo: number) => state.feedbacks.some(({ commentId }) => Number(commentId) === memo),
  })
  order.alsoChanged(() => state.text.trim() !== '' || state.images.length > 0)
  const options = { silent: true }
  let isFeedbackChanged = false

  const newest = latest()
  async function load() {
    try {
      const { comment } = await newest(ask('GET /comment/:orderId', { orderId: order.id }, options))
      state.memos = comment
      state.failed = false
    } catch (error) {
      console.error('댓글을 불러오는 데 실패했습니다:', (error as Error).message)
      state.failed = true
    }
    state.isLoading = false
  }

  async function loadFeedbacks() {
    try {
      state.feedbacks = (await ask('GET /getFeedback/:orderId', { orderId: order.id }, options)).data
    } catch (error) {
      console.error('피드백 확인 중 오류 발생:', (error as Error).message)
    }
  }
  void load()
  void loadFeedbacks()

  interface NewMemo {
    text: string
    manager: string
    files: File[]
    /** The memos before it. */
    earlier: number[]
  }
  const store = createOnce(
    async ({ earlier: _, ...memo }: NewMemo) => {
      await ask('POST /comment/:orderId', { orderId: order.id, ...memo }, options)
      return true
    },
    async ({ text, manager, files, earlier }) => {
      const { comment } = await ask('GET /comment/:orderId', { orderId: order.id }, options)
      const isIt = (memo: OrderMemo) =>
        !earlier.includes(memo.num) &&
        memo.manager === manager &&
        (memo.text ?? '') === text &&
        (memo.files?.length ?? 0) === files.length
      return comment.some(isIt) || undefined
    },
  )

  async function send() {
    if ((!state.text.trim() && !state.images.length) || state.isSending) return
    state.isSending = true
    const [text, files] = [state.text, [...state.images]]
    try {
      const earlier = state.memos.map((memo) => memo.num)
      await store({ text, manager: $globalState.manager_name, files, earlier })
      // What was typed meanwhile is the next memo.
      if (state.text === text) state.text = ''
      state.images = state.images.filter((image) => !files.includes(image))
      await load()
    } catch (error) {
      await tellFailure(error, '메모를 저장하지 못했습니다.')
    } finally {
      state.isSending = false
    }
  }

  async function remove(num: number) {
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '메모 삭제',
      text: '메모를 삭제하시겠습니까?',
      ok: '삭제',
      cancel: '취소',
      danger: true,
    })
    if (answer !== 'ok') return
    try {
      await ask('DELETE /comment/:orderId/:num', { orderId: order.id, num })
      state.memos = state.memos.filter((memo) => memo.num !== num)
    } catch (error) {
      await reportFailure(error, '메모 삭제 실패', '메모를 삭제하지 못했습니다.')
    }
  }

  const trouble = (error: unknown, text: string) =>
    isReported(error)
      ? undefined
      : $dialog.alert('error', '오류가 발생했습니다.', $getErrorMessage(error, text))

  async function withdraw(commentId: number) {
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '피드백을 취소하시겠습니까?',
      text: '취소된 피드백은 복구할 수 없습니다.',
      ok: '취소',
      cancel: '돌아가기',
      danger: true,
    })
    if (answer !== 'ok') return
    try {
      await ask('DELETE /deleteFeedback/:orderId', { orderId: order.id, commentId })
    } catch (error) {
      console.error('피드백 삭제 중 오류 발생:', (error as Error).message)
      return trouble(error, '피드백 취소 중 문제가 발생했습니다.')
    }
    state.feedbacks = state.feedbacks.filter((entry) => Number(entry.commentId) !== commentId)
    isFeedbackChanged = true
    await $dialog.alert('success', '피드백이 취소되었습니다.')
  }

  /** Asks colleagues about a memo, or takes that back. */
  async function askColleague(memo: OrderMemo) {
    if (state.hasFeedback(memo.num)) return withdraw(memo.num)
    const written = await $dialog.form<FeedbackText>(
      FeedbackForm,
      { content: memo.text ?? '' },
      { title: '피드백 작성', ok: '작성', cancel: '취소' },
    )
    if (!written) return
    try {
      const { data } = await ask('POST /createFeedback', {
        ...written,
        ...{ orderId: order.id, commentId: memo.num, manager: order.fields.manager },
      })
      state.feedbacks.push({ ...data, commentId: memo.num })
    } catch (error) {
      console.error('피드백 저장 중 오류 발생:', (error as Error).message)
      return trouble(error, '피드백을 저장하는 중 문제가 발생했습니다.')
    }
    isFeedbackChanged = true
    await $dialog.alert('success', '피드백이 저장되었습니다.')
  }

  onScopeDispose(() => isFeedbackChanged && tellPage('feedback-updated'))
  return state
}
