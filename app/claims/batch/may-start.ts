/*
 * Guards the start of a run: `mayStart` turns it down with a dialog, and `runOrReport` turns an
 * error during preparation into one.
 */
import { $dialog, desktop, showFailure } from '@/core'
import { claimBatch } from './claim-batch'

/** Whether a run can start; if not, the user sees the reason. */
export async function mayStart(): Promise<boolean> {
  if (claimBatch.active) {
    await $dialog.alert('warning', '자동화 진행 중', '이미 청구 자동화가 진행 중입니다.')
    return false
  }
  if (desktop()) return true
  const text = '공단 청구는 데스크톱 프로그램에서만 진행할 수 있습니다.'
  await $dialog.alert('info', '데스크탑 앱에서 실행 필요', text)
  return false
}

/**
 * Null means that the user has already seen the error, so callers just return. Work that itself
 * resolves to null looks the same to them.
 */
export async function runOrReport<Result>(work: () => Promise<Result>): Promise<Result | null> {
  try {
    return await work()
  } catch (error) {
    await showFailure(
      error,
      '자동화 시작 실패',
      (error as Error).message || '청구 자동화 시작에 실패했습니다.',
    )
    return null
  }
}

export const alertNoPatients = (text: string) => $dialog.alert('info', '처리할 환자 없음', text)
