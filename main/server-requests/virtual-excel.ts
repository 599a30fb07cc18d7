/*
 * Forwards the page's rows to the central server and returns the workbook it makes as a data URL.
 * Failures inside the handler's `try` become `success: false` with a text for the user.
 */
import { apiBase } from '../central-server'
import { handle } from '../channels'
import { failureCode, failureText } from '../failure-text'
import { fetchFile, RefusedRequest, USER_AGENT } from './http'

const TIMEOUT = 60_000
const WORKBOOK = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

async function fetchWorkbook(rows: unknown) {
  const reply = await fetchFile(apiBase() + '/downloadVirtualExcel', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'User-Agent': USER_AGENT },
    body: JSON.stringify({ data: rows }),
    signal: AbortSignal.timeout(TIMEOUT),
  })
  return Buffer.from(await reply.arrayBuffer())
}

function describeError(error: unknown): string {
  // HTTP/2 replies carry no status text; `trim` then removes the space left after the number.
  if (error instanceof RefusedRequest) return `서버 오류: ${error.status} ${error.statusText}`.trim()
  const code = failureCode(error)
  if (/^(ENOTFOUND|EAI_AGAIN)$/.test(code)) return '서버에 연결할 수 없습니다. 인터넷 연결을 확인해주세요.'
  return code === 'timeout' ? '서버 응답 시간이 초과되었습니다.' : failureText(error)
}

/** The server turns the virtual-account rows into a workbook. */
export function registerVirtualExcel() {
  handle('download-virtual-excel', async (rows) => {
    try {
      const workbook = await fetchWorkbook(rows)
      // Without this check an empty reply would count as success and give a data URL with nothing
      // after the comma.
      if (!workbook.length) throw new Error('서버에서 받은 파일이 비어 있습니다.')
      return { success: true, base64Data: `data:${WORKBOOK};base64,${workbook.toString('base64')}` }
    } catch (error) {
      return { success: false, error: describeError(error) }
    }
  })
}
