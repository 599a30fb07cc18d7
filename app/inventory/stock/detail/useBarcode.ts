/*
 * Takes a scanned code through a fixed sequence: read the item again, ask before replacing, look
 * for another owner, register, and then put the code into the item. `current` follows the item's
 * record, while `scanned` covers the time until the record has the new code. The ownership check
 * stands apart from the scanning state, so a form can use it as well.
 */
import { computed, reactive, ref } from 'vue'
import { $dialog, ask, refusalOf, showFailure, takeScans, HttpError } from '@/core'
import { barcodeOf } from '../../catalogue/stock-item'
import type { StoredItem } from './useItem'

const silent = { silent: true }
/**
 * The code is held in two places, which are written together so that they agree. An empty code
 * becomes an empty list in `options`, and the other options are kept.
 */
const withBarcode = <Item extends { options?: object }>(item: Item, bcode: string) => ({
  ...item,
  bcode,
  options: { ...item.options, bcode: bcode ? [bcode] : [] },
})

/** False if another item has the barcode; a dialog names that item. */
export async function isFreeBarcode(barcode: string, num: number): Promise<boolean> {
  // A 404 means that no item has the code and is not logged. Other errors are logged but also end
  // as null, so a failed lookup does not block the registration.
  const owner = await ask('POST /searchProductByBarcode', { barcode }, silent).then(
    ({ product }) => product,
    (error: unknown) => {
      // The server checks again during registration.
      if (!(error instanceof HttpError && error.response?.status === 404))
        console.error('바코드 조회 실패:', (error as Error).message)
      return null
    },
  )
  if (!owner || owner.num === num) return true
  const text = `이 바코드는 이미 '${owner.name3 ?? ''}' 품목이 쓰고 있습니다. 그 품목의 바코드를 먼저 바꾸거나 지운 뒤 등록하세요.`
  await $dialog.alert('warning', '등록할 수 없는 바코드', text)
  return false
}

/** Scans, replaces and deletes the item's barcode. */
export function useBarcode(item: StoredItem) {
  const isListening = ref(true)
  const scanned = ref('')
  const isBusy = ref(false)
  const current = computed(() => barcodeOf(item.record))

  async function handleScan(code: string) {
    // A colleague may have registered another one.
    await item.load()
    if (code === current.value) return $dialog.alert('warning', '알림', '이미 등록된 바코드입니다.')
    if (current.value) {
      const answer = await $dialog.confirm({
        kind: 'question',
        title: '바코드 변경',
        text: `현재 등록된 바코드(${current.value})를 새 바코드(${code})로 변경하시겠습니까?`,
        ok: '변경',
        cancel: '취소',
      })
      if (answer !== 'ok') return
    }
    scanned.value = code
    // Listening stops only once the code is accepted for registration. A repeated code or a
    // declined replacement returns earlier and leaves it on.
    isListening.value = false
    if (!(await isFreeBarcode(code, item.num))) return
    let message: string | null | undefined
    try {
      // `force` is true when a barcode is being replaced, which the user has agreed to above.
      const wanted = { bcode: code, b_item_id: item.num, force: Boolean(current.value) }
      message = (await ask('POST /productCodeInsert', wanted, silent)).message
    } catch (error) {
      // Cleared before the dialog opens, so that the stored barcode is displayed again behind it.
      scanned.value = ''
      return showFailure(error, '바코드 등록 실패', '바코드 등록 중 오류가 발생했습니다.')
    }
    item.put(withBarcode(item.record, code))
    await $dialog.alert('success', '등록 완료', message || '바코드가 등록되었습니다.')
  }

  takeScans(
    async (code) => {
      // A scan that arrives while another is being handled, including its dialogs, is dropped and
      // not queued.
      if (!isListening.value || isBusy.value) return
      isBusy.value = true
      await handleScan(code).finally(() => (isBusy.value = false))
      scanned.value = ''
    },
    ({ length }) => length >= 8,
  )

  async function deleteBarcode() {
    // Kept from before the question, so the request names the barcode that was there when the user
    // was asked, even if the record changes meanwhile.
    const bcode = current.value
    if (!bcode) return $dialog.alert('warning', '알림', '삭제할 바코드가 없습니다.')
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '바코드 삭제',
      text: '바코드를 삭제하시겠습니까?',
      ok: '삭제',
      cancel: '취소',
      danger: true,
    })
    if (answer !== 'ok') return
    try {
      await ask('POST /productCodeDelete', { bcode, b_item_id: item.num }, silent)
    } catch (error) {
      const said = refusalOf(error).message
      return showFailure(
        error,
        '오류',
        said ? '바코드 삭제에 실패했습니다.' : '바코드 삭제 중 오류가 발생했습니다.',
      )
    }
    // The barcode disappears at once, and the reload runs in the background without delaying the
    // message.
    item.put(withBarcode(item.record, ''))
    void item.load()
    await $dialog.alert('success', '성공', '바코드가 성공적으로 삭제되었습니다.')
  }

  return reactive({
    current,
    /** The displayed barcode, including a scan that is being checked. */
    shown: computed(() => scanned.value || current.value),
    isListening,
    listen: (isOn: boolean) => void (isListening.value = isOn),
    deleteBarcode,
  })
}
export type Barcode = ReturnType<typeof useBarcode>
