/*
 * Takes an order's claim through the steps that reach the insurer: it opens the fax screen to
 * register a patient, and runs delegations and claims through `claimRun`. Each of the latter two
 * first passes the checks of `prepareStep`, then reads the claims and the log afresh, picks a
 * claim and hands it to `run`. `run` reads that claim once more before it is sent, and passes the
 * outcome to `reportEnd`, which tells the user and reloads claim and order. Nothing is kept here
 * between calls; what the steps share is the order, claim and documents they were given.
 */
import {
  askAboutSentClaim,
  claimLog,
  claimRun,
  clientInfoOf,
  findMissingClaimFields,
  isSensorClaim,
  LOOK_FIRST,
  readClaims,
  type AnyClaim,
  type ClaimEnd,
  type ClaimRunStep,
} from '@/claims'
import {
  $dialog,
  $toast,
  ask,
  desktop,
  globalMessageSystem,
  openScreen,
  overwrite,
  showFailure,
  type MessageType,
} from '@/core'
import type { OrderEditor } from '../record/order-editor'
import { chooseClaim } from './choose-claim'
import { claimOrderOf } from './claim-order'
import {
  confirmClaimSubmission,
  confirmDocuments,
  KIND_LABELS,
  requireClaimData,
  requireDocumentList,
  requireNoRunningClaim,
  saveOrderFirst,
} from './claim-questions'
import { claimAt, claimsByUrgency, isOpen, MAYBE_SENT } from './claims-by-urgency'
import { describeClaim } from './describe-claim'
import { cycleOf, type Claim } from './useClaim'
import type { Documents } from './useDocuments'

/**
 * A claim without a status counts as the empty string, which is not in the list, so it can't be
 * delegated.
 */
const mayDelegate = ({ status }: AnyClaim) => ['청구등록', '위임내역등록'].includes(status ?? '')

/** The claim steps that are sent to the insurer. */
export function claimSubmission(
  order: OrderEditor,
  claim: Claim,
  documents: Documents,
  enterClaim: () => unknown,
) {
  // A function, so that each message uses the name at that moment, even if it was edited while a
  // long step was running.
  const name = () => order.fields.name || '고객'
  const label = KIND_LABELS[claim.kind]

  // The toast shows `toastTitle`, while the message gets `title` with the client's name and the
  // kind of claim in front. An undefined `toastTitle` falls back to `title`; `reportEnd` relies on
  // that.
  const notify = (type: MessageType, title: string, text: string, toastTitle = title) => {
    $toast[type](toastTitle, text)
    globalMessageSystem.addMessage({ type, title: `${name()}님 ${label} ${title}`, text })
  }

  /** Returns whether the step can start. */
  const prepareStep = async (step: ClaimRunStep) =>
    (await requireNoRunningClaim()) &&
    (await requireClaimData(claim, step, enterClaim)) &&
    (await saveOrderFirst(order, claim)) &&
    (await requireDocumentList(documents))

  // Works without `prepareStep`: the order isn't saved and a running claim isn't asked about, as
  // this step opens a screen instead of starting a run.
  async function registerPatient(): Promise<void> {
    if (!(await requireClaimData(claim, '환자 등록', enterClaim))) return
    if (!(await requireDocumentList(documents))) return
    const texts = { title: '필수 서류 안내', intro: '환자 등록에 필요한 서류입니다. (서류 유형 기준)' }
    if (!(await confirmDocuments(documents, 'patientRegistration', texts))) return
    await openScreen('branch-fax', {
      claimType: claim.kind,
      claimId: claimAt(['청구정보저장', '환자등록'], claim.byUrgency)?.num,
      patient: { name: order.fields.name },
      orderId: order.id,
      files: documents.selected,
      // The screen calls this once the patient is registered. The reload is not awaited, so the
      // screen isn't held up by it.
      onPatientRegistered: () => void Promise.all([claim.load(), order.load()]),
    })
  }

  async function registerDelegation(): Promise<void> {
    const step = '위임내역등록'
    // The checks run one after the other and the first refusal ends the step, so the order isn't
    // saved if claim data is lacking.
    if (!(await prepareStep(step))) return
    const claims = await loadClaims()
    if (!claims) return
    const byUrgency = claimsByUrgency(claims, claim.sentOf)
    // `loadClaims` returns null instead of an empty list, so there is a claim to find. It may be
    // at another stage than the one asked for, which is why its status is checked next.
    const due = claimAt([step], byUrgency)!
    if (!mayDelegate(due)) {
      const text = `현재 상태가 '${due.status || '알 수 없음'}'입니다. '청구등록' 또는 '위임내역등록' 상태에서만 진행할 수 있습니다. 공단 등록을 이미 마쳤다면 '상태만 올리기'로 단계를 옮기세요.`
      return $dialog.alert('warning', `${step} 불가`, text)
    }
    const texts = {
      title: '서류 안내',
      intro: '위임내역등록에 권장되는 서류입니다. (서류 유형 기준)',
      question: '이대로 계속 진행하시겠습니까?',
    }
    // With two or more documents ticked, the question is skipped.
    if (documents.selected.length < 2 && !(await confirmDocuments(documents, 'delegation', texts))) return
    if (claim.kind !== 'diabetes') return run(step, due)
    // Includes claims already at '청구등록', not just those waiting for delegation. `due` passed the
    // same test, so the list has at least one entry.
    const open = byUrgency.filter(mayDelegate)
    // Without a claim for other supplies, there is nothing else to delegate.
    const sensor = open.every(isSensorClaim)
      ? 'ok'
      : await $dialog.confirm({
          kind: 'question',
          title: '연속혈당측정용 전극(센서)',
          text: '연속혈당측정용 전극(센서)도 같이 위임하시겠습니까?',
          ok: '예, 같이 위임',
          other: '아니오',
          cancel: '취소',
        })
    // Null means that the user cancelled the whole step. '아니오' is an answer too and goes on
    // without the sensors.
    if (sensor === null) return
    const withSensors = sensor === 'ok'
    // Without sensors, their claim stays at its stage. The claim for supplies comes first, so that the log shows all computers
    // one entry, whatever they answer.
    const covered = open
      .filter((one) => withSensors || !isSensorClaim(one))
      .sort((one, other) => Number(isSensorClaim(one)) - Number(isSensorClaim(other)))
    // `covered` can't be empty: sensors are left out only after the question, which is asked only
    // if `open` holds a claim for something else.
    const chosen = claimAt([step], covered)!
    // Claims that are delegated along with the chosen one. With 7 and 5 at '위임내역등록', 6 at '청구등록'
    // and 7 chosen, this gives [5]: 6 is past this stage, and `flatMap` drops the empty arrays.
    const others = covered.flatMap(({ num, status }) => (num !== chosen.num && status === step ? num : []))
    await run(step, chosen, { diabetesSensor: withSensors }, others)
  }

  /** Returns null if there are none or loading fails, after telling the user. */
  async function loadClaims(): Promise<readonly AnyClaim[] | null> {
    try {
      // Another computer may have sent one of the claims.
      const [claims] = await Promise.all([claim.read(), claimLog.load(claim.kind)])
      if (claims.length) return claims
      const text = '청구 정보가 없습니다. 먼저 청구 정보를 입력해주세요.'
      await $dialog.alert('warning', '청구 데이터 없음', text)
      await claim.load()
    } catch (error) {
      await showFailure(
        error,
        '청구 정보 조회 실패',
        '청구 데이터를 가져올 수 없습니다. 잠시 후 다시 시도하세요.',
      )
    }
    return null
  }

  async function sendClaim(): Promise<void> {
    const step = '청구등록'
    if (!(await prepareStep(step))) return
    const claims = await loadClaims()
    if (!claims) return
    // Any state from `sentOf` counts, even 'sending' or an unknown outcome, so that a claim is
    // marked as soon as it may have reached the insurer.
    const isSent = (one: AnyClaim) => !isOpen(one) || Boolean(claim.sentOf(one))
    // Claims for assistance are offered at any stage, the others only at '청구등록'. The highest cycle
    // comes first. `filter` makes a new array, so the sort doesn't reorder the list that the
    // screen shows.
    const waiting = claims
      .filter(({ status }) => claim.kind === 'assistance' || status === step)
      .sort((one, other) => cycleOf(other) - cycleOf(one))
    // Sent ones come last.
    const candidates = claimsByUrgency(waiting, (one) => (isSent(one) ? 'accepted' : undefined))
    if (!candidates.length) {
      return $dialog.alert('warning', '청구 진행 불가', "'청구등록' 상태인 청구 데이터가 없습니다.")
    }
    const chosen = await chooseClaim(claim.kind, candidates, {
      question: `청구등록 상태인 이력이 ${candidates.length}건 있습니다.\n청구를 진행할 이력을 선택해주세요.`,
      note: (one) => (isSent(one) ? MAYBE_SENT : undefined),
    })
    if (!chosen) return
    // Missing fields and contradictions don't stop the claim here. They are passed to the
    // confirmation, and the user's answer decides.
    const issues = claim.check(chosen, claims).map(({ text }) => text)
    const checked = { missing: findMissingClaimFields(claim.kind, chosen), issues }
    const subject = { name: name(), ...describeClaim(claim.kind, chosen) }
    if (await confirmClaimSubmission(claim, subject, checked, documents.selected)) await run(step, chosen)
  }

  // Sends one step for `chosen`. `more` is added to the client's data last and so wins over fields
  // of the same name; `others` are the numbers of claims that the same step covers.
  async function run(
    step: ClaimRunStep,
    chosen: AnyClaim,
    more: object = {},
    others: readonly number[] = [],
  ): Promise<void> {
    // Used twice: for the check of the dates before the start, and in `read` for the claim as it
    // is stored by then.
    const contentOf = (stored: AnyClaim) => {
      const claimOrder = claimOrderOf(order, stored)
      const info = { ...clientInfoOf(claim.kind, step, stored, claimOrder), ...more }
      return { info, products: claimOrder.products }
    }
    const { info } = contentOf(chosen)
    // Oxygen claims need both ends of the prescription period. If both are missing, the message
    // names the start date.
    if (claim.kind === 'oxygen' && step === '청구등록' && !(info.oxygenSdate && info.oxygenEdate)) {
      const lacking = info.oxygenSdate ? '처방기간 종료일' : '처방기간 시작일'
      return $dialog.alert(
        'warning',
        '청구 진행 불가',
        `${lacking}이 없습니다. 청구 정보를 먼저 입력해주세요.`,
      )
    }
    const ref = { kind: claim.kind, step, id: chosen.num, orderId: order.id, name: name() }
    const sent = await askAboutSentClaim(ref, chosen.status === '청구완료')
    // The user decided against sending it, so nothing is started and the claims are just read
    // again.
    if (!sent) return claim.load()
    $toast.info(`${name()}님의 ${label} ${step}이 시작되었습니다.`, '', { duration: 8000 })
    const text = `${name()}님의 ${step}이 시작되었습니다.`
    globalMessageSystem.addMessage({ type: 'info', title: `${label} ${step} 시작`, text })
    if (step === '청구등록' && claim.kind !== 'oxygen') claimRun.prewarm(claim.kind)
    // Listening starts before the run, so that no early data is missed, and ends in `finally` even
    // if the run fails. Outside the desktop app there is nothing to stop, hence `stop?.()`.
    const stop = claim.kind === 'assistance' ? storePortalData() : undefined
    const end = await claimRun
      .send({
        ...ref,
        sendAgain: sent.again || undefined,
        files: documents.selected,
        others,
        // Returns the content to send, or a text that says why nothing is sent. If the claim was
        // chosen at '청구등록' and a colleague has since moved it to '청구완료', the statuses differ and
        // the text is returned.
        async read() {
          const claims = await readClaims(claim.kind, order.id)
          const now = claims.find(({ num }) => num === chosen.num)
          if (!now) return '청구 정보가 삭제되어 보내지 않았습니다.'
          if (now.status !== chosen.status)
            return `청구 단계가 '${now.status || '미등록'}'(으)로 바뀌어 보내지 않았습니다.`
          return contentOf(now)
        },
      })
      .finally(() => stop?.())
    await reportEnd(step, end)
  }

  /** The portal fills in data about the device, which is stored with the claim. */
  function storePortalData() {
    return desktop()?.onCrawlingProgress?.(({ type, status, data }) => {
      if (status === 'extracted') void storeExtracted(type, data)
    })
  }
  // Types other than the two below are ignored. A failure is just logged, so that it can't
  // interrupt the claim itself. The order's own ID is set last and replaces one in the data.
  async function storeExtracted(type: string, data: unknown) {
    const paths = {
      'assistance-prescription-data': 'PUT /assistancePrescriptionData/:orderId',
      'assistance-purchase-data': 'PUT /assistancePurchaseData/:orderId',
    } as const
    const path = paths[type as keyof typeof paths]
    if (!path || typeof data !== 'object') return
    await ask(path, { ...data, orderId: order.id }, overwrite).catch((error) =>
      console.warn('[OrderModify] 공단 정보 저장 실패:', error.message),
    )
  }

  // The order of the branches matters: an unconfirmed end is handled before the plain check for a
  // closed browser. Otherwise a claim that may have arrived would be reported as merely cancelled.
  async function reportEnd(step: ClaimRunStep, end: ClaimEnd): Promise<void> {
    // The one outcome without a message or a reload.
    if (end.outcome === 'given-up') return
    if (end.outcome === 'not-registered') {
      const text = '아직 환자 등록이 되지 않았습니다. 환자 등록이 필요합니다.'
      notify('warning', `${step} 실패`, text, '환자 등록 필요')
    } else if (end.outcome === 'done') {
      // The result may carry the data as well. It is awaited, so that it is stored before the
      // reload at the end.
      const { data } = end.result as { data?: { prescriptionData?: object; purchaseData?: object } }
      if (data?.prescriptionData) await storeExtracted('assistance-prescription-data', data.prescriptionData)
      if (data?.purchaseData) await storeExtracted('assistance-purchase-data', data.purchaseData)
      if (end.result.notice) await $dialog.alert('info', `${step} 안내`, end.result.notice)
      const text = `${name()}님의 ${label} ${step}이 완료되었습니다.`
      // The insurer being done and our server knowing it are two things. If the stage isn't
      // recorded yet, the user gets a warning not to claim again instead of a success.
      if (end.isRecorded)
        notify('success', `${step} 완료`, text, step === '청구등록' ? '청구 처리 완료' : undefined)
      else
        notify(
          'warning',
          '청구 상태 반영 대기',
          '공단 처리는 끝났지만 서버에 아직 반영하지 못했습니다. 연결되면 자동으로 반영하니 다시 청구하지 마세요.',
        )
    } else if (end.outcome === 'skipped') {
      await $dialog.alert('warning', '청구 진행 불가', end.error)
    } else if (end.outcome === 'stopped') {
      notify('info', `${step} 취소`, end.error || `${step}이 취소되었습니다.`)
    } else if (end.outcome === 'unconfirmed') {
      const text = `${end.error}\n${LOOK_FIRST}`
      // Without a closed browser `toastTitle` is undefined, so toast and dialog both show '… 실패'.
      const [title, toastTitle] = end.isBrowserClosed
        ? [`${step} 취소`, '크롤링 취소됨']
        : [`${step} 실패`, undefined]
      notify('warning', title, text, toastTitle)
      await $dialog.alert('warning', toastTitle ?? title, text)
    } else if (end.isBrowserClosed) {
      notify('info', `${step} 취소`, '사용자의 요청으로 크롤링이 취소되었습니다.', '크롤링 취소됨')
    } else {
      const text = end.error || `${step} 중 에러가 발생하여 실패하였습니다.`
      notify('error', `${step} 실패`, text)
      // The portal's window covers this one and looks as if the claim was finished.
      if (end.isFormOpen) await $dialog.alert('warning', `${step} 실패`, text)
    }
    await Promise.all([claim.load(), order.load()])
  }

  return { registerPatient, registerDelegation, sendClaim }
}
