/*
 * Runs the form and the actions for a company's service connections. The chosen `type` and
 * `isAddingAccount` decide which record the form shows and whether saving updates a connection,
 * registers one or adds an account. The form reads the stored record again by itself, apart from
 * the list in `connections`. After a change the list has to be renewed before `choose` refills the
 * form, because `choose` takes its values from the list; `updated` then informs the caller.
 */
import type { ServiceConnection } from '@bridge/server'
import { computed, ref, watch } from 'vue'
import {
  $dialog,
  $globalState,
  ask,
  dialogParagraph,
  dialogSection,
  dialogTable,
  RefusedPayload,
  showFailure,
} from '@/core'
import { digitsOf } from '@/core/text/digits'
import { openWindow } from '@/core/page/open-window'
import { relayAccount } from '@/documents'
import { useForm, useQuery } from '@/shell/ui'
import { errorsOf, fieldsOf, LABELS, SERVICES, SERVICE_TYPES, type ServiceType } from './service'

const silent = { silent: true }
const ALREADY_MEMBER =
  '이미 바로빌에 가입된 사업자입니다.\n아래 서비스 목록에서 바로빌의 "연결 확인"을 누르면 연결됩니다.'
/**
 * Without a number this is empty text, which the callers below treat as "can't be checked".
 */
const ownNumber = () => String($globalState.company_bnum ?? '').trim()

/** The company's connections to external services, one for each service. */
export function useServices(updated: () => void) {
  const connections = useQuery(
    async (request) => (await ask('GET /getApiList', {}, request)).data,
    '연결된 서비스를 불러오지 못했습니다.',
  )
  const recordOf = (type: ServiceType | '') => connections.data?.find(({ apiType }) => apiType === type)

  const type = ref<ServiceType | ''>('')
  /** The form adds an account to the bank-log service. */
  const isAddingAccount = ref(false)
  // Empty while an account is added, although Barobill is connected then. This makes the password
  // required again.
  const stored = computed(() => (isAddingAccount.value ? undefined : recordOf(type.value)))

  /** The id of the connection that the next save updates. */
  let storedId: number | undefined
  const form = useForm({
    fields: fieldsOf(''),
    // Gives the stored values, null if there is no connection, and undefined if the list still has
    // one that the server no longer returns.
    read: async (request) => {
      if (isAddingAccount.value) return null
      const { data } = await ask('GET /getApiList', {}, request)
      const now = data.find(({ apiType }) => apiType === type.value)
      // Decides what `save` does: with an id it updates that connection, without one it registers
      // a new one.
      storedId = now?.id
      if (now) return fieldsOf(type.value, now)
      return stored.value ? undefined : null
    },
    labels: LABELS,
    check: (fields) => errorsOf(type.value, fields, Boolean(stored.value)),
    save: async (fields, request) => {
      const apiType = type.value
      if (!apiType) return false
      if (isAddingAccount.value) return addAccount()
      // An empty password must not replace the stored one.
      const typed = SERVICES[apiType].fields.filter((name) => name !== 'barobillPWD' || fields[name])
      // Sends the fields of the chosen service alone. The form also holds those of the other
      // services, as empty text.
      const own = Object.fromEntries(typed.map((name) => [name, fields[name]]))
      const connection = { apiType, ...own }
      if (storedId) await ask('PUT /updateApi/:id', { id: storedId, ...connection }, request)
      else {
        // Joining comes first. If it fails, the error ends the save and no connection is
        // registered for a company that could not join.
        if (apiType === 'barobill') await joinBarobill()
        await ask('POST /registerApi', connection, request)
      }
      // The list has not been renewed yet, so `stored` still tells an edit from a new connection.
      return stored.value ? '서비스가 수정되었습니다.' : '서비스가 연결되었습니다.'
    },
    saved: (text) => [isAddingAccount.value ? '계정 추가 완료' : '성공', text],
    failed: ['오류', '서비스 저장 중 오류가 발생했습니다.'],
    done: async () => {
      await connections.renew()
      choose(type.value)
      updated()
    },
  })
  const { fields } = form

  // Shows a service with its values from the list and ends adding an account. It does not ask
  // about unsaved input; `selectService` does that first.
  function choose(chosen: ServiceType | ''): void {
    isAddingAccount.value = false
    type.value = chosen
    form.reset(fieldsOf(chosen, recordOf(chosen)))
  }
  async function selectService(chosen: ServiceType | ''): Promise<void> {
    if (await form.mayClose()) choose(chosen)
  }
  // Opens the first connection once the list is there. A service that is already chosen stays, so
  // renewing the list does not move the user elsewhere.
  watch(
    () => connections.data?.[0],
    (first) => first && !type.value && choose(first.apiType),
  )

  const joinBarobill = () =>
    ask(
      'POST /barobill/RegistCorp',
      {
        corpNum: fields.barobillCorpNum,
        corpName: fields.barobillCorpName,
        ceoName: fields.barobillCEOName,
        bizType: fields.barobillBizType,
        bizClass: fields.barobillBizClass,
        addr1: fields.barobillAddr1,
        memberName: fields.barobillMemberName,
        id: fields.barobillID,
        pwd: fields.barobillPWD,
        tel: fields.barobillTEL,
        email: fields.barobillEmail,
      },
      silent,
    ).catch(async (error: unknown) => {
      // A refusal may just mean that the company joined earlier. Then the hint about the
      // connection check replaces the error; otherwise the original error is passed on.
      throw (await isOwnFirmMember()) ? new RefusedPayload(ALREADY_MEMBER) : error
    })

  /** An earlier attempt may have joined without storing the connection. */
  async function isOwnFirmMember(): Promise<boolean> {
    const corpNum = ownNumber()
    // Compares digits only, so a number typed with hyphens equals the same one without. For
    // another company's number the hint would lead nowhere, as the connection check uses the own
    // number.
    if (digitsOf(corpNum) !== digitsOf(fields.barobillCorpNum)) return false
    const reply = await ask(
      'POST /barobill/CheckCorpIsMember',
      { corpNum, checkCorpNum: corpNum },
      silent,
    ).catch(() => null)
    // A failed look-up counts as "not a member", so the user sees the first error and not this
    // one.
    return reply?.isMember ?? false
  }

  async function startAddingAccount(): Promise<void> {
    if (!(await form.mayClose())) return
    // Takes over the company's data but not the id, name and password, which belong to the new
    // account. Without a connection all of them start empty.
    const { barobillCorpNum, barobillCorpName, barobillCEOName, barobillBizType, barobillBizClass } =
      recordOf('barobill') ?? {}
    type.value = 'barobill'
    // From here on `read` returns null and `save` adds an account instead of touching the stored
    // connection.
    isAddingAccount.value = true
    const firm = { barobillCorpNum, barobillCorpName, barobillCEOName, barobillBizType, barobillBizClass }
    form.reset(fieldsOf('barobill', firm))
  }
  // Reports a failure itself and returns false, so the form gets no success text.
  async function addAccount(): Promise<string | false> {
    try {
      await ask(
        'POST /barobill/AddUserToCorp',
        {
          corpNum: fields.barobillCorpNum,
          memberName: fields.barobillMemberName,
          id: fields.barobillID,
          pwd: fields.barobillPWD,
          tel: fields.barobillTEL,
          hp: '',
          email: fields.barobillEmail,
          grade: 2,
        },
        silent,
      )
      return '새로운 계정이 성공적으로 추가되었습니다.'
    } catch (error) {
      await showFailure(error, '계정 추가 실패', '계정 추가 중 오류가 발생했습니다.')
      return false
    }
  }

  async function disconnect({ id, apiType }: ServiceConnection): Promise<void> {
    const text = '정말로 이 서비스 연결을 해제하시겠습니까?'
    const look = { kind: 'warning', title: '서비스 연결 해제', text, ok: '해제', danger: true } as const
    if ((await $dialog.confirm(look)) !== 'ok') return
    try {
      await ask('DELETE /deleteApi/:id', { id }, silent)
    } catch (error) {
      // Leaves the list and the form as they were, since the connection still exists.
      return showFailure(error, '오류', '서비스 삭제 중 오류가 발생했습니다.')
    }
    await connections.renew()
    // Clears the form if it shows the removed service; input for another service is kept.
    if (type.value === apiType) choose('')
    updated()
    await $dialog.alert('success', '성공', '서비스 연결이 해제되었습니다.')
  }

  const checking = ref<ServiceType | null>(null)
  /** Tests a connection with the company's business number. `work` returns a function that shows the result. */
  async function test(
    service: ServiceType,
    work: (corpNum: string) => Promise<() => Promise<void>>,
  ): Promise<void> {
    // One check at a time, whichever service it is for.
    if (checking.value) return
    const number = ownNumber()
    if (!number)
      return $dialog.alert('warning', '연결 확인 불가', '사업자번호가 없어 연결 확인을 할 수 없습니다.')
    checking.value = service
    // Success and failure both become a function that shows the result. That way the busy mark can
    // be removed first and does not last until the user closes the dialog.
    const tell = await work(number).catch(
      (error) => () => showFailure(error, '연결 확인 실패', '연결 확인 중 오류가 발생했습니다.'),
    )
    checking.value = null
    await tell()
  }
  const checkPopbill = () =>
    test('popbill', async (corpNum) => {
      await ask('POST /popbill/checkConnection', { corpNum }, silent)
      const text = '해당 사업자번호는 팝빌 연동회원으로 등록되어 있습니다.'
      return () => $dialog.alert('success', '연결 확인 완료', text)
    })

  /** If the company is a member without a stored connection, this also stores one. */
  const checkBarobill = () =>
    test('barobill', async (corpNum) => {
      const own = { corpNum, checkCorpNum: corpNum }
      const { isMember, message } = await ask('POST /barobill/CheckCorpIsMember', own, silent)
      // Not being a member is an answer and not an error, so it has its own dialog with the
      // server's message, if there is one.
      if (!isMember) {
        const text = message || '해당 사업자번호는 바로빌에 가입되어 있지 않습니다.'
        return () => $dialog.alert('error', '연결 확인 실패', text)
      }
      const reply = await ask('POST /barobill/GetCorpMemberContacts', own, silent)
      const contacts = reply.contacts ?? []
      // A colleague may have connected it with another account.
      await connections.renew()
      // If the list could not be read, nothing is stored, because a connection might exist
      // already.
      if (connections.data && !recordOf('barobill')) {
        const text = (value: unknown) => String(value ?? '')
        // The login, phone and email come from the first contact, the company's data from the
        // global state. Missing values are sent as empty text.
        await ask(
          'POST /barobill/saveBarobillConnection',
          {
            billId: text(contacts[0]?.ID),
            companyNm: text($globalState.company),
            businessNo: corpNum,
            ceoNm: text($globalState.company_ceo_name),
            companyType: text($globalState.company_type),
            industry: text($globalState.company_industry),
            address: text($globalState.company_address),
            tel: text(contacts[0]?.TEL),
            memberName: text(contacts[0]?.ContactName),
            email: text(contacts[0]?.Email),
          },
          silent,
        )
        await connections.renew()
        // Refills the form with the new connection unless the user has typed something, which
        // would be lost.
        if (type.value === 'barobill' && !form.isChanged) choose('barobill')
        updated()
      }
      const rows = contacts.map(({ ID, ContactName, Email }) => [ID || '-', ContactName || '-', Email || '-'])
      // The server's count is preferred; without it, the contacts received are counted.
      const title = `등록된 계정 목록 (${reply.count ?? contacts.length}건)`
      const table = rows.length
        ? dialogSection(title, dialogTable(rows, ['아이디', '담당자명', '이메일']))
        : ''
      const html = dialogParagraph('해당 사업자번호는 바로빌에 가입되어 있습니다.') + table
      return () => $dialog.alert('success', '연결 확인 완료', undefined, { html })
    })

  async function openDocumentBox(): Promise<void> {
    if (!ownNumber())
      return $dialog.alert('warning', '문서함 열기 불가', '사업자번호가 없어 문서함을 열 수 없습니다.')
    try {
      const { url } = await ask('GET /popbill/taxinvoice/getURL', { Togo: 'SBOX', ...relayAccount() }, silent)
      if (!url) return await $dialog.alert('error', '문서함 열기 실패', '문서함 URL을 가져올 수 없습니다.')
      await openWindow(url, 'taxInvoiceDocBoxPopup', 1200)
    } catch (error) {
      await showFailure(error, '문서함 열기 실패', '세금계산서 문서함을 열 수 없습니다.')
    }
  }

  const rows = computed(() =>
    SERVICE_TYPES.map((service) => {
      const record = recordOf(service)
      // `loginId` is read through the service's own id field, for example `thebillId` for thebill.
      // It is undefined for a service that is not connected.
      return { type: service, ...SERVICES[service], record, loginId: record?.[SERVICES[service].id] }
    }),
  )
  return {
    connections,
    rows,
    type,
    stored,
    isAddingAccount,
    form,
    selectService,
    startAddingAccount,
    disconnect,
    checking,
    checkPopbill,
    checkBarobill,
    openDocumentBox,
    recordOf,
  }
}
