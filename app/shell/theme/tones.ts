import { legible } from './legible'
import { themeTokens } from './tokens'

/** A colour with a meaning: text, background, and optionally border and dot. */
export interface Tone {
  readonly fg: string
  readonly bg: string
  readonly border?: string
  readonly dot?: string
}

const { softTone, basicStageTone } = themeTokens

/** Darkens the text until it is readable; the dot keeps the full colour. */
const readable = (tone: Tone): Tone => ({ dot: tone.fg, ...tone, fg: legible(tone.fg, tone.bg) })
const suspendedTone = readable(themeTokens.suspendedTone)

/** General tones by name, for values without their own table. */
export const toneNames = {
  ...softTone,
  brand: { fg: themeTokens.brand, bg: themeTokens.brandBg, dot: themeTokens.brandLight },
  pink: { ...suspendedTone, dot: '#ec4899' },
  cyan: basicStageTone.prepare,
} as const satisfies Record<string, Tone>

export type ToneName = keyof typeof toneNames

export function toneOf(tone: Tone | ToneName | undefined): Tone {
  return (typeof tone === 'string' ? toneNames[tone] : tone) ?? softTone.slate
}

const tone = (fg: string, bg: string, border?: string): Tone => readable({ fg, bg, border })
/** Text on a tint of a colour (red, green, blue), with a stronger tint as border. */
const tinted = (fg: string, rgb: string): Tone => tone(fg, `rgba(${rgb}, 0.1)`, `rgba(${rgb}, 0.3)`)

/** A table with a tone for every text; unknown ones get `other`. */
type ToneTable = Readonly<Record<string, Tone>>
function table(entries: Record<string, Tone>, other: Tone = softTone.slate): ToneTable {
  return new Proxy(entries, {
    get: (known, text) => (typeof text === 'string' && Object.hasOwn(known, text) ? known[text] : other),
  })
}

/** Kinds of orders and claims have the same colour on every screen. */
const kinds = {
  산소: tone('#a16207', '#fef9c3'),
  당뇨: tone('#6d28d9', '#f0ebfe'),
  보장구: tone('#15803d', '#dcfce7'),
  대여: tone('#1d4ed8', '#e7effe'),
}
const benefit = {
  일반: tinted('#0d6efd', '13, 110, 253'),
  차상위: tinted('#d97706', '245, 158, 11'),
  기초: tinted('#db2777', '236, 72, 153'),
  의료급여: tinted('#7c3aed', '139, 92, 246'),
  감경: tinted('#158ea3', '21, 142, 163'),
  보장구: kinds.보장구,
}
const notEntered = tone('#475569', '#f1f5f9', 'rgba(71, 85, 105, 0.3)')

/**
 * Tones by screen and value: `tones.clientTarget[client.target]`. Claim forms and boards use different colours for the
 * same word: forms are read next to paper, boards by the hundred.
 */
export const tones = {
  /** Claim stages on boards and dashboards. */
  boardStage: table(
    {
      미입력: notEntered,
      청구정보저장: tinted('#b45309', '245, 158, 11'),
      환자등록: tinted('#0369a1', '14, 165, 233'),
      위임내역등록: tinted('#7c3aed', '139, 92, 246'),
      청구등록: tone('#be123c', '#ffe4e6', '#fb7185'),
      서류준비: tinted('#0e7490', '14, 116, 144'),
      서류전송: tinted('#6d28d9', '124, 58, 237'),
      청구완료: tone('#065f46', '#d1fae5', '#10b981'),
      실패: tone(themeTokens.danger, themeTokens.dangerBg, themeTokens.danger),
      입금완료: tone(softTone.blue.fg, softTone.blue.bg, softTone.blue.dot),
    },
    notEntered,
  ),
  /** Claim stages in claim forms and in the panel of the last claim. */
  formStage: table(
    {
      청구정보저장: tone('#92400e', '#fef3c7', '#fbbf24'),
      환자등록: tone('#1e40af', '#dbeafe', '#3b82f6'),
      위임내역등록: tone('#3730a3', '#e0e7ff', '#6366f1'),
      청구등록: tone('#be123c', '#ffe4e6', '#fb7185'),
      청구완료: tone('#065f46', '#d1fae5', '#10b981'),
      서류준비: tone('#0e7490', '#cffafe', '#06b6d4'),
      서류전송: tone('#7c3aed', '#ede9fe', '#8b5cf6'),
    },
    tone('#6b7280', '#f3f4f6'),
  ),
  /** Claim stages on the page of claim groups. */
  groupStage: table({
    청구정보저장: tone('#92400e', '#fef3c7', '#fbbf24'),
    환자등록: tone('#1e40af', '#dbeafe', '#3b82f6'),
    위임내역등록: tone('#3730a3', '#e0e7ff', '#818cf8'),
    청구등록: tone('#9d174d', '#fce7f3', '#f472b6'),
    청구완료: tone('#166534', '#dcfce7', '#bbf7d0'),
    서류준비: tone('#9a3412', '#fff7ed', '#fb923c'),
    서류전송: tone('#15803d', '#f0fdf4', '#4ade80'),
  }),
  /** Device that an external document is for. */
  matchCategory: table({
    가정용: tone('#065f46', '#d1fae5'),
    휴대용: tone('#1e40af', '#dbeafe'),
    동시접수: tone('#9a3412', '#fed7aa'),
  }),
  /** Claim progress in the order list and the order. */
  orderClaim: table(
    {
      청구완료: tone('#28a745', '#f0fdf4', '#28a745'),
      청구진행중: tone('#f59e0b', '#fffbeb', '#f59e0b'),
      서류준비중: tone('#3b82f6', '#eff6ff', '#3b82f6'),
      정보입력중: tone('#06b6d4', '#ecfeff', '#06b6d4'),
      반려: tone('#ef4444', '#fef2f2', '#ef4444'),
    },
    tone('#94a3b8', '#f1f5f9', '#94a3b8'),
  ),

  /** Benefit and diabetes types on boards. */
  boardPatient: table(
    {
      ...benefit,
      제1형당뇨: tinted('#7c3aed', '139, 92, 246'),
      제2형당뇨: tinted('#0369a1', '14, 165, 233'),
      임신성당뇨: tinted('#db2777', '236, 72, 153'),
    },
    notEntered,
  ),
  /** The class of a client in client lists and pickers. */
  clientTarget: table({ ...benefit, ...kinds }, tinted('#cc5803', '204, 88, 3')),
  /** Benefit types in claim forms and in the dialogs before a run. */
  formPatient: table(
    {
      기초: tone('#be185d', '#fce7f3', '#db2777'),
      차상위: tone('#b45309', '#fef3c7', '#d97706'),
      의료급여: tone('#6d28d9', '#ede9fe', '#7c3aed'),
      산소: kinds.산소,
      미등록: tone('#6b7280', '#f3f4f6', '#9ca3af'),
    },
    tone('#1e40af', '#dbeafe', '#0d6efd'),
  ),
  clientKind: table({
    급여: tone('#6366f1', 'rgba(99, 102, 241, 0.1)'),
    비급여: tone('#0f4c5c', 'rgba(15, 76, 92, 0.1)'),
  }),

  deposit: table({
    입금: { ...softTone.blue, border: softTone.blue.dot },
    '금액 상이': { ...softTone.amber, border: softTone.amber.dot },
    미입금: { ...softTone.red, border: softTone.red.dot },
  }),
  virtualAccount: table({
    등록대기: tone('#374151', '#f3f4f6'),
    등록실패: tone('#dc2626', '#fef2f2'),
    납부: tone('#059669', '#ecfdf5'),
    미납: tone('#ea580c', '#fff7ed'),
  }),

  stock: table({
    품절: tone('#c13535', '#fef2f2'),
    부족: tone('#a86a1c', '#fffbeb'),
    안전: tone('#1a6b7a', '#e8f4f6'),
    충분: tone('#03875b', '#ecfdf5'),
  }),
  shop: table({
    haimedi: tone('#1e40af', '#dbeafe', '#93c5fd'),
    eroum: tone('#065f46', '#d1fae5', '#6ee7b7'),
    kaha: tone('#9a3412', '#ffedd5', '#fdba74'),
    medall: tone('#6b21a8', '#f3e8ff', '#d8b4fe'),
  }),
  /** The shop of an item, where its details are shown. */
  shopDetail: table(
    { haimedi: tone('#2563eb', '#eff6ff', '#bfdbfe') },
    tone('#059669', '#ecfdf5', '#a7f3d0'),
  ),
  /** Accents of the delivery board. */
  delivery: table({
    내방: tinted('#0ea5e9', '14, 165, 233'),
    '물류 (기관배송)': tinted('#8b5cf6', '139, 92, 246'),
    택배: tinted('#f59e0b', '245, 158, 11'),
    소독업체: tinted('#10b981', '16, 185, 129'),
    공급업체: tinted('#ec4899', '236, 72, 153'),
  }),
  /** Kind of an order, and tabs of the order list. */
  orderKind: table({
    전체: toneNames.brand,
    ...kinds,
    구입: softTone.slate,
    반품: tone('#be123c', '#ffe9ec'),
    'A/S': tone('#c2410c', '#ffefe0'),
    배송: tone('#0e7490', '#dcf6fb'),
  }),
  rentalState: table({ 대여중: softTone.green, 회수: softTone.amber, 중지: softTone.red }),
  deliveryState: table({
    배송완료: softTone.green,
    회수중: softTone.amber,
    회수완료: softTone.red,
    배송중: softTone.blue,
  }),
  /** Delivery states shown to manufacturers. */
  partnerDelivery: table({
    배송대기: softTone.amber,
    배송중: toneNames.brand,
    배송완료: softTone.green,
    취소: softTone.red,
    회수완료: softTone.red,
  }),
  /** Steps of returns and repairs. */
  requestStep: table({
    승인: softTone.blue,
    회수: softTone.amber,
    수리중: softTone.amber,
    검수: softTone.violet,
    '환불/교환': softTone.green,
    완료: softTone.green,
  }),
  returnReason: table({
    '다른 물건': softTone.blue,
    파손: softTone.red,
    불량: softTone.amber,
    '단순 변심': softTone.violet,
  }),
  /** Events of an oxygen concentrator. */
  deviceHistory: table({
    대여: tone('#1d4ed8', '#dbeafe', '#93c5fd'),
    회수: tone('#be123c', '#ffe4e6', '#fda4af'),
    교체: tone('#c2410c', '#fff7ed', '#fdba74'),
    청구: tone('#15803d', '#dcfce7', '#86efac'),
    점검: tone('#166534', '#f0fdf4', '#86efac'),
    중지: tone('#b45309', '#fef3c7', '#fcd34d'),
    재개: tone('#065f46', '#d1fae5', '#6ee7b7'),
    등록: tone('#0e7490', '#cffafe', '#67e8f9'),
    입원: tone('#db2777', '#fce7f3', '#f9a8d4'),
    사망: tone('#7c3aed', '#f3e8ff', '#c4b5fd'),
  }),
  /** Reasons why an oxygen concentrator is not in use. */
  deviceSchedule: table({
    입원: tone('#db2777', '#fce7f3', '#f9a8d4'),
    회수: tone('#dc2626', '#fee2e2', '#fca5a5'),
    기타: tone('#1d4ed8', '#dbeafe', '#93c5fd'),
    사망: tone('#7c3aed', '#f3e8ff', '#c4b5fd'),
  }),
  /** Type and state of inspections, at patients' homes and of returned devices. */
  inspection: table({
    정기점검: softTone.violet,
    필터교체: softTone.blue,
    대기: softTone.amber,
    진행중: softTone.blue,
    완료: softTone.green,
    점검완료: softTone.green,
  }),
  announcement: table(
    {
      info: tone('#0369a1', '#e0f2fe'),
      update: tone('#15803d', '#dcfce7'),
      inspection: tone('#b45309', '#fef9c3'),
      emergency: tone('#b91c1c', '#fee2e2'),
      event: tone('#be185d', '#fce7f3'),
      notice: tone('#0e7490', '#cffafe'),
    },
    tone('#374151', '#f3f4f6'),
  ),
  releaseNote: table({ 신규: toneNames.brand, 개선: softTone.green, 수정: softTone.amber }),
  suspended: suspendedTone,
} as const
