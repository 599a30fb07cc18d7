import { mdiFileDocumentMultipleOutline, mdiFileDocumentPlusOutline } from '@mdi/js'
import { $dialog, type Choice } from '@/core'

/** Asks for one of a few cards; the first one is marked unless another is named. Null when none was chosen. */
export function chooseEntryType<Value extends string>(question: {
  title: string
  options: (Choice & { value: Value })[]
  defaultValue?: Value
}): Promise<Value | null> {
  const { title, options, defaultValue } = question
  const preset = options.some(({ value }) => value === defaultValue) ? defaultValue : options[0]?.value
  return $dialog.choose({ title, options, preset, ok: '선택' }) as Promise<Value | null>
}

/** Whether one record is entered or many at once. */
export const chooseSingleOrBulk = (question: { title: string; singleDesc: string; bulkDesc: string }) =>
  chooseEntryType({
    title: question.title,
    options: [
      { value: 'single', label: '단건 입력', text: question.singleDesc, icon: mdiFileDocumentPlusOutline },
      { value: 'bulk', label: '대량 입력', text: question.bulkDesc, icon: mdiFileDocumentMultipleOutline },
    ],
  })
