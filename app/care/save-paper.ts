/*
 * Saves records as PDF files or workbooks and tells the user the result. Errors while making or
 * saving a file are shown here and not passed on, so a caller cannot learn of them from the
 * promise.
 */
import type { Component } from 'vue'
import { $toast, deepCopy, mayExport, saveFile, saveWorkbook, showFailure, type ExportTable } from '@/core'
import { makePapers } from '@/shell/papers'

/** Saves a record as a PDF, laid out by `paper`. */
export async function savePaper<Form>(fileName: string, paper: Component, record: Form): Promise<void> {
  if (!mayExport()) return
  try {
    const { pdf, outcome } = await makePapers(fileName, paper, [deepCopy(record)], () => fileName)
    // Hands the first failure to the `catch` below, which shows it.
    if (!pdf) throw new Error(outcome.failures[0])
    await saveFile(fileName, pdf)
    $toast.success('PDF 저장 완료', fileName)
  } catch (error) {
    await showFailure(error, 'PDF 저장 실패', 'PDF 저장 중 오류가 발생했습니다.')
  }
}

export async function saveTable(fileName: string, table: ExportTable): Promise<void> {
  try {
    // A falsy result is no error, but gets no success message either.
    if (await saveWorkbook(fileName, table)) $toast.success('엑셀 저장 완료', fileName)
  } catch (error) {
    await showFailure(error, '엑셀 저장 실패', '엑셀 저장 중 오류가 발생했습니다.')
  }
}
