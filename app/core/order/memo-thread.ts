import { reactive } from 'vue'
import type { OrderMemo } from '@bridge/server'
import { $globalState, abortPrevious, ask, saveText, type StoredText } from '@/core'

/** The memos of an order. Changes throw if they can't be stored. */
export function memoThread(orderId: number) {
  const thread = reactive({
    memos: [] as OrderMemo[],
    isLoading: true,
    /** Whether loading failed. An empty list then doesn't mean "no memos". */
    failed: false,
    load,
    add,
    edit,
    remove,
  })
  const options = { silent: true }
  const read = async (signal?: AbortSignal) =>
    (await ask('GET /comment/:orderId', { orderId }, { ...options, signal })).comment

  const start = abortPrevious()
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

  async function add(text: string, files: readonly File[] = []): Promise<void> {
    const memo = { orderId, text, manager: $globalState.manager_name, files: [...files] }
    await ask('POST /comment/:orderId', memo, { ...options, shrinkPictures: true })
    await load()
  }

  /** `before`: the text before the edit. Returns false if the user keeps a colleague's text. */
  async function edit(num: number, text: string, before: string): Promise<boolean> {
    const stored: StoredText = {
      title: '댓글',
      value: before,
      read: async () => {
        const memo = (await read()).find((one) => one.num === num)
        return memo && (memo.text ?? null)
      },
      save: (text, request) => ask('POST /comment/:orderId/:num', { orderId, num, text }, request),
    }
    const saved = await saveText(stored, text)
    await load()
    return saved !== false
  }

  async function remove(num: number): Promise<void> {
    await ask('DELETE /comment/:orderId/:num', { orderId, num }, options)
    thread.memos = thread.memos.filter((memo) => memo.num !== num)
  }

  void load()
  return thread
}
