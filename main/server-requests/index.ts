import { branchId, setBranchId } from '../branch'
import { handle, listen } from '../channels'
import { registerApiRequest } from './api-request'
import { registerDownloadFile } from './download-file'
import { registerUploadFile } from './upload-file'
import { registerVersions } from './versions'
import { registerVirtualExcel } from './virtual-excel'

/** Requests of the page to the central server, and the versions of program and crawler scripts. */
export function registerServerRequests() {
  registerApiRequest()
  registerUploadFile()
  registerDownloadFile()
  registerVirtualExcel()
  registerVersions()
  listen('update-branch-id', setBranchId)
  handle('get-branch-id', branchId)
}
