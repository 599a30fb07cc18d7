import { $dialog } from '../dialogs/dialog'
import { currentUser } from './session'
import { isSuperadmin } from './user-record'

/** The server checks the role again. This check only avoids useless dialogs. */
export const isAdministrator = (): boolean =>
  isSuperadmin(currentUser()) || ['admin', 'master', 'manufacturer'].includes(String(currentUser()?.role))

/** Shows `refusal` to users without the right. */
export async function mayManage(refusal: string): Promise<boolean> {
  if (!isAdministrator()) await $dialog.alert('warning', '권한 없음', refusal)
  return isAdministrator()
}
