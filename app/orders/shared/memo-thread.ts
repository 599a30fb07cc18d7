import { reactive } from 'vue'
import type { OrderMemo } from '@bridge/server'
import { $globalState, ask, createOnce, onlyNewest } from '@/core'

interface NewMemo {
  text: string
  manager: string
  files: readonly File[]
  /** The memos before it. */
  earlier: readonly number[]
}

/** The memos of an order, wherever they are shown. What cannot be stored rejects; a repeated try is stored once. */
export function memoThread(orderId: number) {
  const thread = reactive({
    memos: [] as OrderMemo[],
    isLoading: true,
    /** Why the memos could not be read; they are not "none" then. */
    failed: false,
    load,
    add,
    edit,
    remove,
  })
  const options = { silent: true }
  const read = async (signal?: AbortSignal) =>
    (await ask('GET /comment/:orderId', { orderId }, { ...options, signal })).comment

  const start = onlyNewest()
  async function load(): Promise<void> {
    const signal = start()
    try {
      thread.memos = await read(signal)
      thread.failed = false
    } catch (error) {
      if (signal.aborted) return
      console.error('댓글을 불러오는 데 실패했습니다:', (error as Error).message)
      thread.failed = true
    }
    thread.isLoading = false
  }

  const store = createOnce(
    async ({ earlier: _, files, ...memo }: NewMemo) => {
      await ask('POST /comment/:orderId', { orderId, ...memo, files: [...files] }, options)
      return true
    },
    async ({ text, manager, files, earlier }) => {
      const isIt = (memo: OrderMemo) =>
        !earlier.includes(memo.num) &&
        memo.manager === manager &&
        (memo.text ?? '') === text &&
        (memo.files?.length ?? 0) === files.length
      return (await read()).some(isIt) || undefined
    },
  )
  async function add(text: string, files: readonly File[] = []): Promise<void> {
    const earlier = thread.memos.map(({ num }) => num)
    await store({ text, manager: $globalState.manager_name, files, earlier })
    await load()
  }

  async function edit(num: number, text: string): Promise<void> {
    await ask('POST /comment/:orderId/:num', { orderId, num, text }, options)
    await load()
  }

  async function remove(num: number): Promise<void> {
    await ask('DELETE /comment/:orderId/:num', { orderId, num }, options)
    thread.memos = thread.memos.filter((memo) => memo.num !== num)
  }

  void load()
  return thread
}
