import { mdiFileDocumentMultipleOutline, mdiFileDocumentPlusOutline } from '@mdi/js'
import { $dialog, type Choice } from '@/core'

/** Lets the user choose a card. Without a valid `defaultValue` the first one is preselected. Null if the user cancels. */
export function chooseEntryType<Value extends string>(question: {
  title: string
  options: (Choice & { value: Value })[]
  defaultValue?: Value
}): Promise<Value | null> {
  const { title, options, defaultValue } = question
  const preset = options.some(({ value }) => value === defaultValue) ? defaultValue : options[0]?.value
  return $dialog.choose({ title, options, preset, ok: '선택' }) as Promise<Value | null>
}

/** Asks whether to enter one record or many at once. */
export const chooseSingleOrBulk = (question: { title: string; singleDesc: string; bulkDesc: string }) =>
  chooseEntryType({
    title: question.title,
    options: [
      { value: 'single', label: '단건 입력', text: question.singleDesc, icon: mdiFileDocumentPlusOutline },
      { value: 'bulk', label: '대량 입력', text: question.bulkDesc, icon: mdiFileDocumentMultipleOutline },
    ],
  })
