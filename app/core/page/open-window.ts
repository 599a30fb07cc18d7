import { $dialog } from '../dialogs/dialog'

/** Opens a browser window. A later document with the same `name` replaces the content of that window. */
export async function openWindow(address: string, name: string, width: number, height = 800): Promise<void> {
  const place = `left=${(screen.width - width) / 2},top=${(screen.height - height) / 2}`
  const features = `${place},width=${width},height=${height},scrollbars=yes,resizable=yes,toolbar=no,menubar=no,location=no,status=no`
  const opened = window.open(address, name, features)
  if (opened) return opened.focus()
  await $dialog.alert('warning', '팝업 차단 안내', '팝업이 차단되었습니다. 팝업 차단을 해제해주세요.')
}
