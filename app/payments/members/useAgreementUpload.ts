/*
 * Decides whether a member ID may be used, uploads the agreement file under it, and afterwards
 * explains a registration that failed because a colleague was faster. `upload` runs the same ID
 * check as `checkId`, sends the file and records what was sent in `uploaded`; `isReady` compares
 * that record with the current fields. `ownIds` outlives the single calls, so a question that was
 * answered once isn't asked again. `findConflict` belongs after a failed registration and reads
 * the members once more.
 */
import { computed, ref, shallowRef } from 'vue'
import type { CmsMember } from '@bridge/server'
import { $dialog, ask, emitPageEvent, RefusedPayload, showFailure } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { readMembers } from '../cms-records'
import { mayReachBank } from '../demo-account'
import { fileSizeError, isValidMemberId } from './agreement-file'

export interface AgreementFields {
  memberId: string
  /** Empty until one is chosen. */
  agreetype: string
  file: File | null
}

interface Registration {
  isExisting: boolean
  isReadOnly: boolean
  /** A colleague has registered a member with this ID. */
  onIdTaken: () => void
}

const warn = (title: string, text: string) => void $dialog.alert('warning', title, text)
const findMember = async (id: string) => (await readMembers()).find(({ member_id }) => member_id === id)
const completedText = ({ member_name, member_id }: CmsMember) =>
  `그 사이 ${member_name}(${member_id}) 회원의 등록이 완료되었습니다. 목록에서 다시 열어 확인해주세요.`

/**
 * Uploads the agreement of a member. The server keeps one for each member ID, so an upload under a colleague's ID would replace
 * theirs: the ID is checked before every upload.
 */
export function useAgreementUpload(
  fields: AgreementFields,
  { isExisting, isReadOnly, onIdTaken }: Registration,
) {
  const isBusy = ref(false)
  const uploaded = shallowRef<AgreementFields | null>(null)
  // Without a file, only a member who already exists counts as ready. With one, all three values
  // must equal the last upload, so a change of `agreetype` alone makes the same file due again.
  const isReady = computed(() => {
    const { memberId, agreetype, file } = fields
    if (!file) return isExisting
    const last = uploaded.value
    return last?.memberId === memberId && last.agreetype === agreetype && last.file === file
  })

  /** IDs whose agreement was uploaded here, or may be replaced. */
  const ownIds = new Set<string>()
  async function mayUseId(): Promise<boolean> {
    const { memberId } = fields
    if (!isValidMemberId(memberId)) {
      const text = '회원 ID는 영문, 숫자, 점(.), 하이픈(-), 언더스코어(_)만 사용할 수 있습니다.'
      warn('회원 ID 형식 오류', text)
      return false
    }
    // The own record of a registered member has an account number, which the check below would
    // take for a colleague's registration.
    if (isReadOnly) return true
    const other = await findMember(memberId)
    if (isExisting) {
      if (!other?.account_no) return true
      warn('이미 등록된 회원', completedText(other))
      return false
    }
    if (other?.account_no) {
      onIdTaken()
      warn('이미 등록된 회원 ID', `${other.member_name}님이 쓰고 있는 회원 ID입니다. 다른 ID를 입력해주세요.`)
      return false
    }
    if (other && !ownIds.has(memberId)) {
      const answer = await $dialog.confirm({
        kind: 'warning',
        title: '이미 동의서가 있는 회원 ID',
        text: '회원 정보 없이 동의서만 등록된 ID입니다.\n같은 분이면 새 동의서로 바꾸고 계속 등록합니다.',
        ok: '동의서 바꾸기',
        focus: 'cancel',
      })
      if (answer !== 'ok') return false
      ownIds.add(memberId)
    }
    return true
  }
  async function checkId(): Promise<boolean> {
    isBusy.value = true
    try {
      return await mayUseId()
    } catch (error) {
      void showFailure(error, '회원 ID를 확인하지 못했습니다.')
      return false
    } finally {
      isBusy.value = false
    }
  }

  /** Returns whether the server has the chosen file. */
  async function upload(): Promise<boolean> {
    if (isReady.value) return true
    const { memberId, agreetype, file } = fields
    // `isBusy` is tested after the wait, and nothing is awaited between here and setting it, so
    // two quick calls can't both go on.
    if (!(await mayReachBank()) || isBusy.value) return false
    if (!memberId || !agreetype || !file) {
      warn('입력 확인', '회원 ID, 동의 유형, 파일을 모두 입력해주세요.')
      return false
    }
    const fault = fileSizeError(agreetype, file)
    if (fault) {
      warn(...fault)
      return false
    }
    isBusy.value = true
    try {
      if (!(await mayUseId())) return false
      // Noted before the request: if the server stores the agreement but the response is lost, a
      // second try finds an ID with only an agreement and must not ask about it.
      ownIds.add(memberId)
      await ask('POST /thebill/uploadAgreement', { memberId, agreetype, file }, { silent: true })
      // These are the values read before the waits. If a field was changed meanwhile, `isReady`
      // stays false.
      uploaded.value = { memberId, agreetype, file }
      emitPageEvent('refresh-cms-members')
      return true
    } catch (error) {
      const text = '동의서 업로드 중 오류가 발생했습니다. 잠시 후 다시 시도해주세요.'
      void showFailure(error, '동의서 업로드 실패', text)
      return false
    } finally {
      isBusy.value = false
    }
  }

  /** The error to show if a colleague registered the ID after the upload, which has replaced their member's agreement. */
  async function findConflict(memberId: string, accountNo: string): Promise<RefusedPayload | undefined> {
    // If the list can't be read, no conflict is reported and the caller keeps its own error.
    const other = await findMember(memberId).catch(() => undefined)
    // The same account means that this registration itself may have arrived, which is no conflict.
    // Only the stored number goes through `digitsOf`, so `accountNo` must already be in that form.
    if (!other?.account_no || digitsOf(other.account_no) === accountNo) return
    const name = `${other.member_name}(${memberId})`
    const replaced = `${name} 회원의 동의서가 여기서 올린 파일로 바뀌었으니, 그 회원을 열어 동의서를 다시 올려주세요.`
    if (isExisting)
      return new RefusedPayload([completedText(other), uploaded.value && replaced].filter(Boolean).join('\n'))
    onIdTaken()
    return new RefusedPayload(
      `그 사이 ${name} 회원이 같은 ID로 등록되었습니다. 다른 ID로 등록해주세요.\n${replaced}`,
    )
  }

  return { isBusy, isReady, checkId, upload, findConflict }
}
