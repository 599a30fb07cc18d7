interface CrawlerErrorClass {
  kind: 'permission' | 'auth' | 'notfound' | 'network' | 'unknown'
  message: string
}

const NO_PERMISSION = ['EPERM', 'EACCES', 'EBUSY', 'EROFS']
const NO_NETWORK = ['ENOTFOUND', 'ETIMEDOUT', 'ECONNREFUSED', 'ECONNRESET', 'EAI_AGAIN', 'ECONNABORTED']

interface Failure {
  code?: unknown
  status?: number
  message?: string
  cause?: Failure
}

/** What a failed file or release-feed operation means to the user. */
export function classifyCrawlerError(error: unknown): CrawlerErrorClass {
  const failure = (error ?? {}) as Failure
  // Failed requests carry the system's reason in their cause.
  const code = String(failure.code ?? failure.cause?.code ?? '')
  if (NO_PERMISSION.includes(code))
    return {
      kind: 'permission',
      message: '설치 폴더에 쓸 권한이 없습니다. 관리자 권한 설치인지 확인하세요.',
    }
  if (failure.status === 401 || failure.status === 403)
    return { kind: 'auth', message: 'GitHub 인증에 실패했습니다(토큰 만료·권한).' }
  if (failure.status === 404) return { kind: 'notfound', message: '릴리즈나 첨부 파일을 찾을 수 없습니다.' }
  const isNetwork = NO_NETWORK.includes(code) || code.startsWith('UND_ERR')
  if (isNetwork || failure.message?.includes('timeout'))
    return { kind: 'network', message: '네트워크에 연결하지 못했습니다.' }
  return { kind: 'unknown', message: failure.message || '알 수 없는 오류' }
}
