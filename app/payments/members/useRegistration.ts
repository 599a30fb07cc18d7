/*
 * Drives the registration form of a member through its two steps and ties together the form, the
 * upload of the agreement, the written application and the ownership of fields by name. Loading
 * fills the fields from the member and then from the stored application. Saving asks about
 * doubtful accounts, uploads the agreement if it's still due, and only then registers. The
 * application's PDF is recognized by being the same object in `fields.file` and `applicationFile`,
 * which decides whether it is compared with the fields and when it is removed.
 */
import { reactive, ref, shallowRef, watch } from 'vue'
import type { ClientBrief, CmsAgreementForm, CmsMember } from '@bridge/server'
import { $dialog, $toast, ask, emitPageEvent, useUnsaved } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { useForm, type ListRequest } from '@/shell/ui'
import { useBankCodes } from '../bank-codes'
import { readMembers } from '../cms-records'
import { mayReachBank } from '../demo-account'
import { useOwners } from '../owners'
import { applyAgreementToRegisterForm, differencesFrom } from './from-application'
import { hasEnded } from './member'
import { accountFaults, accountOf, contactOf, fieldsOf, type MemberFields } from './member-fields'
import { useAgreementUpload, type AgreementFields } from './useAgreementUpload'

interface Fields extends MemberFields, AgreementFields {
  recipient: ClientBrief | null
}
const silent = { silent: true }

/**
 * Registers a member in two steps: the agreement, then person and account. A member who has only an agreement is completed. A
 * registered member is read-only, except for a new agreement.
 */
export function useRegistration(member: CmsMember | undefined, registered: () => void) {
  const isExisting = !!member
  // An account number of spaces only counts as none, so such a member can still be completed.
  const isReadOnly = !!member && !!String(member.account_no ?? '').trim()
  const banks = useBankCodes()
  // A member who exists already has an agreement, so the form opens at the person and account.
  const step = ref<1 | 2>(isExisting ? 2 : 1)

  /** The written application, as stored or as just filled in. */
  const application = shallowRef<Partial<CmsAgreementForm> | null>(null)
  const isWriting = ref(false)
  /** The PDF of the application. It shows the member ID. */
  const applicationFile = shallowRef<File | null>(null)

  async function read(request: ListRequest): Promise<Fields> {
    const empty = { memberId: '', agreetype: '', file: null, recipient: null, ...fieldsOf({}) }
    // The bank codes are needed below to carry the application over into the fields.
    await banks.ready
    if (!member) return empty
    const { member_id: memberId, agreement_type, recipients } = member
    const agreetype = String(agreement_type ?? '')
    const recipient = recipients?.[0] ?? null
    return withApplication({ ...empty, memberId, agreetype, recipient, ...fieldsOf(member) }, request)
  }
  const hasApplicationFailed = ref(false)
  /** Adds what the stored application says. If it can't be read, the member is shown without it. */
  async function withApplication(fields: Fields, request: typeof silent): Promise<Fields> {
    const { memberId } = fields
    try {
      application.value = (await ask('GET /thebill/getAgreementForm', { memberId }, request)).data ?? null
      hasApplicationFailed.value = false
    } catch (error) {
      console.error('서면 동의서 조회 실패:', (error as Error).message)
      hasApplicationFailed.value = true
    }
    if (!application.value) return fields
    isWriting.value = true
    const written = applyAgreementToRegisterForm(fields, application.value, banks.codes.value)
    // For a registered member only the type of agreement follows the application; person and
    // account stay as they are stored.
    return { ...fields, agreetype: '1', ...(isReadOnly ? {} : written) }
  }
  async function readApplication() {
    isBusy.value = true
    const next = await withApplication({ ...fields }, silent)
    isBusy.value = false
    // With edits present, the result is laid over the fields and the form stays changed. Without
    // them it becomes the new starting point, so that loading alone doesn't count as an edit.
    if (form.isChanged) Object.assign(fields, next)
    else form.reset(next)
    owners.acceptNames()
  }

  const form = useForm({
    read,
    check: (fields: Fields) => (isReadOnly ? {} : accountFaults(fields)),
    async save(fields, request) {
      // While the question about a changed name is open, it isn't settled whose account this is,
      // so nothing is sent.
      if (owners.isAsking || !(await mayReachBank())) return false
      const doubts = [...differences(fields), ...(await findSharers(fields))]
      // The question comes before the upload, because an upload replaces the agreement on the
      // server. After a cancelled question nothing has changed there.
      if (!(await confirmAccount(fields, doubts)) || !(await agreement.upload())) return false
      const { memberId, accountNo, recipient } = fields
      const recipientIds = recipient ? [recipient.id] : []
      const sent = { memberId, ...contactOf(fields), ...accountOf(fields), recipientIds }
      return ask('POST /thebill/registerMember', sent, request).catch(async (error: unknown) => {
        // A conflict with a colleague's registration says more than the server's error and
        // replaces it. Without one, the original error goes on to the form.
        throw (await agreement.findConflict(memberId, accountNo)) ?? error
      })
    },
    failed: ['회원 등록 실패', '회원 등록 중 오류가 발생했습니다. 잠시 후 다시 시도해주세요.'],
    done({ data }) {
      emitPageEvent('refresh-cms-members')
      registered()
      const text = 'CMS 자동이체 회원이 등록되었습니다. 등록 상태가 확정될 때까지 "등록대기" 상태입니다.'
      void $dialog.alert('success', '회원 등록 완료', text)
      const { requested = 0, linked = 0, error } = data?.recipientLink ?? {}
      // The member is registered even if the client wasn't linked. With 1 requested and 0 linked
      // the warning follows; with 0 requested there is nothing to report.
      if (!requested || (!error && linked >= requested)) return
      const where = `회원 목록의 '주문서 연결'에서 다시 연결하세요.`
      $toast.warning('환자 연결 일부 실패', `${requested}명 중 ${linked}명만 연결됐습니다. ${where}`)
    },
  })
  const { fields } = form
  const agreement = useAgreementUpload(fields, { isExisting, isReadOnly, onIdTaken })
  const { isBusy } = agreement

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
  // A new registration also gives up its ID and agreement type when the name turns out to be
  // another person's. An existing member keeps both. `file` and `recipient` are emptied to null,
  // as their types require, and not to an empty string.
  const owners = useOwners(
    fields,
    { memberName: isExisting ? personal : [...personal, 'memberId', 'agreetype'] },
    { file: null, recipient: null },
  )
  // When the state becomes null or undefined, the names now in the fields become the ones that
  // later changes are compared with.
  watch(
    () => form.state,
    (state) => state ?? owners.acceptNames(),
  )

  /** Another person needs their own application. */
  async function onNameChange() {
    if (!(await owners.checkName('memberName')) || isExisting) return
    application.value = applicationFile.value = null
    isWriting.value = false
    step.value = 1
  }

  // Agreement

  function removeApplicationFile() {
    // A file the user chose themselves stays; only the PDF made from the application goes.
    if (fields.file === applicationFile.value) fields.file = applicationFile.value = null
  }
  /** Lets the user enter another ID. The application keeps its text, but needs a PDF with the new ID. */
  function onIdTaken() {
    // The file goes first: `closeApplication` clears the agreement type only if no file is left.
    removeApplicationFile()
    closeApplication()
    step.value = 1
  }
  async function uploadAndContinue() {
    // Worked out before the upload, which makes `isReady` true.
    const isNew = !!fields.file && !agreement.isReady.value
    // `save` asks this question for the others. A registered member's new agreement is stored
    // right here, so it's asked here.
    if (isNew && isReadOnly && !(await confirmAccount(fields, differences(fields)))) return
    if (!(await agreement.upload())) return
    // Nothing else of a registered member is stored here.
    if (isNew && isReadOnly) form.reset({ ...fields })
    step.value = 2
    if (isNew) void $dialog.alert('success', '동의서 업로드 완료', '다음 단계로 진행합니다.', { brief: true })
  }

  async function chooseType(type: string) {
    // The application is a written agreement, not a recording or an electronic signature.
    if (type !== '1') removeApplicationFile()
    fields.agreetype = type
    isWriting.value = false
    if (type === '1') await openApplication()
  }
  async function openApplication() {
    // The ID is checked before anything is written, because the PDF shows it. If it can't be used
    // and there is no file, the type is cleared as well.
    if (fields.memberId) isWriting.value = await agreement.checkId()
    else
      void $dialog.alert('warning', '회원 ID 필요', '서면 동의서를 작성하려면 회원 ID를 먼저 입력해주세요.')
    if (!isWriting.value && !fields.file) fields.agreetype = ''
  }
  function closeApplication() {
    isWriting.value = false
    if (!fields.file && !isExisting) fields.agreetype = ''
  }
  /** The application is stored under the member ID, which a colleague may have taken. */
  async function mayAttach(written: CmsAgreementForm): Promise<boolean> {
    if (isReadOnly) return true
    // Kept before the check: if the ID is taken, `onIdTaken` closes the application but leaves
    // this text for the next attempt.
    application.value = written
    return agreement.checkId()
  }
  function attachApplication(pdf: File, written: CmsAgreementForm) {
    application.value = written
    fields.file = applicationFile.value = pdf
    fields.agreetype = '1'
    if (!isReadOnly) {
      const next = applyAgreementToRegisterForm(fields, written, banks.codes.value)
      // Must come before the fields are overwritten. If the form says 김하늘 and the application 이바다,
      // the linked client belonged to 김하늘 and is dropped. With no name entered yet, the client
      // stays.
      if (fields.memberName && fields.memberName !== next.memberName) fields.recipient = null
      Object.assign(fields, next)
      // The name came from the application, so it must not raise the question whether this is the
      // same person.
      owners.acceptNames()
    }
    step.value = 1
    const text = '작성한 신청서가 PDF로 첨부되었습니다.\n"다음" 버튼을 눌러주세요.'
    void $dialog.alert('success', '서면 동의서 첨부 완료', text, { brief: true })
  }

  // Account

  /** Where the application differs from the fields. Other files can't be compared. */
  const differences = (fields: Fields) =>
    fields.file && fields.file !== applicationFile.value ? [] : differencesFrom(application.value, fields)
  /** Other members with the same account. */
  async function findSharers({ memberId, accountNo }: Fields): Promise<string[]> {
    // Left out are the member's own record and members for whom `hasEnded` holds.
    return (await readMembers())
      .filter((one) => one.member_id !== memberId && !hasEnded(one) && digitsOf(one.account_no) === accountNo)
      .map((one) => `${one.member_name}(${one.member_id}) 회원이 같은 계좌로 등록되어 있습니다.`)
  }
  /** Money could be withdrawn without consent, or twice from one account. */
  async function confirmAccount({ memberName, accountNo }: Fields, doubts: string[]): Promise<boolean> {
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
  // `reactive` unwraps the refs, so users of the result read `step` or `isBusy` without `.value`.
  return reactive({
    isExisting,
    isReadOnly,
    banks,
    step,
    form,
    onNameChange,
    uploading,
    isBusy,
    isAgreementReady: agreement.isReady,
    application,
    hasApplicationFailed,
    readApplication,
    isWriting,
    applicationFile,
    chooseType,
    openApplication,
    closeApplication,
    mayAttach,
    attachApplication,
    uploadAndContinue,
  })
}
