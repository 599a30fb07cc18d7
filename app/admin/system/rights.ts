import { $dialog, currentUser } from '@/core'

/** Who manages the company. The server checks it again: this only spares a useless window. */
export const isAdministrator = (): boolean => ['admin', 'manufacturer'].includes(String(currentUser()?.role))

/** Tells everybody else in these words that it is not theirs to do. */
export async function mayManage(refusal: string): Promise<boolean> {
  if (!isAdministrator()) await $dialog.alert('warning', '권한 없음', refusal)
  return isAdministrator()
}
