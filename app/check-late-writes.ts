import { defineComponent, onMounted, onUnmounted } from 'vue'
import {
  $dialog,
  $format,
  ask,
  dialogInfoBox,
  dialogParagraph,
  emitPageEvent,
  entryOfDeposit,
  entryOfPayment,
  escapeHtml,
  lateWrites,
  markOfEntry,
  showFailure,
  type HttpError,
  type LateWrite,
  type ListEntry,
} from '@/core'
import { dayOf } from '@/core/text/days'

/** After this time the server has executed a late request, or lost it. */
const WAIT_MS = 3 * 60_000
/** Differences found later have other causes. */
const MAX_AGE_MS = 3 * 24 * 60 * 60_000

type Entries = Extract<LateWrite, { kind: 'entries' }>
type StoredEntry = ListEntry & { key: number }
interface List {
  read(orderId: number): Promise<StoredEntry[]>
  remove(key: number): Promise<unknown>
}

const silent = { silent: true }
const lists: Record<Entries['list'], List> = {
  rental: {
    async read(orderId) {
      const { data } = await ask('GET /getRentalHistory/:orderId', { orderId }, silent)
      return data.map(({ num, date, created_at, payment_type, payment_amount, memo }) => ({
        key: num,
        day: date || created_at,
        kind: payment_type,
        amount: payment_amount,
        memo,
      }))
    },
    remove: (num) => ask('DELETE /deleteRentalHistory/:num', { num }, silent),
  },
  order: {
    async read(orderId) {
      const { data } = await ask('GET /getPaymentHistory/:orderId', { orderId }, silent)
      return data.map((payment) => ({ key: payment.id, ...entryOfPayment(payment) }))
    },
    remove: (id) => ask('DELETE /deletePaymentHistory/:id', { id }, silent),
  },
  ledger: {
    async read() {
      const { data } = await ask('GET /payment/getDeposits', {}, silent)
      return (data ?? []).map((entry) => ({ key: entry.num, ...entryOfDeposit(entry) }))
    },
    remove: (num) => ask('DELETE /payment/deleteDeposit/:num', { num }, silent),
  },
}

/** Entries with the sent content, if there are more than were sent. `surplus`: the newest of them. */
async function findDoubled({ list, orderId, marks, before }: Entries) {
  const entries = (await lists[list].read(orderId))
    .filter(({ key }) => !before.includes(key))
    .sort((one, other) => one.key - other.key)
  const doubled = [...new Set(marks)].flatMap((mark) => {
    const equal = entries.filter((entry) => markOfEntry(entry) === mark)
    const sent = marks.filter((one) => one === mark).length
    return equal.length > sent ? [{ equal, surplus: equal.slice(sent) }] : []
  })
  return { equal: doubled.flatMap((one) => one.equal), surplus: doubled.flatMap((one) => one.surplus) }
}

const textOf = ({ day, kind, amount, memo }: ListEntry) =>
  [dayOf(day), kind, $format.won(amount), memo].filter(Boolean).join(' · ')

/** Both functions return whether the user was asked. */
async function checkEntries(write: Entries): Promise<boolean> {
  const { equal, surplus } = await findDoubled(write)
  if (!surplus.length) return false
  const subject = write.orderId ? `주문번호 ${write.orderId}` : '입금 기록'
  const text = '응답이 없던 요청이 나중에 처리되었거나, 다른 사용자가 같은 내역을 등록했습니다.'
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '같은 내역이 두 번 저장되었습니다',
    html:
      dialogParagraph(`${subject}: ${text}`) +
      dialogInfoBox(
        equal.map((entry) => escapeHtml(textOf(entry))),
        'warn',
      ),
    ok: `나중 것 ${surplus.length}건 삭제`,
    cancel: '모두 유지',
    focus: 'cancel',
  })
  if (answer !== 'ok') return true
  try {
    // A colleague may have deleted one while the question was open.
    for (const { key } of (await findDoubled(write)).surplus) await lists[write.list].remove(key)
  } catch (error) {
    await showFailure(error, '중복된 내역을 삭제하지 못했습니다.')
  }
  return true
}

async function check(write: LateWrite): Promise<boolean> {
  if (write.kind === 'entries') return checkEntries(write)
  return (await import('@/rentals/list/late-end')).checkLateEnd(write)
}

/** Renders nothing. Checks each write some minutes after it got no response, and once more at the next start. */
export default defineComponent({
  setup() {
    const startedAt = Date.now()
    const checked = new Set<string>()
    let isBusy = false

    async function checkAll() {
      if (isBusy) return
      isBusy = true
      for (const write of lateWrites.all()) {
        const age = Date.now() - write.at
        const id = JSON.stringify(write)
        if (age < WAIT_MS || checked.has(id)) continue
        try {
          const isAsked = age < MAX_AGE_MS && (await check(write))
          checked.add(id)
          // In a list that still shows both entries, the user might delete the other one.
          if (isAsked) emitPageEvent('background-work-done')
          if (isAsked || write.at < startedAt) lateWrites.remove(write)
        } catch (error) {
          console.error('늦게 처리된 요청 확인 실패:', (error as Error).message)
          // The order is deleted.
          if ((error as HttpError).response?.status === 404) lateWrites.remove(write)
        }
      }
      isBusy = false
    }
    let timer: ReturnType<typeof setInterval>
    // By the first check, `resume-jobs` has finished what was interrupted.
    onMounted(() => (timer = setInterval(checkAll, 60_000)))
    onUnmounted(() => clearInterval(timer))
    return () => null
  },
})
