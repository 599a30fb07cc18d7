/*
 * Holds the state of the memo region: the memos from a shared thread helper, the text and images
 * of the next memo, and the feedback requests. A text moves from state.text to sent while its
 * request runs, and returns to the field if that fails, so unsaved() covers both places. With a
 * keptAs key, that unsaved text is also kept between visits. Changes to feedback are announced
 * once, when the surrounding scope ends.
 */
import { onScopeDispose, reactive, ref, toRef, toRefs, watch } from 'vue'
import type { Feedback, OrderMemo } from '@bridge/server'
import { $dialog, $globalState, ask, emitPageEvent, readKept, showFailure, useKeptText } from '@/core'
import { memoThread } from '@/core/order/memo-thread'
import type { OrderEditor } from '../record/order-editor'
import FeedbackForm, { type FeedbackText } from './FeedbackForm.vue'

/** The memos of an order with their images and feedback requests. */
export function useMemos(order: OrderEditor, keptAs?: string) {
  const thread = memoThread(order.id)
  // toRefs() keeps the link to the thread, so state shows its later changes without copying them.
  const { memos, isLoading, failed } = toRefs(thread)
  const state = reactive({
    memos,
    isLoading,
    failed,
    feedbacks: [] as Feedback[],
    /** Text of the next memo. */
    text: toRef(order, 'memo'),
    images: [] as File[],
    isSending: false,
    load: thread.load,
    send,
    remove,
    toggleFeedback,
    // commentId is converted because it may not arrive as a number, and a strict comparison of '3'
    // with 3 would fail.
    hasFeedback: (memo: number) => state.feedbacks.some(({ commentId }) => Number(commentId) === memo),
  })
  /** Text without a response. */
  const sent = ref('')
  const unsaved = () => [sent.value, state.text].filter((text) => text.trim()).join(' ')
  // Text with a key doesn't count as a change, since it is kept for the next visit. Images are not
  // kept, so they count in both cases.
  order.trackChanges(() => (!keptAs && unsaved() !== '') || state.images.length > 0)
  let keep = () => {}
  if (keptAs) keepText(keptAs)
  /** Restores an unfinished memo when the order is opened again. */
  function keepText(key: string) {
    const kept = useKeptText(key, '메모', unsaved)
    // Reading takes time, and ||= leaves alone what was typed or loaded into the field meanwhile.
    void readKept(key, '메모', (text) => text).then((text) => (state.text ||= text ?? ''))
    // Replaces the empty function from above, so send() can call keep() with or without a key.
    keep = () => (unsaved() ? kept.saveSoon() : kept.clear())
    watch(unsaved, keep)
    onScopeDispose(kept.flush)
  }

  const options = { silent: true }
  let isFeedbackChanged = false

  async function loadFeedbacks() {
    try {
      state.feedbacks = (await ask('GET /getFeedback/:orderId', { orderId: order.id }, options)).data
    } catch (error) {
      console.error('피드백 확인 중 오류 발생:', (error as Error).message)
    }
  }
  void loadFeedbacks()

  async function send() {
    // A second call during a request is ignored. Otherwise it would overwrite sent, the only place
    // that still holds the first text.
    if ((!state.text.trim() && !state.images.length) || state.isSending) return
    state.isSending = true
    // A copy, so that images added during the request are not taken for sent ones.
    const files = [...state.images]
    // Text typed during the request belongs to the next memo.
    ;[sent.value, state.text] = [state.text, '']
    try {
      await thread.add(sent.value, files)
      // On a failure this is skipped and the images stay for the next attempt.
      state.images = state.images.filter((image) => !files.includes(image))
      sent.value = ''
      // The page may have been left: it would offer this memo again.
      keep()
    } catch (error) {
      ;[state.text, sent.value] = [unsaved(), '']
      await showFailure(error, '메모를 저장하지 못했습니다.')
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
      await thread.remove(num)
    } catch (error) {
      await showFailure(error, '메모를 삭제하지 못했습니다.')
    }
  }

  const trouble = (error: unknown, text: string) => showFailure(error, '오류가 발생했습니다.', text)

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
      // Returns before the entry is removed from the list, so the memo still shows its feedback
      // and the withdrawal can be repeated.
      return trouble(error, '피드백 취소 중 문제가 발생했습니다.')
    }
    state.feedbacks = state.feedbacks.filter((entry) => Number(entry.commentId) !== commentId)
    isFeedbackChanged = true
    await $dialog.alert('success', '피드백이 취소되었습니다.')
  }

  /** Requests feedback on a memo, or withdraws the request. */
  async function toggleFeedback(memo: OrderMemo) {
    if (state.hasFeedback(memo.num)) return withdraw(memo.num)
    async function store(written: FeedbackText): Promise<boolean> {
      try {
        const { manager_name: manager } = $globalState
        const sent = { ...written, orderId: order.id, commentId: memo.num, manager }
        const { data } = await ask('POST /createFeedback', sent)
        // Sets commentId from the memo, whatever the response contains, so that hasFeedback()
        // finds the new entry.
        state.feedbacks.push({ ...data, commentId: memo.num })
        return true
      } catch (error) {
        console.error('피드백 저장 중 오류 발생:', (error as Error).message)
        // The server may have stored it despite the error.
        await loadFeedbacks()
        // After an error the reloaded list decides: if the memo has feedback there, the form
        // counts as stored and a repeated request is avoided.
        if (state.hasFeedback(memo.num)) return true
        await trouble(error, '피드백을 저장하는 중 문제가 발생했습니다.')
        return false
      }
    }
    const written = await $dialog.form<FeedbackText>(
      FeedbackForm,
      { content: memo.text ?? '' },
      { title: '피드백 작성', ok: '작성', cancel: '취소', store },
    )
    if (!written) return
    isFeedbackChanged = true
    await $dialog.alert('success', '피드백이 저장되었습니다.')
  }

  // Runs when the scope ends, so several changes lead to one event, and none is sent if nothing
  // changed.
  onScopeDispose(() => isFeedbackChanged && emitPageEvent('feedback-updated'))
  return state
}
