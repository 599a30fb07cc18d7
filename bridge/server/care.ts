import { accepts, list, optional, required } from './path'

/** An order whose concentrators were returned, all or some of them. */
export interface TerminatedOrder {
  num: number
  order_name?: string | null
  /** Resident number. */
  number?: string | null
  phone1?: string | null
  orderdate?: string | null
  return_date?: string | null
  address?: string | null
  /** Comma-separated management numbers, products and kinds. */
  oxy_numbers?: string | null
  oxy_names?: string | null
  oxy_types?: string | null
  /** 1: other devices of the order are still rented. */
  is_partial?: number | null
}

/** A patient with an electricity discount, and the unit that it is granted for. */
export interface ElectricDiscountTarget extends Partial<
  Record<
    | 'product_name'
    | 'oxy_number'
    | 'rental_type'
    | 'patient_name'
    | 'patient_ssn'
    | 'rental_start'
    | 'rental_end'
    | 'address',
    string | null
  >
> {
  num: number
  order_id?: number | string | null
  /** When the discount was requested from the power company. */
  kepco_apply_date?: string | null
  return_date?: string | null
  return_reason?: string | null
}
export type NewDiscountTarget = Omit<
  ElectricDiscountTarget,
  'num' | 'kepco_apply_date' | 'return_date' | 'return_reason'
> & { companykey: number | string }

/** A patient whose unit is inspected at regular intervals. */
export interface InspectionTarget extends Partial<
  Record<
    'oxy_number' | 'oxy_name' | 'patient_ssn' | 'patient_name' | 'replace_date' | 'address',
    string | null
  >
> {
  num: number
  /** "정기점검" or "필터교체". */
  inspection_type?: string | null
  /** "1개월", "2개월", "3개월", "6개월" or "1년". */
  visit_cycle?: string | null
  /** "대기", "진행중" or "완료". */
  status?: string | null
  order_id?: number | string | null
}
export type NewInspectionTarget = Omit<InspectionTarget, 'num' | 'status'> & {
  companykey: number | string
  /** The unit's `num`. */
  oxygen_id: number
}

/** The inspection of a returned unit. Results are "O" and "X", or "합격" and "불합격". */
export interface RetrievalInspection extends Partial<
  Record<
    | 'inspection_date'
    | 'inspector'
    | 'product_name'
    | 'dust_removal'
    | 'disinfectant'
    | 'exterior_cleaning'
    | 'primary_filter'
    | 'secondary_filter'
    | 'o2_concentration'
    | 'flow_meter'
    | 'vibration'
    | 'noise'
    | 'alarm'
    | 'judgment'
    | 'notes',
    string | null
  >
> {
  num: number
  /** The unit's management number. */
  product_barcode: string
  /** Set by the server. */
  return_date?: string | null
}
export type RetrievalFields = Omit<RetrievalInspection, 'num' | 'return_date'>

export const carePaths = {
  'GET /getTerminatedOxygenList': accepts('companykey').returns({ data: list<TerminatedOrder>() }),

  'GET /getElectricDiscounts': accepts<{ search: '' }>('companykey').returns({
    data: list<ElectricDiscountTarget>(),
  }),
  /** Patients who are already on the list are not added again. */
  'POST /addElectricDiscounts': accepts<{ targets: NewDiscountTarget[] }>().returns({
    affectedRows: optional<number>(),
  }),
  'DELETE /deleteElectricDiscount': accepts<{ num: number }>('companykey', { sends: 'body' }),
  'PUT /updateElectricDiscountKepcoDate': accepts<{ num: number; kepcoApplyDate: string | null }>(
    'companykey',
  ).edits(),

  'GET /getInspectionList': accepts('companykey').returns({ data: list<InspectionTarget>() }),
  'POST /addInspectionTargets': accepts<{ targets: NewInspectionTarget[] }>().returns({
    affectedRows: optional<number>(),
  }),
  'PUT /updateInspectionReplaceDate': accepts<{ num: number; replaceDate: string }>().edits(),
  /** A completed inspection gets its next date, which is returned. */
  'PUT /updateInspectionStatus': accepts<{ num: number; status: string }>()
    .returns({
      newReplaceDate: optional<string>(),
      newStatus: optional<string>(),
    })
    .overwrites(),
  'DELETE /deleteInspectionTarget/:num': accepts(),
  'GET /findOrCreateInspectionSheet/:targetNum': accepts().returns({ sheetNum: required<number>() }),

  'GET /getRetrievalInspections': accepts<{ product_barcode?: string }>('companykey').returns({
    data: list<RetrievalInspection>(),
  }),
  'POST /createRetrievalInspection': accepts<RetrievalFields>('companykey').returns({
    insertId: required<number>(),
  }),
  'PUT /updateRetrievalInspection': accepts<RetrievalFields & { num: number }>('companykey').edits(),
  'DELETE /deleteRetrievalInspection': accepts<{ num: number }>('companykey', { sends: 'body' }),
}
