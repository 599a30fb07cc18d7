import {
  askAboutSentClaim,
  claimRun,
  clientInfoOf,
  ensureSaved,
  findMissingClaimFields,
  LOOK_FIRST,
  missingDocuments,
  REQUIRED_CLAIM_DOCUMENTS,
  unrecordedClaims,
  type AnyClaim,
  type ClaimEnd,
  type ClaimOrder,
  type ClaimRunStep,
  type RequiredDocuments,
} from '@/claims'
import {
  $dialog,
  $toast,
  ask,
  desktop,
  dialogInfoBox,
  dialogParagraph,
  dialogSpacedParagraph,
  escapeHtml,
  globalMessageSystem,
  openScreen,
  overwrite,
  showFailure,
  stableStringify,
  type MessageType,
} from '@/core'
import { dayOf } from '@/core/text/days'
import { fieldsOf } from '../../shared/order-fields'
import type { StoredOrderState } from '../record/stored-order'
import { claimOrderOf, linesOfClaim } from './claim-order'
import { confirmClaimSubmission, KIND_LABELS } from './confirm-claim'
import { cycleOf, readClaims, type Claim } from './useClaim'
import type { Documents } from './useDocuments'

/** The steps of a claim that reach the insurer, with the questions before and the words after. */
export function claimSubmission(
  order: StoredOrderState,
  claim: Claim,
  documents: Documents,
  enterClaim: () => unknown,
) {
  const name = () => order.fields.name || '고객'
  const label = KIND_LABELS[claim.kind]

  const tell = (type: MessageType, title: string, text: string, toastTitle = title) => {
    $toast[type](toastTitle, text)
    globalMessageSystem.addMessage({ type, title: `${name()}님 ${label} ${title}`, text })
  }

  async function isEntered(step: string): Promise<boolean> {
    if (claim.latest) return true
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '청구 정보를 먼저 입력하세요',
      html:
        dialogParagraph('이 주문서에 저장된 청구 정보가 없습니다.') +
        dialogParagraph(`<b>${step}</b>은(는) 저장된 청구 정보를 공단 화면에 채워 넣는 단계라`) +
        dialogParagraph('<b>청구 정보 입력</b>을 먼저 마쳐야 진행할 수 있습니다.'),
      ok: '청구 정보 입력',
      cancel: '닫기',
    })
    if (answer === 'ok') enterClaim()
    return false
  }

  /** The time before a cancellation or a death can still be claimed; whoever does so has to know of it. */
  async function isStillClaimed(): Promise<boolean> {
    const [last] =
      claim.kind === 'oxygen'
        ? await ask('GET /oxygenSuspension/:orderId', { orderId: order.id }, { silent: true }).then(
            ({ data }) => data,
            () => [],
          )
        : []
    const hasDied = last?.action === '중지' && last.category === '사망'
    const facts = [
      order.stored.is_canceled && '취소된 주문서입니다.',
      hasDied && `사망으로 중지된 환자입니다. (사망일 ${dayOf(last.category_start_date) || '미입력'})`,
    ].filter(Boolean)
    if (!facts.length) return true
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '청구 대상을 확인해주세요',
      text: [...facts, '그래도 청구를 등록하시겠습니까?'].join('\n'),
      ok: '계속 진행',
      cancel: '취소',
      focus: 'cancel',
    })
    return answer === 'ok'
  }

  /** A claim must match the invoices, which are made of the stored order: unsaved changes are saved first, or nothing is sent. */
  async function isOrderStored(): Promise<boolean> {
    await order.load()
    const stored = { ...order, fields: fieldsOf(order.stored), lines: order.storedLines }
    const isTyped = stableStringify(claimOrderOf(order)) !== stableStringify(claimOrderOf(stored))
    const text = '공단에는 저장된 품목과 날짜로 청구합니다.\n먼저 저장하시겠습니까?'
    return ensureSaved(isTyped, order.save, { text, ok: '저장하고 진행' })
  }

  /** A claim is under way: it goes on, or is stopped, and no other begins before it has ended. */
  async function isFree(): Promise<boolean> {
    const { running } = claimRun
    if (!running) return true
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: `${running.step} 진행 중`,
      text: `${running.patient}님의 ${running.step}이(가) 아직 진행 중입니다.\n크롬 창을 닫으셨다면 작업이 끝난 것으로 처리되기까지 시간이 걸립니다.\n중단하면 다시 시작할 수 있습니다.`,
      ok: '중단하기',
      cancel: '기다리기',
      focus: 'cancel',
    })
    if (answer !== 'ok') return false
    const notice = $dialog.busy('중단하는 중입니다...')
    const isStopped = await claimRun.stop(running.id).finally(() => notice.close())
    // Whether that was in time, the run itself tells.
    if (!isStopped) $toast.error(`${running.step} 중단 실패`, '잠시 후 다시 시도하세요.')
    return false
  }

  /** A list that cannot be read is no empty list: nobody's papers stay behind unasked. */
  async function papersAreListed(): Promise<boolean> {
    if (documents.phase !== 'ready') await documents.load()
    if (documents.phase === 'ready') return true
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '청구 서류 목록을 불러오지 못했습니다',
      text: '등록된 서류가 있어도 첨부할 수 없습니다. 이대로 진행하면 서류 없이 공단에 보냅니다.',
      ok: '서류 없이 진행',
      cancel: '취소',
      focus: 'cancel',
    })
    return answer === 'ok'
  }

  async function papersAreRead(
    title: string,
    intro: string,
    needed: RequiredDocuments,
    question = '',
  ): Promise<boolean> {
    const files = documents.files.map((file) => ({ ...file, selected: documents.ticked.has(file.key) }))
    const lacking = missingDocuments(needed, files, true)
    const lines = REQUIRED_CLAIM_DOCUMENTS[needed].map((type) => {
      const paper = [type].flat().join(' 또는 ')
      const fault = lacking.find((text) => text.startsWith(paper))
      const [mark, tone, state] = !fault
        ? ['✓', 'success', '선택됨']
        : fault.endsWith('(없음)')
          ? ['✗', 'danger', '없음 (미분류 파일은 목록에서 유형을 지정하세요)']
          : ['△', 'warning', '등록됨 · 체크 안 함']
      return `<b style="color:var(--${tone})">${mark}</b> ${escapeHtml(paper)} — ${state}`
    })
    const answer = await $dialog.confirm({
      kind: 'info',
      title,
      html:
        dialogParagraph(intro) +
        dialogInfoBox(lines) +
        dialogSpacedParagraph(`현재 선택된 파일: <b>${documents.selected.length}개</b>`) +
        (question && dialogParagraph(question)),
      ok: '계속 진행',
      cancel: '취소',
    })
    return answer === 'ok'
  }

  async function registerPatient(): Promise<void> {
    if (!(await isEntered('환자 등록')) || !(await papersAreListed())) return
    const intro = '환자 등록에 필요한 서류입니다. (서류 유형 기준)'
    if (!(await papersAreRead('필수 서류 안내', intro, 'patientRegistration'))) return
    await openScreen('branch-fax', {
      claimType: claim.kind,
      patient: { name: order.fields.name },
      orderId: order.id,
      files: documents.selected,
      onPatientRegistered: () => void Promise.all([claim.load(), order.load()]),
    })
  }

  async function registerDelegation(): Promise<void> {
    const step = '위임내역등록'
    if (!(await isFree()) || !(await isEntered(step)) || !(await isOrderStored())) return
    if (!(await papersAreListed())) return
    const newest = (await claimsNow())?.[0]
    if (!newest) return
    if (!['청구등록', '위임내역등록'].includes(newest.status ?? '')) {
      const text = `현재 상태가 '${newest.status || '알 수 없음'}'입니다. '청구등록' 또는 '위임내역등록' 상태에서만 진행할 수 있습니다. 공단 등록을 이미 마쳤다면 '상태만 올리기'로 단계를 옮기세요.`
      return $dialog.alert('warning', `${step} 불가`, text)
    }
    const intro = '위임내역등록에 권장되는 서류입니다. (서류 유형 기준)'
    const question = '이대로 계속 진행하시겠습니까?'
    if (documents.selected.length < 2 && !(await papersAreRead('서류 안내', intro, 'delegation', question)))
      return
    const isDiabetes = claim.kind === 'diabetes'
    const sensor = isDiabetes
      ? await $dialog.confirm({
          kind: 'question',
          title: '연속혈당측정용 전극(센서)',
          text: '연속혈당측정용 전극(센서)도 같이 위임하시겠습니까?',
          ok: '예, 같이 위임',
          other: '아니오',
          cancel: '취소',
        })
      : 'other'
    if (sensor === null) return
    await run(step, newest, () => claimOrderOf(order), isDiabetes ? { diabetesSensor: sensor === 'ok' } : {})
  }

  /** Null when there is none any more or nobody can say; the user then knows. */
  async function claimsNow(): Promise<AnyClaim[] | null> {
    try {
      const claims = await readClaims(claim.kind, order.id)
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
    if (!(await isStillClaimed())) return
    if (!(await isFree()) || !(await isEntered(step)) || !(await isOrderStored())) return
    if (!(await papersAreListed())) return
    const accepted = new Set(unrecordedClaims().map(({ claimDataId }) => claimDataId))
    const claims = await claimsNow()
    if (!claims) return
    const candidates = claims
      .filter(({ num, status }) => !accepted.has(num) && (claim.kind === 'assistance' || status === step))
      .sort((one, other) => cycleOf(other) - cycleOf(one))
    if (!candidates.length) {
      return $dialog.alert('warning', '청구 진행 불가', "'청구등록' 상태인 청구 데이터가 없습니다.")
    }
    const chosen = candidates.length === 1 ? candidates[0] : await choose(candidates)
    if (!chosen) return
    const issues = claim.check(chosen, claims).map(({ text }) => text)
    const checked = { missing: findMissingClaimFields(claim.kind, chosen), issues }
    if (await confirmClaimSubmission(claim, checked, documents.selected))
      await run(step, chosen, (claims) => claimOrderOf(order, linesOfClaim(order.lines, chosen, claims)))
  }

  async function choose(candidates: AnyClaim[]): Promise<AnyClaim | null> {
    const { default: ClaimChoice } = await import('./ClaimChoice.vue')
    return $dialog.form<AnyClaim>(
      ClaimChoice,
      { kind: claim.kind, claims: candidates },
      { title: '청구 이력 선택', ok: '선택', cancel: '취소', width: '500px' },
    )
  }

  async function run(
    step: ClaimRunStep,
    chosen: AnyClaim,
    orderFor: (claims: readonly AnyClaim[]) => ClaimOrder,
    more: object = {},
  ): Promise<void> {
    const contentOf = (stored: AnyClaim, claims: readonly AnyClaim[]) => {
      const claimOrder = orderFor(claims)
      const info = { ...clientInfoOf(claim.kind, step, stored, claimOrder), ...more }
      return { info, products: claimOrder.products }
    }
    const { info } = contentOf(chosen, claim.claims)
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
    if (!sent) return claim.load()
    $toast.info(`${name()}님의 ${label} ${step}이 시작되었습니다.`, '', { duration: 8000 })
    const text = `${name()}님의 ${step}이 시작되었습니다.`
    globalMessageSystem.addMessage({ type: 'info', title: `${label} ${step} 시작`, text })
    if (step === '청구등록' && claim.kind !== 'oxygen') claimRun.prewarm(claim.kind)
    const stop = claim.kind === 'assistance' ? storeWhatThePortalKnows() : undefined
    const end = await claimRun
      .send({
        ...ref,
        sendAgain: sent.again || undefined,
        files: documents.selected,
        async read() {
          const claims = await readClaims(claim.kind, order.id)
          const now = claims.find(({ num }) => num === chosen.num)
          if (!now) return '청구 정보가 삭제되어 보내지 않았습니다.'
          if (now.status !== chosen.status)
            return `청구 단계가 '${now.status || '미등록'}'(으)로 바뀌어 보내지 않았습니다.`
          return contentOf(now, claims)
        },
      })
      .finally(() => stop?.())
    await tellEnd(step, end)
  }

  /** The portal fills in what it knows of a device; the claim takes it over. */
  function storeWhatThePortalKnows() {
    return desktop()?.onCrawlingProgress?.(({ type, status, data }) => {
      if (status === 'extracted') void storeExtracted(type, data)
    })
  }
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

  async function tellEnd(step: ClaimRunStep, end: ClaimEnd): Promise<void> {
    if (end.outcome === 'given-up') return
    if (end.outcome === 'not-registered') {
      const text = '아직 환자 등록이 되지 않았습니다. 환자 등록이 필요합니다.'
      tell('warning', `${step} 실패`, text, '환자 등록 필요')
    } else if (end.outcome === 'done') {
      const { data } = end.result as { data?: { prescriptionData?: object; purchaseData?: object } }
      if (data?.prescriptionData) await storeExtracted('assistance-prescription-data', data.prescriptionData)
      if (data?.purchaseData) await storeExtracted('assistance-purchase-data', data.purchaseData)
      if (end.result.notice) await $dialog.alert('info', `${step} 안내`, end.result.notice)
      if (step === '청구등록' && end.isRecorded) order.notify.claimStatusChanged('청구완료')
      const text = `${name()}님의 ${label} ${step}이 완료되었습니다.`
      if (end.isRecorded)
        tell('success', `${step} 완료`, text, step === '청구등록' ? '청구 처리 완료' : undefined)
      else
        tell(
          'warning',
          '청구 상태 반영 대기',
          '공단 처리는 끝났지만 서버에 아직 반영하지 못했습니다. 연결되면 자동으로 반영하니 다시 청구하지 마세요.',
        )
    } else if (end.outcome === 'skipped') {
      await $dialog.alert('warning', '청구 진행 불가', end.error)
    } else if (end.outcome === 'stopped') {
      tell('info', `${step} 취소`, end.error || `${step}이 취소되었습니다.`)
    } else if (end.outcome === 'unconfirmed') {
      const text = `${end.error}\n${LOOK_FIRST}`
      const [title, toastTitle] = end.isBrowserClosed
        ? [`${step} 취소`, '크롤링 취소됨']
        : [`${step} 실패`, undefined]
      tell('warning', title, text, toastTitle)
      await $dialog.alert('warning', toastTitle ?? title, text)
    } else if (end.isBrowserClosed) {
      tell('info', `${step} 취소`, '사용자의 요청으로 크롤링이 취소되었습니다.', '크롤링 취소됨')
    } else {
      const text = end.error || `${step} 중 에러가 발생하여 실패하였습니다.`
      tell('error', `${step} 실패`, text)
      // The portal's window lies over this one, and what it shows looks finished.
      if (end.isFormOpen) await $dialog.alert('warning', `${step} 실패`, text)
    }
    await Promise.all([claim.load(), order.load()])
  }

  return { registerPatient, registerDelegation, sendClaim }
}
