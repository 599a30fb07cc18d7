/*
 * Holds the cards that the intake steps offer as answers, each with its value, texts, icon and
 * tone, and a lookup that turns a stored value back into its card. The values drive the rest of
 * the intake: `getDocDefsFor` and `stepList` compare them as literal strings, so renaming one here
 * without those places silently changes documents and steps.
 */
import { tones, type Tone } from '@/shell/theme'
import type { IconName } from '@/shell/ui'

/** An answer as shown on its card. */
export interface Choice<Value = string> {
  value: Value
  label: string
  text?: string
  note?: string
  icon?: IconName
  tone?: Tone
  /** Short label for lists. */
  short?: string
}

/**
 * The values are real booleans, since `stepList` tells true, false and "not answered yet" apart.
 * `choiceOf` takes string values only, so this list can't be passed to it.
 */
export const registrationKinds: Choice<boolean>[] = [
  { value: true, label: '신규 손님', text: '처음 방문 — 등록 정보를 입력합니다', icon: 'plus' },
  {
    value: false,
    label: '기존 등록 손님',
    text: '이미 등록된 분 — 정보를 검색해 불러옵니다',
    icon: 'account',
  },
]

export const purchaseTypes: Choice[] = [
  {
    value: 'oxygen',
    label: '산소발생기',
    text: '가정용 · 휴대용 산소발생기',
    short: '산소',
    icon: 'cylinder',
    tone: tones.orderKind.산소,
  },
  {
    value: 'diabetes',
    label: '당뇨소모성재료',
    text: '당뇨소모성재료 · 연속혈당측정기',
    short: '당뇨',
    icon: 'diabetes',
    tone: tones.orderKind.당뇨,
  },
  {
    value: 'assistive',
    label: '보장구',
    text: '전동 · 수동 휠체어 · 보청기',
    short: '보장구',
    icon: 'wheelchair',
    tone: tones.orderKind.보장구,
  },
]

/**
 * Only `basic` adds the claim form in `getDocDefsFor`. For assistive devices, each of these values
 * except `general` also adds the photo.
 */
export const eligibilityOptions: Choice[] = [
  {
    value: 'general',
    label: '일반 (건강보험)',
    text: '건강보험 가입자',
    note: '건강보험 본인부담률 적용',
    short: '일반',
    tone: tones.clientTarget.일반,
  },
  {
    value: 'chasangwi',
    label: '차상위계층',
    text: '차상위 본인부담 경감 대상',
    note: '경감된 본인부담금',
    short: '차상위',
    tone: tones.clientTarget.차상위,
  },
  {
    value: 'basic',
    label: '기초생활수급자',
    text: '생계 · 의료급여 수급 가구',
    note: '본인부담금 면제',
    short: '수급',
    tone: tones.clientTarget.기초,
  },
  {
    value: 'medical',
    label: '의료급여 대상자',
    text: '의료급여 1 · 2종',
    note: '의료급여 기준 적용',
    short: '의료급여',
    tone: tones.clientTarget.의료급여,
  },
]

/**
 * `cgm` adds the LOT number photo to the documents; `consumables` adds nothing.
 */
export const diabetesProducts: Choice[] = [
  {
    value: 'consumables',
    label: '당뇨소모성재료',
    text: '혈당검사지, 채혈침 등',
    icon: 'diabetes',
    tone: tones.orderKind.당뇨,
  },
  {
    value: 'cgm',
    label: '연속혈당전극',
    text: '연속혈당측정용 전극(센서)',
    icon: 'diabetes',
    tone: tones.orderKind.당뇨,
  },
]

/** The option with this value. An unknown value gives empty labels. */
export const choiceOf = (options: readonly Choice[], value: string | null | undefined): Choice =>
  options.find((option) => option.value === value) ?? { value: '', label: '', short: '' }
