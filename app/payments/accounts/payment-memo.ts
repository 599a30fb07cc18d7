import { saveText, type StoredText } from '@/core'
import { withAccountOf } from './account-payments'

type StoredMemo = Omit<StoredText, 'title'>

/**
 * Saves the memo of a payment after comparing it with the stored one. If the payment's virtual account has been identified since
 * `value` was read, the account stays in the memo. Returns the stored memo, or false when the user cancelled.
 */
export async function savePaymentMemo(
  { value, read, save }: StoredMemo,
  typed: string,
): Promise<string | false> {
  let stored = ''
  const memo = await saveText(
    {
      title: '메모',
      value,
      read: async (request) => {
        const text = await read(request)
        stored = text ?? ''
        return text && withAccountOf(text, value)
      },
      save: (text, request) => save(withAccountOf(text, stored), request),
    },
    typed,
  )
  return memo !== false && withAccountOf(memo, stored)
}
