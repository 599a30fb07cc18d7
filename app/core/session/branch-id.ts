import { desktop } from '../environment'

/** The host labels its automation logs with the branch id, which is the company key. */
let handedOver = ''
let pending = ''
let retry: ReturnType<typeof setInterval> | undefined

function send(id: string): void {
  const host = desktop()
  if (!host) return
  try {
    host.updateBranchId(id)
    handedOver = id
    pending = ''
    clearInterval(retry)
    retry = undefined
  } catch (error) {
    console.error('[GlobalObj] 사업소 ID 전송 실패:', error)
    pending = id
    retry ??= setInterval(() => send(pending), 1000)
  }
}

export function handOverBranchId(companyKey: unknown): void {
  const id = String(companyKey || 'UNKNOWN')
  if (id !== handedOver) send(id)
}

/** Sends the id even if the host already has it. */
export async function $sendBranchId(companyKey: unknown): Promise<void> {
  send(String(companyKey || 'UNKNOWN'))
}
