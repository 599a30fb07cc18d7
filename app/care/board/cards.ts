/*
 * Describes the cards of the care board as data: the list each one shows, its columns, filters and
 * sorting, and what its buttons and rows do. The makers at the top hold shared widths and formats;
 * `careCards` spreads them into columns and overrides single properties, so a later property wins
 * over a spread one. The actions themselves come from the neighbouring modules. The only derived
 * state here is the set of shared names, which follows the list of discounts.
 */
import { computed } from 'vue'
import type { ElectricDiscountTarget } from '@bridge/server'
import { birthText, sharedNames } from '@/clients'
import { dayOf } from '@/core/text/days'
import { tones, type Tone } from '@/shell/theme'
import type { Column, IconName } from '@/shell/ui'
import { VISIT_CYCLE_MONTHS } from '../visit-cycles'
import { addDiscounts, deleteDiscount, openDiscount, setApplyDate } from './discounts'
import { INSPECTION_STATUSES, RETRIEVAL_STATUSES, type Target } from './inspections'
import { deleteRecipient, openRecipient, registerRecipients } from './livelihood'
import { openCustomer, openTerminated } from './people'
import { deleteUnit, editMemo, manageRentals, openUnit, registerUnit } from './stock'
import type { Unit } from './units'
import type { CareBoard, CareList } from './useCareBoard'
import {
  addRetrieval,
  addTargets,
  deleteRetrieval,
  deleteTarget,
  editReplaceDate,
  openRetrieval,
  openSheet,
  setStatus,
} from './visits'

/** A column whose cells may hold controls. A click on a control does not open the row. */
export interface CareColumn<Row extends object> extends Column<Row> {
  tone?: (value: string) => Tone
  /** Shows each item of a list, or each line of a text, on its own line. */
  lines?: boolean
  /** A badge behind the text, with its tooltip. */
  mark?: (row: Row) => { label: string; title: string } | false
  press?: (row: Row) => unknown
  /** Options of a dropdown, which always shows the stored value. */
  choices?: readonly string[]
  /**
   * Stores the chosen value. If that is refused, the dropdown still shows the old one, because it
   * follows the stored value and not the click.
   */
  choose?: (row: Row, value: string) => Promise<unknown>
  /** Makes the cell a date field. An emptied field gives "". */
  pickDay?: (row: Row, day: string) => Promise<unknown>
}

/**
 * `Row` ties the list, the columns and the row actions of one card together, so that a column
 * cannot be given a handler for other rows.
 */
export interface CareCard<Row extends object> {
  /**
   * Each card below has the key of the list it shows. The type accepts any key of `lists` and does
   * not check that the two belong together.
   */
  key: keyof CareBoard['lists']
  title: string
  list: CareList<Row>
  columns: readonly CareColumn<Row>[]
  /** Options in the card's header: filter by kind, and sorting. */
  kinds?: readonly string[]
  orders?: readonly { value: 'asc' | 'desc'; label: string }[]
  /** Two columns wide. */
  isWide?: boolean
  /** Sorting does not return to page 1. */
  keepsPage?: boolean
  /**
   * The values by which the rows can be filtered in the status column.
   */
  statuses?: readonly string[]
  add?: { label: string; icon: IconName; press: () => unknown }
  open: (row: Row) => unknown
  remove?: (row: Row) => unknown
  rowClass?: (row: Row) => string
}

/**
 * Null, undefined, an empty text and also 0 become a dash.
 */
const orDash = (value: unknown) => String(value || '-')

const name = (key: string, label = '성명') =>
  ({ key, label, type: 'name', width: '15.5%', format: orDash, wrap: true }) as const
/** Dates and numbers fill their columns, so nearly all of the width grows with the letters. */
const day = (key: string, label: string) =>
  ({
    key,
    label,
    type: 'date',
    width: 'calc(27px + 58px * var(--type-scale))',
    format: (value: unknown) => dayOf(value) || '-',
  }) as const
/** At the card's edge the date keeps a wider margin; see `CareCard`. */
const outerDay = (key: string, label: string) =>
  ({ ...day(key, label), width: 'calc(32px + 58px * var(--type-scale))' }) as const
const kind = { key: 'rentalType', label: '구분', type: 'status', width: '57px', format: orDash } as const
const product = (key: string) => ({ key, label: '제품명', least: 56, format: orDash, lines: true })
/**
 * At a type scale of 1 the width is 10 + 78 = 88 px, the same as `least`. At 1.5 it is 10 + 117 =
 * 127 px: only the part for the digits grows.
 */
const number = (key: string, label = '제품바코드') => ({
  key,
  label,
  width: 'calc(10px + 78px * var(--type-scale))',
  least: 88,
  format: orDash,
})
/**
 * Used with `map` on a group of columns. The status columns are added after the `map` and so do
 * not get `sort`.
 */
const sorted = <Of extends object>(column: Of) => ({ ...column, sort: true })
/** One unit per line, so that no number is cut off. */
const units = <Of extends object>(column: Of) => ({
  ...column,
  // "H-3, P-3" becomes "H-3," and "P-3" on two lines. The comma stays, and a text without ", " is
  // unchanged.
  format: (value: unknown) => orDash(value).replaceAll(', ', ',\n'),
})
const oxyNumber = units({
  ...number('oxyNumber', '관리번호'),
  width: 'calc(10px + 81px * var(--type-scale))',
})
/**
 * The name has to stay first: the card of ended rentals replaces `PERSON[0]` with a version that
 * has a badge and takes the others with `slice(1)`.
 */
const PERSON = [name('name'), oxyNumber, units(product('oxyName')), kind]
const KINDS = ['가정용', '휴대용']
const BY_DAY = [
  { value: 'desc', label: '최신순' },
  { value: 'asc', label: '오래된순' },
] as const
const BY_NAME = [
  { value: 'asc', label: '가나다순' },
  { value: 'desc', label: '역순' },
] as const

/**
 * One table for two columns: the statuses, and the inspection types in the 점검대상 card.
 */
const tone = (value: string) => tones.inspection[value]
const status = { key: 'status', label: '진행상태', type: 'status', width: '82px', tone } as const

export function careCards(board: CareBoard) {
  const { lists } = board
  // Checks a card against its own row type and then drops that type, because cards with different
  // rows would not fit into one array. From then on the compiler no longer notices a row passed to
  // the wrong card, so handlers must only get rows of their own list.
  const card = <Row extends object>(about: CareCard<Row>) => about as unknown as CareCard<object>
  const memo = {
    key: 'memo',
    label: '메모',
    width: '80px',
    format: orDash,
    // Both cards that list units share this column, so a memo is edited in the same way for rented
    // units and for those in stock.
    press: (unit: Unit) => editMemo(board, unit),
  }
  /** Names of several rows: of namesakes, or of a patient with two devices. */
  const shared = computed(() =>
    sharedNames(lists.electricDiscount.all.map(({ patient_name }) => ({ name: patient_name }))),
  )
  // A name that occurs once stands alone. A shared one gets the unit number or, if there is none,
  // the birth date: "김하늘 H-2" or "김하늘 28.01.01". A missing name is never looked up and gives a
  // dash.
  const nameOf = ({ patient_name: name, patient_ssn, oxy_number }: ElectricDiscountTarget) =>
    name && shared.value.has(name) ? `${name} ${oxy_number || birthText(patient_ssn)}` : orDash(name)
  // Shared by 제품현황 and 재고현황. Both add further columns behind the date, so it is not at the card's
  // edge and needs no `outerDay`.
  const unit = [
    product('productName'),
    number('barcode'),
    { ...kind, width: '50px' },
    day('regDate', '등록일'),
  ]
  return [
    card({
      key: 'customer',
      title: '고객명단',
      list: lists.customer,
      kinds: [...KINDS, '동시접수'],
      columns: [...PERSON, day('startDate', '대여시작일'), outerDay('endDate', '대여종료일')],
      open: (row) => openCustomer(board, row),
    }),
    card({
      key: 'terminated',
      title: '해지자',
      list: lists.terminated,
      columns: [
        {
          ...PERSON[0],
          // The badge appears only while another device of the same order is still rented;
          // otherwise the result is false and the name stands alone.
          mark: ({ isPartial }) =>
            isPartial && { label: '부분 회수', title: '같은 주문서의 다른 산소발생기는 아직 대여 중입니다' },
        },
        ...PERSON.slice(1),
        day('regDate', '등록일'),
        outerDay('expDate', '만료일'),
      ],
      open: (row) => openTerminated(board, row),
    }),
    card({
      key: 'retrievalInspection',
      title: '회수제품점검',
      list: lists.retrievalInspection,
      statuses: RETRIEVAL_STATUSES,
      columns: [
        ...[
          outerDay('returnDate', '회수일'),
          day('inspectionDate', '점검일'),
          { ...name('inspector', '점검자'), width: '50px' },
          product('productName'),
          number('productBarcode'),
        ].map(sorted),
        { ...status, width: '66px' },
      ],
      add: { label: '추가', icon: 'plus', press: () => addRetrieval(board) },
      open: (row) => openRetrieval(board, row),
      remove: (row) => deleteRetrieval(board, row),
    }),
    card({
      key: 'product',
      title: '제품현황',
      list: lists.product,
      kinds: KINDS,
      orders: BY_DAY,
      keepsPage: true,
      columns: [...unit, name('renter', '대여자'), memo],
      add: { label: '대여 관리', icon: 'swap', press: () => manageRentals(board) },
      open: (row) => openUnit(board, row),
    }),
    card({
      key: 'inventory',
      title: '재고현황',
      list: lists.inventory,
      kinds: KINDS,
      orders: BY_DAY,
      keepsPage: true,
      columns: [...unit, memo],
      add: { label: '등록', icon: 'plus', press: () => registerUnit(board) },
      open: (row) => openUnit(board, row),
      remove: (row) => deleteUnit(board, row),
    }),
    card({
      key: 'filter',
      title: '점검대상',
      list: lists.filter,
      isWide: true,
      statuses: INSPECTION_STATUSES,
      columns: [
        ...[
          { key: 'inspectionType', label: '구분', type: 'status', width: '80px', tone } as const,
          { ...name('name'), width: '92px' },
          {
            key: 'visitCycle',
            label: '방문주기',
            type: 'status',
            width: '78px',
            // Cycles are compared by their months: as texts, "1년" would come before "3개월". A cycle
            // that is not in the table gives an empty value.
            value: ({ visitCycle }: Target) => VISIT_CYCLE_MONTHS[visitCycle] ?? '',
            // Shows the stored text; the number of months is only there for comparing.
            format: (_: number, { visitCycle }: Target) => orDash(visitCycle),
          } as const,
          { ...day('replaceDate', '교체예정일'), press: (row: Target) => editReplaceDate(board, row) },
          { ...product('productNames'), width: '190px' },
          { ...number('barcodes'), width: '92px', lines: true },
          { key: 'address', label: '주소', least: 116, format: orDash },
        ].map(sorted),
        { ...status, choices: INSPECTION_STATUSES, choose: (row, value) => setStatus(board, row, value) },
      ],
      add: { label: '추가', icon: 'plus', press: () => addTargets(board) },
      // Clicks on the date or the status dropdown do not get here, since those cells have their
      // own controls.
      open: (row) => openSheet(board, row),
      remove: (row) => deleteTarget(board, row),
      rowClass: ({ isUrgent }) => (isUrgent ? 'urgent-row' : ''),
    }),
    card({
      key: 'electricDiscount',
      title: '전기세 감면',
      list: lists.electricDiscount,
      columns: [
        { key: 'patient_name', label: '대여자', least: 128, format: (_, target) => nameOf(target) },
        day('rental_start', '처방시작일'),
        day('rental_end', '처방종료일'),
        {
          ...day('kepco_apply_date', '한전신청날짜'),
          width: '148px',
          // `value` is "" if the user empties the field, so this call also clears a date.
          pickDay: (target, value) => setApplyDate(board, target, value),
        },
      ],
      add: { label: '추가', icon: 'plus', press: () => addDiscounts(board) },
      open: openDiscount,
      remove: (row) => deleteDiscount(board, row),
    }),
    card({
      key: 'basicRecipient',
      title: '기초수급자',
      list: lists.basicRecipient,
      orders: BY_NAME,
      columns: [
        { ...name('name', '대여자'), width: '17.5%' },
        { ...kind, value: () => '기초', tone: () => tones.clientTarget.기초 },
        oxyNumber,
        units(product('productName')),
      ],
      add: { label: '등록/전환', icon: 'plus', press: () => registerRecipients(board) },
      open: (row) => openRecipient(board, row),
      remove: (row) => deleteRecipient(board, row),
    }),
  ]
}
