/*
 * Builds the question that offers a new version; both the default and the cancel answer mean
 * "later".
 */
import type { ConfirmCardRequest } from '@bridge'

/**
 * Position of the first label in `buttons`.
 */
export const UPDATE_NOW = 0

export const buildUpdateDialogOptions = (current: string, next: string): ConfirmCardRequest => ({
  type: 'info',
  buttons: ['지금 업데이트', '나중에'],
  defaultId: 1,
  cancelId: 1,
  title: '업데이트 알림',
  message: `새 버전 (v${next})이 있습니다.`,
  detail: '지금 업데이트하시겠습니까?\n"나중에"를 선택하면 프로그램을 다시 실행할 때 업데이트됩니다.',
  icon: 'update',
  currentVersion: current,
  nextVersion: next,
})
