/**
 * Which page numbers a pager offers.
 * - `block10`: the block of ten that holds the page (1 to 10, 11 to 20 ...)
 * - `slide10`: always ten, the page fifth among them, held at the ends
 * - `ahead5`: from two before the page, five long, cut at the last page
 * - `five`: five around the page, moved back inside at the ends
 * - `near2`: two before to two after, cut at both ends
 * - `all`: every page; `current`: the page alone; `fraction`: none, "a / b" is shown instead
 */
export type PageWindow = 'block10' | 'slide10' | 'ahead5' | 'five' | 'near2' | 'all' | 'current' | 'fraction'

export function pageWindow(page: number, total: number, mode: PageWindow = 'block10'): number[] {
  const [first, last] = bounds(page, total, mode)
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => first + index)
}

function bounds(page: number, total: number, mode: PageWindow): [number, number] {
  const from = Math.max(1, page - 2)
  switch (mode) {
    case 'block10': {
      const first = blockStart(page)
      return [first, Math.min(first + 9, total)]
    }
    case 'slide10': {
      const first = Math.max(1, Math.min(page - 4, total - 9))
      return [first, Math.min(first + 9, total)]
    }
    case 'ahead5':
      return [from, Math.min(from + 4, total)]
    case 'five': {
      const last = Math.min(from + 4, total)
      return [Math.max(1, last - 4), last]
    }
    case 'near2':
      return [from, Math.min(page + 2, total)]
    case 'all':
      return [1, total]
    case 'current':
      return [page, Math.min(page, total)]
    case 'fraction':
      return [1, 0]
  }
}

const blockStart = (page: number) => Math.floor((page - 1) / 10) * 10 + 1

/**
 * The arrows beside the numbers.
 * - `ends`: first, previous, next, last page
 * - `tens`: ten back, previous, next, ten on
 * - `blocks`: first page, previous block, next block, last page
 * - `leaps`: first page, ten back, ten on, last page; a leap ends at the first or last page
 * - `step`: previous and next page
 */
export type PagerArrows = 'ends' | 'tens' | 'blocks' | 'leaps' | 'step'

interface Arrow {
  icon: 'first' | 'left' | 'right' | 'last'
  label: string
  /** Target page; null disables the arrow. */
  target: number | null
}

export function pagerArrows(
  page: number,
  total: number,
  kind: PagerArrows,
): { before: Arrow[]; after: Arrow[] } {
  const to = (target: number) => (target >= 1 && target <= total && target !== page ? target : null)
  const previous: Arrow = { icon: 'left', label: '이전 페이지', target: to(page - 1) }
  const next: Arrow = { icon: 'right', label: '다음 페이지', target: to(page + 1) }
  const first: Arrow = { icon: 'first', label: '첫 페이지', target: to(1) }
  const last: Arrow = { icon: 'last', label: '마지막 페이지', target: to(total) }
  if (kind === 'step') return { before: [previous], after: [next] }
  if (kind === 'ends') return { before: [first, previous], after: [next, last] }
  if (kind === 'tens') {
    return {
      before: [{ icon: 'first', label: '이전 10페이지', target: to(page - 10) }, previous],
      after: [next, { icon: 'last', label: '다음 10페이지', target: to(page + 10) }],
    }
  }
  if (kind === 'leaps') {
    const back: Arrow = { icon: 'left', label: '이전 10페이지', target: to(Math.max(1, page - 10)) }
    const on: Arrow = { icon: 'right', label: '다음 10페이지', target: to(Math.min(total, page + 10)) }
    return { before: [{ ...first, label: '처음으로' }, back], after: [on, { ...last, label: '끝으로' }] }
  }
  const block = blockStart(page)
  return {
    before: [first, { icon: 'left', label: '이전 10페이지', target: to(block - 10) }],
    after: [{ icon: 'right', label: '다음 10페이지', target: to(block + 10) }, last],
  }
}
