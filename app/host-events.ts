import { $notify, desktop } from '@/core'

/** Listens to host events that concern every screen. */
export function listenToHost(): void {
  desktop()?.onNhisLoginFailed?.(({ reason }) => {
    const title = '공단 로그인 실패'
    const text = reason || '공단창 로딩 지연으로 로그인에 실패하였습니다. 다시 실행해 주세요.'
    $notify('error', title, text, { duration: 4000 })
  })
}
