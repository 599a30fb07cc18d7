/*
 * Loads the feedback of the company into reactive state and derives the unread count, the newest
 * entry and a sorted, limited view from it. The first request starts when the composable is
 * called; the page event and the retry run the same function again. A read mark changes on the
 * server first and then in the local list.
 */
import { computed, ref } from 'vue'
import type { Feedback } from '@bridge/server'
import { ask, companyKey, onPageEvents, retryTogether, showFailure } from '@/core'

interface FeedbackEntry {
  id: number
  author: string
  title: string
  message: string
  /** Local time, "YYYY-MM-DD HH:mm:ss". */
  createdAt: string
  isRead: boolean
  orderId: number
}

/**
 * The Swedish locale writes "2025-03-30 10:00:00", so comparing the texts also compares the times.
 * An entry without a date gets an empty text and sorts as the oldest.
 */
const toEntry = (feedback: Feedback): FeedbackEntry => ({
  id: feedback.id,
  author: feedback.manager ?? '',
  title: feedback.title ?? '',
  message: feedback.content ?? '',
  createdAt: feedback.createdAt ? new Date(feedback.createdAt).toLocaleString('sv-SE') : '',
  isRead: feedback.readStatus,
  orderId: feedback.orderId,
})

const MORE = 5

/** Colleagues' feedback from the memos of orders. */
export function useFeedbacks() {
  const feedbacks = ref<FeedbackEntry[]>([])
  /** Why the list is empty. */
  const state = ref<'loading' | 'empty' | 'error'>('loading')
  const displayLimit = ref(MORE)
  const sortAscending = ref(true)

  const unreadCount = computed(() => feedbacks.value.filter((entry) => !entry.isRead).length)
  // Takes the first entry as the server sent it; the sort order chosen for the panel has no effect
  // here.
  const latestFeedback = computed<FeedbackEntry | undefined>(() => feedbacks.value[0])
  const displayedFeedbacks = computed(() => {
    const sign = sortAscending.value ? 1 : -1
    const byTime = (one: FeedbackEntry, other: FeedbackEntry) =>
      sign * one.createdAt.localeCompare(other.createdAt)
    // Sorts a copy, because sort works in place and would disturb the order that latestFeedback
    // relies on.
    return [...feedbacks.value].sort(byTime).slice(0, displayLimit.value)
  })
  const hasMoreFeedback = computed(() => feedbacks.value.length > displayLimit.value)

  async function fetchFeedbacks(): Promise<void> {
    // Without a company nothing is requested, and the state stays as it was.
    if (!companyKey()) return
    try {
      const { data } = await ask('GET /getAllFeedbacks', {}, { silent: true })
      feedbacks.value = data.map(toEntry)
      // Set after every successful read, even one with entries; it only has a meaning while the
      // list is empty.
      state.value = 'empty'
    } catch (error) {
      console.error('피드백 조회 실패:', (error as Error).message)
      // Entries of an earlier read stay in the list.
      state.value = 'error'
    }
    reportRead(state.value === 'empty')
  }

  const reportRead = retryTogether(fetchFeedbacks)

  async function mark(id: number, isRead: boolean): Promise<void> {
    try {
      await ask('PUT /updateFeedback/:id', { id, readStatus: isRead ? 1 : 0 })
      // Searched after the request, since a reload in the meantime replaces the entry objects.
      const entry = feedbacks.value.find((one) => one.id === id)
      if (entry) entry.isRead = isRead
    } catch (error) {
      await showFailure(error, '오류가 발생했습니다.', '피드백 상태를 업데이트하는 중 문제가 발생했습니다.')
    }
  }

  void fetchFeedbacks()
  onPageEvents({ 'feedback-updated': fetchFeedbacks })

  return {
    feedbacks,
    state,
    fetchFeedbacks,
    unreadCount,
    latestFeedback,
    displayedFeedbacks,
    hasMoreFeedback,
    sortAscending,
    loadMore: () => (displayLimit.value += MORE),
    markAsRead: (id: number) => mark(id, true),
    markAsUnread: (id: number) => mark(id, false),
  }
}
