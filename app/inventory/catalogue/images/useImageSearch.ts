/*
 * Keeps the state of an image search: the typed text, the query actually sent, the hits so far and
 * the selected one. Typing, suggestions and the initial text all lead to `performSearch`, which
 * starts again at page 1, while `loadMore` appends the next page. Both go through `fetchPage` and
 * share one abort function, so a new request cancels the one before it.
 */
import type { ImageSearchHit } from '@bridge/server'
import { onBeforeUnmount, ref, shallowRef } from 'vue'
import { abortPrevious, ask, failureReason, isCanceled, showFailure } from '@/core'

/** The selected image. Only its thumbnail has been loaded. */
export interface ImageSearchSelection {
  url: string
  thumbnail: string
  title: string
  width: number | string
  height: number | string
}

const PAGE_SIZE = 20
const DEBOUNCE_MS = 500

/** Searches the web for images, page by page. */
export function useImageSearch(initialSearchQuery: string) {
  const localSearchQuery = ref(initialSearchQuery)
  /** The query of the images shown. */
  const searchQuery = ref('')
  const searchResults = shallowRef<ImageSearchHit[]>([])
  const selectedImage = shallowRef<ImageSearchHit | null>(null)
  const isLoading = ref(false)
  const isLoadingMore = ref(false)
  const error = ref('')
  const hasSearched = ref(false)
  const canLoadMore = ref(true)
  let currentPage = 0
  let searchDebounceTimer: ReturnType<typeof setTimeout> | undefined
  const start = abortPrevious()

  async function fetchPage(page: number): Promise<ImageSearchHit[]> {
    // Positions count from 1: page 1 starts at 1, page 2 at 21.
    const first = (page - 1) * PAGE_SIZE + 1
    const wanted = { query: searchQuery.value, display: PAGE_SIZE, start: first, sort: 'sim' }
    const { data } = await ask('GET /naver/searchImages', wanted, { signal: start(), silent: true })
    const { images } = data
    // A page with fewer than 20 hits is the last. If the last page is exactly full, one more
    // request returns an empty page and ends the loading.
    canLoadMore.value = images.length >= PAGE_SIZE
    // Advances only after an answer, so `loadMore` asks for the same page again after a failure.
    currentPage = page
    return images
  }

  async function performSearch() {
    clearTimeout(searchDebounceTimer)
    const query = localSearchQuery.value.trim()
    if (!query) return void (error.value = '검색어를 입력해주세요.')
    isLoading.value = true
    // A canceled `loadMore` returns without clearing its flag, so the new search clears it here.
    isLoadingMore.value = false
    error.value = ''
    searchResults.value = []
    selectedImage.value = null
    searchQuery.value = query
    hasSearched.value = true
    try {
      searchResults.value = await fetchPage(1)
    } catch (failure) {
      // The search that replaced this one now owns `isLoading`, so it must stay set.
      if (isCanceled(failure)) return
      console.error('이미지 검색 오류:', (failure as Error).message)
      error.value = failureReason(failure, '이미지 검색 중 오류가 발생했습니다.')
    }
    isLoading.value = false
  }

  async function loadMore() {
    if (isLoadingMore.value || !canLoadMore.value) return
    isLoadingMore.value = true
    try {
      const images = await fetchPage(currentPage + 1)
      searchResults.value = [...searchResults.value, ...images]
    } catch (failure) {
      if (isCanceled(failure)) return
      void showFailure(failure, '추가 이미지를 불러오는데 실패했습니다.')
    }
    isLoadingMore.value = false
  }

  function onSearchInput(text: string) {
    localSearchQuery.value = text
    clearTimeout(searchDebounceTimer)
    searchDebounceTimer = setTimeout(() => {
      const query = text.trim()
      // Skips the request if the text, once trimmed, is the query already searched.
      if (query && query !== searchQuery.value) void performSearch()
    }, DEBOUNCE_MS)
  }

  function applySuggestion(query: string) {
    localSearchQuery.value = query
    void performSearch()
  }

  onBeforeUnmount(() => {
    clearTimeout(searchDebounceTimer)
    start()
  })
  if (initialSearchQuery.trim()) void performSearch()

  return {
    localSearchQuery,
    searchQuery,
    searchResults,
    selectedImage,
    isLoading,
    isLoadingMore,
    error,
    hasSearched,
    canLoadMore,
    performSearch,
    loadMore,
    onSearchInput,
    applySuggestion,
  }
}
