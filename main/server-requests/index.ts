import { branchId, setBranchId } from '../branch'
import { handle, listen } from '../channels'
import { registerApiRequest } from './api-request'
import { registerDownloadFile } from './download-file'
import { registerUploadFile } from './upload-file'
import { registerVersions } from './versions'
import { registerVirtualExcel } from './virtual-excel'

/** Everything that the page asks of the central server through the host, and the two versions it shows. */
export function registerServerRequests() {
  registerApiRequest()
  registerUploadFile()
  registerDownloadFile()
  registerVirtualExcel()
  registerVersions()
  listen('update-branch-id', setBranchId)
  handle('get-branch-id', branchId)
}
