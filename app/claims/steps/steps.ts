/*
 * Defines the steps of each claim flow and works out from a stored stage how far a claim has come.
 * STEPS holds what a step shows and needs, STAGES holds how many steps are complete at a stage,
 * and claimSteps joins the two by position. flowOf picks the flow that the other functions take,
 * and currentStep finds where work continues. The count at a flow's last stage has to equal its
 * number of steps, or the claim would never appear finished.
 */
import type { RequiredDocuments } from '../checks/documents'
import type { ClaimKind } from '../kinds'

/** Each flow has its own steps from data entry to the insurer's approval. */
export type ClaimFlow = 'insurer' | 'assistance' | 'basic' | 'basicSale'

export type StepAction = 'enter' | 'register-patient' | 'register-delegation' | 'send-claim'

interface StepPlan {
  label: string
  short: string
  action: StepAction
  /** Tooltip. */
  opens: string
  hint: string
  /** Sends the checked documents. */
  usesFiles?: boolean
  /**
   * A step without this gets no check for missing document types in the guide.
   */
  requiredDocs?: RequiredDocuments
}

const OPENS_INPUT = '입력창이 열립니다'
/**
 * This text also marks the portal steps: claimSteps compares `opens` with it to set isRun. A
 * portal step with a tooltip of its own would lose that flag.
 */
const OPENS_PORTAL = '공단 화면이 열리고 자동으로 진행됩니다'

const BASIC: StepPlan[] = [
  {
    label: '청구 정보 입력',
    short: '정보입력',
    action: 'enter',
    opens: '청구 정보 입력창이 열립니다',
    hint: '기초 환자 청구에 필요한 정보를 입력하세요.',
  },
  {
    label: '서류준비',
    short: '서류준비',
    action: 'enter',
    opens: '입력창이 열립니다 · 서류는 왼쪽 서류 카드에서 등록합니다',
    hint: '청구에 보낼 서류를 준비·등록하세요.',
    requiredDocs: 'basicClaim',
  },
  {
    label: '서류전송',
    short: '서류전송',
    action: 'enter',
    opens: '입력창이 열립니다 · 전송을 마친 뒤 상태를 변경해주세요',
    hint: '준비한 서류를 공단에 전송한 뒤 상태를 올리세요.',
    requiredDocs: 'basicClaim',
  },
]
/** Sales have no contract. */
const BASIC_SALE = BASIC.map((plan): StepPlan => ({
  ...plan,
  requiredDocs: plan.requiredDocs && 'basicSale',
}))

/**
 * The order matters, because the counts in STAGES refer to positions here. A step that is added or
 * removed changes the counts of the later stages too.
 */
const STEPS: Record<ClaimFlow, StepPlan[]> = {
  basic: BASIC,
  basicSale: BASIC_SALE,
  assistance: [
    {
      label: '청구 정보 입력',
      short: '정보입력',
      action: 'enter',
      opens: OPENS_INPUT,
      hint: '보장구 청구에 필요한 정보를 입력하세요.',
    },
    {
      label: '청구등록',
      short: '청구등록',
      action: 'send-claim',
      opens: OPENS_PORTAL,
      hint: '공단에 청구를 등록합니다.',
      usesFiles: true,
    },
  ],
  insurer: [
    {
      label: '청구 정보 입력',
      short: '정보입력',
      action: 'enter',
      opens: OPENS_INPUT,
      hint: '처방전·검사결과 등 청구 정보를 입력하세요.',
    },
    {
      label: '환자 등록',
      short: '환자등록',
      action: 'register-patient',
      opens: '팩스 전송 창이 열립니다',
      hint: '처방전·급여대상자 등록신청서·위임인 신분증이 필요합니다.',
      usesFiles: true,
      requiredDocs: 'patientRegistration',
    },
    {
      label: '위임내역등록',
      short: '위임내역',
      action: 'register-delegation',
      opens: OPENS_PORTAL,
      hint: '요양비 지급청구 위임장·신분증을 체크하세요.',
      usesFiles: true,
      requiredDocs: 'delegation',
    },
    {
      label: '청구 등록',
      short: '청구등록',
      action: 'send-claim',
      opens: OPENS_PORTAL,
      hint: '공단에 제출할 서류를 체크한 뒤 진행하세요.',
      usesFiles: true,
    },
  ],
}

type Stages = [stage: string, done: number][]
/**
 * Two stages may share a count: at 청구정보저장 and at 서류준비 one step is complete and the second is in
 * progress.
 */
const BASIC_STAGES: Stages = [
  ['청구정보저장', 1],
  ['서류준비', 1],
  ['서류전송', 2],
  ['청구완료', 3],
]
/** The stages of each flow, with the number of steps completed. */
const STAGES: Record<ClaimFlow, Stages> = {
  basic: BASIC_STAGES,
  basicSale: BASIC_STAGES,
  assistance: [
    ['청구정보저장', 1],
    ['청구등록', 1],
    ['청구완료', 2],
  ],
  insurer: [
    ['청구정보저장', 1],
    ['환자등록', 2],
    ['위임내역등록', 2],
    ['청구등록', 3],
    ['청구완료', 4],
  ],
}

/** Claims of basic recipients are sent on paper. A diabetes claim has no patient type, so its stage decides. */
export function flowOf(kind: ClaimKind, patientType?: string | null, stage?: string | null): ClaimFlow {
  if (kind === 'oxygen') return patientType === '기초' ? 'basic' : 'insurer'
  if (kind === 'assistance') return 'assistance'
  // Any other stage, 청구완료 and a missing one included, gives the insurer flow.
  return stage === '서류준비' || stage === '서류전송' ? 'basicSale' : 'insurer'
}

const stageOf = (stage: string) => (stage === '완료' ? '청구완료' : stage)

/**
 * Holds the names of all flows together, so storedStage also keeps a stage that does not belong to
 * the claim's own flow.
 */
const STAGE_NAMES = new Set(Object.values(STAGES).flatMap((stages) => stages.map(([name]) => name)))
/** An unknown stage counts as "청구정보저장". */
export function storedStage(status: string | null | undefined): string {
  const stage = stageOf(status ?? '')
  return STAGE_NAMES.has(stage) ? stage : '청구정보저장'
}

/** Null after the last stage, and for a stage of another flow. */
export function nextStage(flow: ClaimFlow, stage: string): string | null {
  const stages = STAGES[flow].map(([name]) => name)
  // An unknown stage has index -1, and -1 + 1 = 0 would select the first stage; Infinity replaces
  // the 0 and leads to null. The last stage leads past the end and gives null as well.
  return stages[stages.indexOf(stageOf(stage)) + 1 || Infinity] ?? null
}

export interface ClaimState {
  /** Null while the order has no claim. */
  stage: string | null
  /** The cycle, as in "3차". */
  count: number | null
}

type StepStatus = 'completed' | 'in-progress' | 'pending'
export interface ClaimStep extends StepPlan {
  step: number
  /** Opens the insurer's portal instead of a form. */
  isRun: boolean
  status: StepStatus
  statusText: string
}

export function claimSteps(flow: ClaimFlow, { stage, count }: ClaimState): ClaimStep[] {
  const known = STAGES[flow].find(([name]) => name === stageOf(stage ?? ''))
  // A stage that this flow does not have counts as no step completed. For the insurer, 청구등록 gives
  // 3: steps 0 to 2 are completed and step 3 is in progress.
  const done = stage === null ? 0 : (known?.[1] ?? 0)
  const isOver = done === STEPS[flow].length
  return STEPS[flow].map((plan, step) => {
    const status = step < done ? 'completed' : step === done ? 'in-progress' : 'pending'
    // The cycle appears only when the whole claim is finished, and not if it is null or 0.
    const doneText = isOver && count ? `${count}차 완료` : '완료'
    return {
      ...plan,
      step,
      isRun: plan.opens === OPENS_PORTAL,
      status,
      statusText: { completed: doneText, 'in-progress': '진행중', pending: '대기중' }[status],
    }
  })
}

/**
 * Completed steps always come first, so this is the step in progress; undefined means that all are
 * completed, which the guide takes as a finished claim.
 */
export const currentStep = (steps: readonly ClaimStep[]): ClaimStep | undefined =>
  steps.find(({ status }) => status !== 'completed')
