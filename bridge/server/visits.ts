import { accepts, list } from './path'

type Text = string | null
/** 1 or 0. */
type Flag = number | null

/** Fields of a unit's card besides its visits. Days are "YYYY-MM-DD". */
interface CareCardFields {
  patient_name?: Text
  birth_date?: Text
  patient_phone?: Text
  provider_name?: Text
  provider_phone?: Text
  provider_callcenter?: Text
  /** Management number of the unit. */
  device_number?: Text
  device_name?: Text
  /** "home" or "portable" */
  device_type?: Text
  contract_period?: Text
  check_date?: Text
  edu_date?: Text
  install_date?: Text
  retrieve_date?: Text
  notes?: Text
  perf_check_equipment?: Flag
  perf_check_alarm?: Flag
  perf_check_cleaning?: Flag
  edu_check_usage?: Flag
  edu_check_emergency?: Flag
  edu_check_other?: Flag
  /** The latest inspection. The card does not show it. */
  flow_rate_lpm?: string | number | null
  oxygen_concentration?: string | number | null
  alarm_working?: Flag
  actions_taken?: Text
  inspection_result?: Text
  /** Images as data URLs. */
  inspector_sign?: Text
  patient_sign?: Text
}
type CareVisitField =
  | 'visit_date'
  | 'flow_rate'
  | 'oxygen_concentration'
  | 'noise_level'
  | 'alarm_working'
  | 'actions_taken'
  | 'inspection_result'
  | 'inspector_sign'
  | 'patient_sign'

/** The card of one unit at a patient's home. */
export interface StoredCareCard extends CareCardFields {
  num: number
  /** The order with which the patient got the unit. */
  patient_id?: number | string | null
  visit_rows?: Partial<Record<CareVisitField, string | number | null>>[] | null
}
/** Requests name the fields of visits differently from responses. */
export interface CareCardToSave extends CareCardFields {
  /** Null: a new card. */
  num: number | null
  patient_id: number | null
  visit_rows: Record<
    | 'date'
    | 'flowRate'
    | 'oxygenConc'
    | 'noiseLevel'
    | 'alarmStatus'
    | 'actions'
    | 'result'
    | 'inspectorSign'
    | 'patientSign',
    string
  >[]
}

export type SheetField =
  | 'patient_name'
  | 'company_name'
  | 'manager_name'
  | 'first_rental_date'
  | 'contract_date'
  | 'visit_cycle'
  | 'device_model'
  | 'oxy_number'
  | 'memo'
export type SheetVisitField =
  | 'visit_date'
  | 'disinfection'
  | 'flow_rate'
  | 'oxygen_concentration'
  | 'noise_level'
  | 'replacement_part'
  | 'inspection_result'
  | 'patient_confirm'
  | 'inspector_confirm'

/** Records of staff visits to oxygen patients. */
export const visitPaths = {
  /** The cards of these comma-separated units at this patient; without units, the cards of the order. */
  'POST /getOxygenCareByDevices': accepts<{
    patientId: number | null
    deviceNumbers?: string
    patientName?: string
  }>('companykey').returns({ data: list<StoredCareCard>() }),
  'POST /saveOxygenCareList': accepts<{ records: CareCardToSave[] }>('companykey').edits(),

  /** One row per visit, each with the fields of the sheet. Without visits, one row that has no `visit_date`. */
  'GET /getInspectionSheetDetail/:sheetNum': accepts().returns({
    data: list<Partial<Record<SheetField | SheetVisitField, Text>>>(),
  }),
  /** Replaces all stored visits. */
  'PUT /updateInspectionSheet': accepts<
    { num: number; rows: Record<SheetVisitField, Text>[] } & Record<SheetField, Text>
  >().edits(),
}
