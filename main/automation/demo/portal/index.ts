import { readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { appFolder } from '../../../paths'
import { redirect, startSite, type Reply, type Site } from '../site'
import { devices, diseases, doctors, prescriptions, products } from './records'

/** A claim as the portal's page sends it. */
interface ReceivedClaim {
  kind: 'diabetes' | 'assistive'
  /** Id of the draft, the same for every save of one claim. */
  draft: string
  /** Name of the certificate that signed in. */
  account: string
  fields: Record<string, string | boolean>
  products: Record<string, string | boolean>[]
  documents: Record<string, string>[]
  files: { name: string; size: number; button?: string }[]
}

/**
 * How a request fails. A record replaces the response, such as a message to `say`. "broken": the server fails before
 * the work. "lost": the work is done, but the response fails. "expired": the session has ended. "silent": no response
 * ever comes. "frozen": the page freezes.
 */
type Trouble = Record<string, string> | 'broken' | 'lost' | 'expired' | 'silent' | 'frozen'

export interface MockPortal extends Site {
  /** Value for the program's setting "portal". */
  origin: string
  /** Response time in milliseconds. Scripts and styles are not delayed. */
  answerTime: number
  /** Milliseconds during which at least one response was pending. */
  waited(): number
  certificates: { name: string; password: string }[]
  certificateWindow: 'popup' | 'frame'
  certificateDelay: number
  /** Text of a maintenance notice that replaces the start page. */
  maintenance: string
  largestFile: number
  /** Failures by request: "index", "save", "send", "patient", "upload" ... */
  trouble: Record<string, Trouble | undefined>
  /** Success messages. */
  words: { save: string; send: string }
  /** Ids of fields to leave out of the claim screens. */
  missingFields: string[]
  signIns: string[]
  saved: ReceivedClaim[]
  sent: ReceivedClaim[]
  expireSessions(): void
  /** The user signs in with another certificate in the same browser. */
  signInByHand(name: string): void
}

const types: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' }
const demoPassword = 'demo-only'

/** Mock of the insurer's care portal, for the demo and for tests. */
export async function startPortal(port = 0): Promise<MockPortal> {
  const sessions = new Map<string, { account: string }>()
  /** Claims that are saved but not sent. */
  const drafts = new Map<string, ReceivedClaim>()
  const pages = join(appFolder(), 'main/automation/demo/portal/pages')
  let due = 0
  let waited = 0
  let since = 0

  const site = await startSite(async (visit) => {
    const isAsset = /\.(js|css)$/.test(visit.path)
    if (!isAsset && portal.answerTime) {
      if (due++ === 0) since = performance.now()
      await pause(portal.answerTime)
      if (--due === 0) waited += performance.now() - since
    }
    if (visit.path === '/') return redirect('/portal/index.do')
    if (visit.path === '/portal/index.do' && portal.trouble.index === 'broken')
      return { status: 500, body: '서비스를 처리할 수 없습니다.' }
    if (visit.path === '/portal/index.do')
      return portal.maintenance ? `<p>${portal.maintenance}</p>` : readFile(join(pages, 'index.html'), 'utf8')
    const page = /^\/portal\/ui\/([\w-]+\.(html|js|css))$/.exec(visit.path)?.[1]
    if (page)
      return {
        headers: {
          'content-type': `${types[extname(page)]}; charset=utf-8`,
          ...(isAsset ? { 'cache-control': 'max-age=3600' } : {}),
        },
        body: await readFile(join(pages, page), 'utf8'),
      }
    const action = /^\/portal\/do\/([\w-]+)$/.exec(visit.path)?.[1]
    if (!action) return
    const data = JSON.parse(visit.form.get('data') ?? '{}')
    return answer(action, data, visit.cookies.session ?? '')
  }, port)

  function answer(action: string, data: Record<string, string>, key: string): Reply | Promise<Reply> {
    const session = sessions.get(key)
    const trouble = portal.trouble[action]
    if (trouble === 'broken') return { status: 500, body: '' }
    if (trouble === 'silent') return new Promise(() => {})
    if (trouble === 'frozen') return json({ freeze: true })
    if (trouble === 'expired') sessions.clear()
    else if (typeof trouble === 'object') return json(trouble)
    const open: Record<string, () => object> = {
      start: () => ({
        account: session?.account ?? '',
        certificateWindow: portal.certificateWindow,
        certificateDelay: portal.certificateDelay,
        missingFields: portal.missingFields,
      }),
      certificates: () => ({ names: portal.certificates.map(({ name }) => name) }),
    }
    if (open[action]) return json(open[action]())
    if (action === 'sign-in') {
      const known = portal.certificates.find(({ name }) => name === data.name)
      if (known?.password !== data.password) return json({ refused: '인증서 비밀번호가 일치하지 않습니다.' })
      const fresh = crypto.randomUUID()
      sessions.set(fresh, { account: data.name })
      portal.signIns.push(data.name)
      return json({}, { 'set-cookie': `session=${fresh}; path=/; max-age=86400; HttpOnly` })
    }
    if (!session || trouble === 'expired') return json({ expired: true })
    const reply = json(work(action, data, session))
    return trouble === 'lost' ? { status: 502, body: '' } : reply
  }

  function work(action: string, data: Record<string, string>, { account }: { account: string }): object {
    switch (action) {
      case 'patient': {
        const draft = [...drafts.values()].findLast(
          (one) => one.account === account && patientOf(one.fields) === patientOf(data),
        )
        return {
          question: '수진자 자격을 확인하였습니다. 청구를 계속하시겠습니까?',
          ...(draft && { draft, found: '이미 저장된 청구서가 있습니다. 불러오시겠습니까?' }),
        }
      }
      case 'date':
        return data.id === 'cal_buy_dd_input' ? { say: '구입일 기준으로 지급일수를 확인해 주세요.' } : {}
      case 'doctors':
        return {
          doctors: [...doctors, demoDoctor(data.license)].filter(
            ({ license, name }) => license === data.license && (name !== DEMO_DOCTOR || name === data.name),
          ),
        }
      case 'diseases':
        return { diseases: diseases.filter(({ code }) => code.startsWith(data.code)) }
      case 'products':
        return {
          products: [...products, ...demoProducts(data.code)].filter(({ code }) =>
            plain(code).includes(plain(data.code ?? '')),
          ),
        }
      case 'device':
        return { row: devices[data.code] }
      case 'prescription':
        return prescriptions[data.number] || DEMO_PRESCRIPTION.test(data.number)
          ? { fields: prescriptions[data.number] ?? {} }
          : { say: '해당 문서번호가 없습니다.' }
      case 'upload':
        return Number(data.size) > portal.largestFile
          ? { say: '첨부파일 크기가 제한 용량을 초과하였습니다.' }
          : { ok: true }
      case 'save': {
        const claim = { ...data, account, draft: data.draft || crypto.randomUUID() } as ReceivedClaim
        drafts.set(claim.draft, claim)
        portal.saved.push(claim)
        return { draft: claim.draft, say: portal.words.save }
      }
      case 'send': {
        const claim = drafts.get(data.draft)
        if (!claim) return { say: '저장된 청구가 없습니다.' }
        const isSame = (one: ReceivedClaim) => periodOf(one) && periodOf(one) === periodOf(claim)
        if (!data.anyway && portal.sent.some(isSame))
          return { question: '동일한 기간의 청구가 이미 접수되어 있습니다. 계속하시겠습니까?' }
        portal.sent.push(claim)
        drafts.delete(data.draft)
        return { say: portal.words.send }
      }
      default:
        return {}
    }
  }

  const portal: MockPortal = Object.assign(site, {
    answerTime: 0,
    origin: `http://127.0.0.1:${site.port}`,
    waited: () => waited,
    certificates: ['한빛메디케어(구)', '한빛메디케어', '새롬의료기'].map((name) => ({
      name,
      password: demoPassword,
    })),
    certificateWindow: 'popup' as const,
    certificateDelay: 300,
    maintenance: '',
    largestFile: 10 * 1024 * 1024,
    trouble: {},
    words: { save: '저장되었습니다.', send: '전송이 완료되었습니다.' },
    missingFields: [],
    signIns: [],
    saved: [],
    sent: [],
    expireSessions: () => sessions.clear(),
    signInByHand: (account: string) => sessions.forEach((session) => (session.account = account)),
  })
  return portal
}

const patientOf = (fields: ReceivedClaim['fields']) =>
  `${fields.inp_sujinjaJuminNo1}${fields.inp_sujinjaJuminNo2}`
/** Sensors and strips may be claimed for the same days. */
const periodOf = ({ fields }: ReceivedClaim) =>
  fields.cal_buy_dt_input &&
  [patientOf(fields), fields.cal_buy_dt_input, fields.chk_bcbnf_recv_cond_type3_input_0].join(' ')

/** Products of the demo records, by barcode or insurance code. Without a code: their sensors. */
function demoProducts(code = '') {
  if (!code) return ['DM0006', 'DM0007'].map((code) => ({ name: '연속혈당측정용 전극', code }))
  return /^(88\d{11}|DM\d{4})$/.test(code) ? [{ name: '혈당측정검사지', code }] : []
}

/** Prescribes the devices of the demo records. Any licence number is accepted. */
const DEMO_DOCTOR = '윤해솔'
const demoDoctor = (license: string) => ({ name: DEMO_DOCTOR, license, specialist: '' })

/** Prescription numbers of the demo records. The portal accepts them, but fills in no fields. */
const DEMO_PRESCRIPTION = /^(제\d{4}-\d{5}호|\d{4}-\d{5})$/

const plain = (code: string) => code.replaceAll('-', '')

const json = (body: object, headers: Record<string, string> = {}): Reply => ({
  headers: { 'content-type': 'application/json', ...headers },
  body: JSON.stringify(body),
})
