import { readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { appFolder } from '../../../paths'
import { redirect, startSite, type Reply, type Site } from '../site'
import { devices, diseases, doctors, prescriptions, products } from './records'

/** What a page of the portal sent to the server. */
interface ReceivedClaim {
  kind: 'diabetes' | 'assistive'
  /** The same for every save of one claim. */
  draft: string
  /** The certificate that was signed in. */
  account: string
  fields: Record<string, string | boolean>
  products: Record<string, string | boolean>[]
  documents: Record<string, string>[]
  files: { name: string; size: number; button?: string }[]
}

/**
 * How an answer goes wrong: with another content, such as a message to `say`, without any usable answer, with the work
 * done and the answer lost, because the session has ended, because none ever comes, or in a page that freezes.
 */
type Trouble = Record<string, string> | 'broken' | 'lost' | 'expired' | 'silent' | 'frozen'

export interface LookAlikePortal extends Site {
  /** What the program's setting "portal" must say. */
  origin: string
  /** Milliseconds that every answer takes; scripts and styles come from the browser's store. */
  answerTime: number
  /** Milliseconds during which at least one answer was due. */
  waited(): number
  certificates: { name: string; password: string }[]
  certificateWindow: 'popup' | 'frame'
  certificateDelay: number
  /** Text of a maintenance notice in place of the start page. */
  maintenance: string
  largestFile: number
  /** Faults by the name of the request: "index", "save", "send", "patient", "upload" ... */
  trouble: Record<string, Trouble | undefined>
  /** What it says after work that it has done. */
  words: { save: string; send: string }
  /** Ids of fields that the claim screens do not have today. */
  missingFields: string[]
  signIns: string[]
  saved: ReceivedClaim[]
  sent: ReceivedClaim[]
  /** Ends every session, as after a long pause. */
  expireSessions(): void
  /** Somebody signs in by hand, in the same browser. */
  signInByHand(name: string): void
}

const types: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' }
const demoPassword = 'demo-only'

/** A look-alike of the insurer's care portal, for tests and for watching a claim being filled in. */
export async function startPortal(port = 0): Promise<LookAlikePortal> {
  const sessions = new Map<string, { account: string }>()
  /** Claims that were saved and not sent yet. */
  const drafts = new Map<string, ReceivedClaim>()
  const pages = join(appFolder(), 'main/automation/testing/portal/pages')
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

  function answer(action: string, data: any, key: string): Reply | Promise<Reply> {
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

  function work(action: string, data: any, { account }: { account: string }): object {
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
          doctors: [...doctors, ownDoctor(data.license)].filter(
            ({ license, name }) => license === data.license && (name !== OWN_DOCTOR || name === data.name),
          ),
        }
      case 'diseases':
        return { diseases: diseases.filter(({ code }) => code.startsWith(data.code)) }
      case 'products':
        return {
          products: [...products, ...soldByBarcode(data.code)].filter(({ code }) =>
            plain(code).includes(plain(data.code ?? '')),
          ),
        }
      case 'device':
        return { row: devices[data.code] }
      case 'prescription':
        return prescriptions[data.number] || isOwnPrescription.test(data.number)
          ? { fields: prescriptions[data.number] ?? {} }
          : { say: '해당 문서번호가 없습니다.' }
      case 'upload':
        return data.size > portal.largestFile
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

  const portal: LookAlikePortal = Object.assign(site, {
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
/** Sensors are no second claim for the days of strips. */
const periodOf = ({ fields }: ReceivedClaim) =>
  fields.cal_buy_dt_input &&
  [patientOf(fields), fields.cal_buy_dt_input, fields.chk_bcbnf_recv_cond_type3_input_0].join(' ')

/** The demonstration's own articles, by barcode or insurance code; its sensors stand in the list that has no search. */
function soldByBarcode(code = '') {
  if (!code) return ['DM0006', 'DM0007'].map((code) => ({ name: '연속혈당측정용 전극', code }))
  return /^(88\d{11}|DM\d{4})$/.test(code) ? [{ name: '혈당측정검사지', code }] : []
}

/** Prescribes the demonstration's devices, under any number. */
const OWN_DOCTOR = '윤해솔'
const ownDoctor = (license: string) => ({ name: OWN_DOCTOR, license, specialist: '' })

/** Prescriptions of the demonstration's patients: known, with nothing to add to what their claims say. */
const isOwnPrescription = /^(제\d{4}-\d{5}호|\d{4}-\d{5})$/

const plain = (code: string) => code.replaceAll('-', '')

const json = (body: object, headers: Record<string, string> = {}): Reply => ({
  headers: { 'content-type': 'application/json', ...headers },
  body: JSON.stringify(body),
})
