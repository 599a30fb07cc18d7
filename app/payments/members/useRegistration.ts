import { computed, reactive, ref, shallowRef, watch } from 'vue'
import type { ClientBrief, CmsAgreementForm, CmsMember } from '@bridge/server'
import { $dialog, $toast, ask, emitPageEvent, RefusedPayload, showFailure, useUnsaved } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { useForm, type ListRequest } from '@/shell/ui'
import { useBankCodes } from '../bank-codes'
import { readMembers } from '../cms-records'
import { mayReachBank } from '../demo-account'
import { useOwners } from '../owners'
import { isValidMemberId, tooLargeFile } from './agreement-file'
import { applyAgreementToRegisterForm, differencesFrom } from './from-application'
import { hasEnded } from './member'
import { accountFaults, accountOf, contactOf, fieldsOf, type MemberFields } from './member-fields'

interface Fields extends MemberFields {
  memberId: string
  /** '' as long as none is chosen. */
  agreetype: string
  file: File | null
  recipient: ClientBrief | null
}
const silent = { silent: true }
const warn = (title: string, text: string) => void $dialog.alert('warning', title, text)

const stored = () => emitPageEvent('refresh-cms-members')

/**
 * The proof that somebody has agreed, then who it is and which account. A member who has handed in no more than the proof is
 * completed, any other one is only looked at, but for a new proof.
 */
export function useRegistration(member: CmsMember | undefined, registered: () => void) {
  const isExisting = !!member
  const isReadOnly = !!member && !!String(member.account_no ?? '').trim()
  const banks = useBankCodes()
  const step = ref<1 | 2>(isExisting ? 2 : 1)

  /** What is known of the application: as it is stored, or as it has just been filled in. */
  const application = shallowRef<Partial<CmsAgreementForm> | null>(null)
  const isWriting = ref(false)
  /** The file that was made of it; the member's number stands on it. */
  const madeFile = shallowRef<File | null>(null)

  async function read(request: ListRequest): Promise<Fields> {
    const empty = { memberId: '', agreetype: '', file: null, recipient: null, ...fieldsOf({}) }
    await banks.ready
    if (!member) return empty
    const { member_id: memberId, agreement_type, recipients } = member
    const agreetype = String(agreement_type ?? '')
    const recipient = recipients?.[0] ?? null
    return withApplication({ ...empty, memberId, agreetype, recipient, ...fieldsOf(member) }, request)
  }
  const isApplicationMissing = ref(false)
  /** With what is stored of the member's application. Where that can't be read, the member is shown without it. */
  async function withApplication(fields: Fields, request: typeof silent): Promise<Fields> {
    const { memberId } = fields
    try {
      application.value = (await ask('GET /thebill/getAgreementForm', { memberId }, request)).data ?? null
      isApplicationMissing.value = false
    } catch (error) {
      console.error('서면 동의서 조회 실패:', (error as Error).message)
      isApplicationMissing.value = true
    }
    if (!application.value) return fields
    isWriting.value = true
    const written = applyAgreementToRegisterForm(fields, application.value, banks.codes.value)
    return { ...fields, agreetype: '1', ...(isReadOnly ? {} : written) }
  }
  async function readApplication() {
    isBusy.value = true
    const next = await withApplication({ ...fields }, silent)
    isBusy.value = false
    if (form.isChanged) Object.assign(fields, next)
    else form.reset(next)
    owners.settle()
  }

  const form = useForm({
    read,
    check: (fields: Fields) => (isReadOnly ? {} : accountFaults(fields)),
    async save(fields, request) {
      if (owners.isAsking || !(await mayReachBank())) return false
      const doubts = [...differences(fields), ...(await sharers(fields))]
      if (!(await isMeant(fields, doubts)) || !(await upload())) return false
      const recipientIds = fields.recipient ? [fields.recipient.id] : []
      const sent = { memberId: fields.memberId, ...contactOf(fields), ...accountOf(fields), recipientIds }
      return ask('POST /thebill/registerMember', sent, request).catch(async (error: unknown) => {
        throw (await takenMeanwhile(fields)) ?? error
      })
    },
    failed: ['회원 등록 실패', '회원 등록 중 오류가 발생했습니다. 잠시 후 다시 시도해주세요.'],
    done({ data }) {
      stored()
      registered()
      const text = 'CMS 자동이체 회원이 등록되었습니다. 등록 상태가 확정될 때까지 "등록대기" 상태입니다.'
      void $dialog.alert('success', '회원 등록 완료', text)
      const { requested = 0, linked = 0, error } = data?.recipientLink ?? {}
      if (!requested || (!error && linked >= requested)) return
      const where = `회원 목록의 '주문서 연결'에서 다시 연결하세요.`
      $toast.warning('환자 연결 일부 실패', `${requested}명 중 ${linked}명만 연결됐습니다. ${where}`)
    },
  })
  const { fields } = form

  const personal = [
    'bankCd',
    'accountNo',
    'accountName',
    'idNo',
    'hpNo',
    'email',
    'recipient',
    'file',
  ] as const
  const owners = useOwners(
    fields,
    { memberName: isExisting ? personal : [...personal, 'memberId', 'agreetype'] },
    { file: null, recipient: null },
  )
  watch(
    () => form.state,
    (state) => state ?? owners.settle(),
  )

  /** Somebody else begins with an application of his own. */
  async function renamed() {
    if (!(await owners.left('memberName')) || isExisting) return
    application.value = madeFile.value = null
    isWriting.value = false
    step.value = 1
  }

  // The proof

  /** What the server has of this opening. */
  const uploaded = shallowRef<Pick<Fields, 'memberId' | 'agreetype' | 'file'> | null>(null)
  const isUploaded = () =>
    (['memberId', 'agreetype', 'file'] as const).every((name) => uploaded.value?.[name] === fields[name])
  const isAgreementReady = computed(() => (fields.file ? isUploaded() : isExisting))
  /** The server is asked about the number, or gets the file. */
  const isBusy = ref(false)

  const memberNow = async (memberId: string) =>
    (await readMembers()).find(({ member_id }) => member_id === memberId)
  /** The member was opened without an account, and a colleague has registered one meanwhile. */
  const completed = ({ member_name, member_id }: CmsMember) =>
    `그 사이 ${member_name}(${member_id}) 회원의 등록이 완료되었습니다. 목록에서 다시 열어 확인해주세요.`

  /** Numbers whose agreement comes from here, or may be replaced. */
  const ours = new Set<string>()
  /** Under another member's number an agreement would take the place of his. Colleagues register, too: it is asked each time. */
  async function mayTakeId(): Promise<boolean> {
    const { memberId } = fields
    if (!isValidMemberId(memberId)) {
      const text = '회원 ID는 영문, 숫자, 점(.), 하이픈(-), 언더스코어(_)만 사용할 수 있습니다.'
      warn('회원 ID 형식 오류', text)
      return false
    }
    if (isReadOnly) return true
    const other = await memberNow(memberId)
    if (isExisting) {
      if (!other?.account_no) return true
      warn('이미 등록된 회원', completed(other))
      return false
    }
    if (other?.account_no) {
      leaveId()
      warn('이미 등록된 회원 ID', `${other.member_name}님이 쓰고 있는 회원 ID입니다. 다른 ID를 입력해주세요.`)
      return false
    }
    if (other && !ours.has(memberId)) {
      const answer = await $dialog.confirm({
        kind: 'warning',
        title: '이미 동의서가 있는 회원 ID',
        text: '회원 정보 없이 동의서만 등록된 ID입니다.\n같은 분이면 새 동의서로 바꾸고 계속 등록합니다.',
        ok: '동의서 바꾸기',
        focus: 'cancel',
      })
      if (answer !== 'ok') return false
      ours.add(memberId)
    }
    return true
  }
  /** Another number can be typed. It stands on a made application, which is made anew with what was written. */
  function leaveId() {
    if (fields.file === madeFile.value) fields.file = madeFile.value = null
    onAgreementClose()
    step.value = 1
  }
  /** A colleague was faster by a moment: his member's agreement is now the one from here. */
  async function takenMeanwhile({ memberId, accountNo }: Fields): Promise<RefusedPayload | undefined> {
    const other = await memberNow(memberId).catch(() => undefined)
    if (!other?.account_no || digitsOf(other.account_no) === accountNo) return
    const name = `${other.member_name}(${memberId})`
    const replaced = `${name} 회원의 동의서가 여기서 올린 파일로 바뀌었으니, 그 회원을 열어 동의서를 다시 올려주세요.`
    if (isExisting)
      return new RefusedPayload([completed(other), uploaded.value && replaced].filter(Boolean).join('\n'))
    leaveId()
    return new RefusedPayload(
      `그 사이 ${name} 회원이 같은 ID로 등록되었습니다. 다른 ID로 등록해주세요.\n${replaced}`,
    )
  }

  /** Answers whether the server has the chosen file. */
  async function upload(): Promise<boolean> {
    const { memberId, agreetype, file } = fields
    if (file ? isUploaded() : isExisting) return true
    if (!(await mayReachBank())) return false
    if (isBusy.value) return false
    if (!memberId || !agreetype || !file) {
      warn('입력 확인', '회원 ID, 동의 유형, 파일을 모두 입력해주세요.')
      return false
    }
    const fault = tooLargeFile(agreetype, file)
    if (fault) {
      warn(...fault)
      return false
    }
    isBusy.value = true
    try {
      if (!(await mayTakeId())) return false
      ours.add(memberId)
      await ask('POST /thebill/uploadAgreement', { memberId, agreetype, file }, silent)
      uploaded.value = { memberId, agreetype, file }
      // Of somebody who is only looked at, nothing else is stored.
      if (isReadOnly) form.reset({ ...fields })
      stored()
      return true
    } catch (error) {
      const text = '동의서 업로드 중 오류가 발생했습니다. 잠시 후 다시 시도해주세요.'
      void showFailure(error, '동의서 업로드 실패', text)
      return false
    } finally {
      isBusy.value = false
    }
  }
  async function uploadAgreementAndNext() {
    const isNew = !!fields.file && !isUploaded()
    if (isNew && isReadOnly && !(await isMeant(fields, differences(fields)))) return
    if (!(await upload())) return
    step.value = 2
    if (isNew) void $dialog.alert('success', '동의서 업로드 완료', '다음 단계로 진행합니다.', { brief: true })
  }

  async function chooseType(type: string) {
    // A made application proves nothing but a written agreement.
    if (type !== '1' && fields.file === madeFile.value) fields.file = madeFile.value = null
    fields.agreetype = type
    isWriting.value = false
    if (type === '1') await write()
  }
  async function checkId(): Promise<boolean> {
    isBusy.value = true
    try {
      return await mayTakeId()
    } catch (error) {
      void showFailure(error, '회원 ID를 확인하지 못했습니다.')
      return false
    } finally {
      isBusy.value = false
    }
  }
  /** Opens the application. Its member's number stands on it. */
  async function write() {
    if (!fields.memberId) warn('회원 ID 필요', '서면 동의서를 작성하려면 회원 ID를 먼저 입력해주세요.')
    else isWriting.value = await checkId()
    if (!isWriting.value && !fields.file) fields.agreetype = ''
  }
  function onAgreementClose() {
    isWriting.value = false
    if (!fields.file && !isExisting) fields.agreetype = ''
  }
  /** What is written is stored under the member's number. */
  async function mayAttach(written: CmsAgreementForm): Promise<boolean> {
    if (isReadOnly) return true
    application.value = written
    return checkId()
  }
  function onAgreementComplete(pdf: File, written: CmsAgreementForm) {
    application.value = written
    fields.file = madeFile.value = pdf
    fields.agreetype = '1'
    if (!isReadOnly) {
      const next = applyAgreementToRegisterForm(fields, written, banks.codes.value)
      if (fields.memberName && fields.memberName !== next.memberName) fields.recipient = null
      Object.assign(fields, next)
      owners.settle()
    }
    step.value = 1
    const text = '작성한 신청서가 PDF로 첨부되었습니다.\n"다음" 버튼을 눌러주세요.'
    void $dialog.alert('success', '서면 동의서 첨부 완료', text, { brief: true })
  }

  // The member

  /** What the application says otherwise; nothing where the proof is another file. */
  const differences = (fields: Fields) =>
    fields.file && fields.file !== madeFile.value ? [] : differencesFrom(application.value, fields)
  /** Whom else the account belongs to. */
  async function sharers({ memberId, accountNo }: Fields): Promise<string[]> {
    return (await readMembers())
      .filter((one) => one.member_id !== memberId && !hasEnded(one) && digitsOf(one.account_no) === accountNo)
      .map((one) => `${one.member_name}(${one.member_id}) 회원이 같은 계좌로 등록되어 있습니다.`)
  }
  /** Nobody is drawn from who has not agreed to it, nor twice under two numbers, unless the user knows. */
  async function isMeant({ memberName, accountNo }: Fields, doubts: string[]): Promise<boolean> {
    if (!doubts.length) return true
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '계좌를 확인해주세요',
      text: [`${memberName} · ${accountNo}`, ...doubts].join('\n'),
      ok: '그대로 등록',
      focus: 'cancel',
    })
    return answer === 'ok'
  }

  const uploading = useUnsaved({ isSaving: () => isBusy.value })
  return reactive({
    isExisting,
    isReadOnly,
    banks,
    step,
    form,
    renamed,
    uploading,
    isBusy,
    isAgreementReady,
    application,
    isApplicationMissing,
    readApplication,
    isWriting,
    madeFile,
    chooseType,
    write,
    onAgreementClose,
    mayAttach,
    onAgreementComplete,
    uploadAgreementAndNext,
  })
}
