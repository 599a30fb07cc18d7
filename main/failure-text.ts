const NO_NETWORK = '서버 주소를 찾을 수 없습니다. 인터넷 연결을 확인해 주세요.'
const REFUSED = '서버에 연결할 수 없습니다. 서버가 꺼져 있거나 주소와 포트가 다릅니다.'
const DISCONNECTED = '서버와의 연결이 끊어졌습니다. 다시 시도해 주세요.'
const IN_USE = '파일을 사용할 수 없습니다. 다른 프로그램에서 열려 있으면 닫고 다시 시도해 주세요.'

/** Texts for error codes of disk and network. */
const BY_CODE: Record<string, string> = {
  ENOSPC: '디스크 공간이 부족합니다. 공간을 확보한 뒤 다시 시도해 주세요.',
  EDQUOT: '디스크 할당량을 초과했습니다.',
  EROFS: '폴더가 읽기 전용입니다.',
  ENOENT: '파일이나 폴더를 찾을 수 없습니다.',
  EACCES: IN_USE,
  EPERM: IN_USE,
  EBUSY: IN_USE,
  ENOTFOUND: NO_NETWORK,
  EAI_AGAIN: NO_NETWORK,
  ENETUNREACH: NO_NETWORK,
  EHOSTUNREACH: REFUSED,
  ECONNREFUSED: REFUSED,
  ECONNRESET: DISCONNECTED,
  EPIPE: DISCONNECTED,
  UND_ERR_SOCKET: DISCONNECTED,
  timeout: '서버가 제때 응답하지 않았습니다. 잠시 후 다시 시도해 주세요.',
  ERR_INVALID_URL: '주소가 올바르지 않습니다.',
}

/** Texts for codes of failed encrypted connections. */
const BY_PATTERN: [RegExp, string][] = [
  [
    /NOT_YET_VALID|EXPIRED/,
    '서버의 보안 인증서 기간이 맞지 않습니다. 이 PC의 날짜와 시간이 맞는지 확인해 주세요.',
  ],
  [/ALTNAME/, '서버의 보안 인증서가 다른 주소의 것입니다. 서버 주소를 확인해 주세요.'],
  [
    /CERT|SIGNATURE/,
    '이 PC가 신뢰하지 않는 보안 인증서입니다. 관리자에게 문의해 서버의 인증서를 이 PC에 설치해 주세요.',
  ],
  [
    /^ERR_(SSL|TLS)/,
    '이 주소와 포트에서는 보안 연결(https)을 사용할 수 없습니다. 서버 주소를 확인해 주세요.',
  ],
]

/** The error's code, such as "ENOSPC". `fetch` wraps connection errors, so it may be in `cause`. */
export function failureCode(error: unknown): string {
  const { name, code, cause, message = '' } = (error ?? {}) as NodeJS.ErrnoException & { cause?: unknown }
  if (name === 'TimeoutError' || /TIMEDOUT|_TIMEOUT$/.test(String(code))) return 'timeout'
  if (typeof code === 'string') return code
  if (/^(not implemented|bad port)/.test(message)) return 'ERR_INVALID_URL'
  return cause ? failureCode(cause) : ''
}

/** The reason of a failure in one line for the user. Pages and support staff rely on the code in brackets. */
export function failureText(error: unknown): string {
  const message = String((error as Error | null)?.message ?? error).split('\n')[0]
  if (/[가-힣]/.test(message)) return message
  const code = failureCode(error)
  const text = BY_CODE[code] ?? BY_PATTERN.find(([kind]) => kind.test(code))?.[1]
  return text ? `${text} (${code})` : `작업을 마치지 못했습니다. (${message})`
}
