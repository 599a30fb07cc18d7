import type { VirtualAccountRecord } from '@bridge/server'
import { reactive, shallowRef, watch } from 'vue'
import {
  $dialog,
  $getErrorMessage,
  $globalState,
  ask,
  companyKey,
  fingerprintOf,
  latest,
  pendingWrites,
  refusalOf,
  todayInKorea,
} from '@/core'
import { digitsOf } from '@/core/text/digits'
import { useForm } from '@/shell/ui'
import { mayReachBank } from '../demo-account'
import { searchAccounts } from './find-accounts'
import {
  issueRequest,
  nameWithPhone,
  NEW_ACCOUNT,
  possibleDuplicates,
  validateForm,
  type IssueFields,
} from './issue-rules'
import { isAccountOf, isSameCustomer, numberOf, type AccountHolder } from './record'
import { sendOnce, type SentAccount } from './sending'

const KNOWN_PHONE = "계좌발급내역이 있는 연락처입니다.\n'내역불러오기' 버튼을 눌러 기존계좌\n사용가능합니다."

/** Refusals that are no errors, by code. */
const REFUSALS: Record<string, [title: string, text: string]> = {
  409: ['중복 발송 방지', '이전 요청이 처리 중입니다. 잠시 후 다시 시도해주세요.'],
  503: ['서버 사용량 초과', '서버 사용량이 많습니다. 잠시 후 다시 시도해주세요.'],
}

/** The order that an account is for. */
interface Order {
  orderId: number
  customer: AccountHolder
}

/** Sends a customer a new account, or an earlier one again. `sent` is called afterwards. */
export function useIssue(
  fields: IssueFields,
  sent: (fields: IssueFields, account: SentAccount) => unknown,
  order?: Order,
) {
  let account: SentAccount | undefined
  const form = useForm({
    fields,
    check: validateForm,
    save: issue,
    failed: ['오류', '가상계좌발송에 실패했습니다.\n1분 뒤에 다시 시도해주세요.'],
    done(fields) {
      void $dialog.alert('success', '완료', '가상계좌발송이 완료되었습니다.')
      // Before the dialog is closed: the order must record its payment in any case.
      sent(fields, account!)
    },
  })

  /** The account whose number is in the form. */
  const picked = shallowRef<VirtualAccountRecord | null>(null)
  async function choose(row: VirtualAccountRecord): Promise<void> {
    if (order && !isAccountOf(row, order.customer) && !(await confirmRecipient(row, order.customer))) return
    picked.value = row
    const { CUSNM, MOBILENO } = row
    const vano = numberOf(row) || NEW_ACCOUNT
    Object.assign(form.fields, { cusnm: CUSNM ?? '', mobile: MOBILENO ?? '', vano })
    // A running check of another phone number is outdated.
    void newest(Promise.resolve())
    setPhone('')
  }
  // Another name is another person, who must not pay into this account.
  watch(
    () => form.fields.cusnm,
    (name) => {
      if (!picked.value || name.trim() === picked.value.CUSNM?.trim()) return
      picked.value = null
      form.fields.vano = NEW_ACCOUNT
    },
    { flush: 'sync' },
  )

  // Earlier accounts of the phone number
  const phone = reactive({ note: '', knownAs: '' })
  const setPhone = (note: string, knownAs = '') => Object.assign(phone, { note, knownAs })
  const newest = latest()
  async function checkPhone(): Promise<void> {
    const { mobile, cusnm } = form.fields
    const { company } = $globalState
    const look = mobile.trim()
      ? ask('POST /virtualaccount/mobile_check', { mobile, company }, { silent: true })
      : Promise.resolve({ data: [] })
    try {
      const { data } = await newest(look)
      const named = data.find(({ CUSNM }) => cusnm.trim() && CUSNM?.trim() === cusnm.trim())
      if (data.length) setPhone(KNOWN_PHONE, (named ?? data[0]).CUSNM || mobile)
      else setPhone('')
    } catch (error) {
      setPhone(Number(refusalOf(error).code) === 400 ? '' : '서버오류가 발생했습니다.')
    }
  }

  /** Asks before the message goes to another person, such as a customer with the same name. */
  async function confirmRecipient(
    row: VirtualAccountRecord,
    { name, phone1 }: AccountHolder,
  ): Promise<boolean> {
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '주문 고객과 다른 사람입니다',
      text: `이 주문의 고객은 ${nameWithPhone({ CUSNM: name, MOBILENO: phone1 })}입니다.\n${nameWithPhone(row)} 고객에게 발송할까요?`,
      ok: '이 사람에게 발송',
      cancel: '취소',
      focus: 'cancel',
    })
    return answer === 'ok'
  }

  /** The account may belong to another customer with the same name, or have been reassigned. */
  async function confirmOwner(fields: IssueFields, request: { silent: true }): Promise<boolean> {
    if (fields.vano === NEW_ACCOUNT) return true
    const { thebill_id, company } = $globalState
    const { data } = await ask('POST /virtualaccount/getacc', { thebill_id, company }, request)
    const owner = data.use_list.find(({ acc }) => acc === fields.vano) ?? picked.value
    if (!owner || isSameCustomer(owner, { CUSNM: fields.cusnm, MOBILENO: fields.mobile })) return true
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '같은 사람이 맞습니까?',
      text: `${fields.vano} 계좌는 ${nameWithPhone(owner)} 고객의 계좌입니다.\n지금 보내려는 고객은 ${nameWithPhone({ CUSNM: fields.cusnm, MOBILENO: fields.mobile })}입니다.`,
      ok: '같은 사람입니다',
      other: '새 계좌로 발송',
      cancel: '취소',
      focus: 'cancel',
    })
    if (answer === 'other') form.fields.vano = fields.vano = NEW_ACCOUNT
    return answer !== null
  }

  async function issue(fields: IssueFields, request: { silent: true }): Promise<IssueFields | false> {
    if (!(await mayReachBank()) || !(await confirmOwner(fields, request))) return false
    const wanted = issueRequest(fields)
    const { cusnm, mobile } = wanted
    const subject = order?.orderId
    try {
      const read = async () => {
        const rows = await searchAccounts([cusnm, digitsOf(mobile)], request)
        // The result of an earlier attempt is listed now. It must not count as the response to the next one.
        if (possibleDuplicates(fields, rows, todayInKorea()).length) {
          const sent = [companyKey(), 'POST /virtualaccount/create', wanted, ...(subject ? [subject] : [])]
          pendingWrites.remove(fingerprintOf(...sent))
        }
        return rows
      }
      const send = () => ask('POST /virtualaccount/create', wanted, { ...request, subject })
      account = await sendOnce(fields, read, send, subject)
      if (!account) return false
    } catch (error) {
      const words = REFUSALS[String(refusalOf(error).code)]
      if (!words) throw error
      await $dialog.alert('warning', words[0], $getErrorMessage(error, words[1]))
      return false
    }
    return fields
  }

  return reactive({
    form,
    phone,
    choose,
    checkPhone,
    /** Also reports missing fields in a dialog. */
    async send(): Promise<void> {
      if ((await form.save()) || !Object.values(form.errors).length) return
      await $dialog.alert('warning', '입력 확인', '필수 항목을 모두 입력해주세요.')
    },
  })
}
export type Issue = ReturnType<typeof useIssue>
