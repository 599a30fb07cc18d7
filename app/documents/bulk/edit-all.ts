/*
 * Fills the listed rows with one date, total, tax type or set of item texts. Each function asks in
 * a dialog first, and a cancelled dialog leaves the rows as they are. The rows are then changed in
 * place, one by one, and everything but the item texts ends with a notice. Nothing here checks
 * whether a row is issued, so callers must pass only rows that may change.
 */
import { amountOf, decimalOf } from '@bridge/imports/numbers'
import { $dialog } from '@/core'
import { today } from '@/core/text/today'
import { applyTexts, type LineTexts } from './apply-texts'
import { setDate, setTaxType, setTotal, type BulkRow } from './bulk-rows'
import LineTextsForm from './LineTextsForm.vue'

/** Edits one field of all listed rows that are not issued yet. */

const OVERWRITES = '⚠ 이미 입력된 값도 모두 덮어씌워집니다.'
const buttons = { ok: '일괄 입력', cancel: '취소' }

async function showDone(rows: readonly BulkRow[], what: string): Promise<void> {
  await $dialog.alert('success', '일괄 입력 완료', `${rows.length}개 행의 ${what}`, { brief: true })
}

export async function enterDates(rows: readonly BulkRow[]): Promise<void> {
  const day = await $dialog.prompt({
    title: '작성일자 일괄 입력',
    text: `현재 표시된 미발행 행 ${rows.length}개의 작성일자를 동일한 날짜로 설정합니다.\n${OVERWRITES}`,
    type: 'date',
    value: today.value,
    // `check` returns the message that keeps the dialog open, or null to accept the value.
    check: (value) => (value ? null : '날짜를 선택해주세요!'),
    ...buttons,
  })
  if (!day) return
  rows.forEach((row) => setDate(row, day))
  await showDone(rows, `작성일자가 ${day}로 설정되었습니다.`)
}

export async function enterTotals(rows: readonly BulkRow[]): Promise<void> {
  const typed = await $dialog.prompt({
    title: '합계금액 일괄 입력',
    text: `현재 표시된 미발행 행 ${rows.length}개의 합계금액을 동일한 금액으로 설정합니다.\n${OVERWRITES}`,
    placeholder: '금액을 입력하세요 (예: 110000)',
    check: (value) => {
      if (!value.trim()) return '금액을 입력해주세요!'
      // Text that is not a number counts as 0, so it gets the same message as 0 or a negative
      // amount. 1000.5 passes this test and is refused by the next one.
      const amount = decimalOf(value) ?? 0
      if (amount <= 0) return '0보다 큰 금액을 입력해주세요!'
      return Number.isInteger(amount) ? null : '금액을 원 단위 정수로 입력해주세요!'
    },
    ...buttons,
  })
  if (!typed) return
  // The text is parsed again here. The `!` relies on `check` having accepted it.
  rows.forEach((row) => setTotal(row, amountOf(typed)!))
  await showDone(rows, '금액이 설정되었습니다.')
}

export async function enterTaxTypes(rows: readonly BulkRow[], types: readonly string[]): Promise<void> {
  const type = await $dialog.prompt({
    title: '과세 형태 일괄 입력',
    text: `현재 표시된 미발행 행 ${rows.length}개의 과세 형태를 동일한 유형으로 설정합니다.\n⚠ 이미 입력된 값도 모두 덮어씌워지며, 공급가액과 세액이 재계산됩니다.`,
    type: 'select',
    placeholder: '과세 형태를 선택하세요',
    options: types.map((value) => ({ value, label: value })),
    check: (value) => (value ? null : '과세 형태를 선택해주세요!'),
    ...buttons,
  })
  if (!type) return
  rows.forEach((row) => setTaxType(row, type))
  await showDone(rows, `과세 형태가 ${type}로 설정되었습니다.`)
}

/** Item names, specifications and remarks. */
export async function enterTexts(rows: readonly BulkRow[], isOneRow = false): Promise<void> {
  // `isOneRow` changes only this guide. The texts go to all `rows`, so the caller must pass just
  // the one.
  const guide = isOneRow
    ? '이 행의 세금계산서 품목명·규격·비고를 채웁니다.'
    : `보이는 미발행 행 ${rows.length}개의 세금계산서 품목명·규격·비고를 한 번에 채웁니다.`
  const texts = await $dialog.form<LineTexts>(
    LineTextsForm,
    { guide, rows },
    { title: '품목 정보 적용', ok: '적용', width: '540px' },
  )
  if (texts) rows.forEach((row) => applyTexts(row, texts))
}
