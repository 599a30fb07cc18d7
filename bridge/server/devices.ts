import { accepts, list, optional } from './path'

/** An oxygen concentrator. */
export interface OxygenDevice {
  num: number
  /** Management number: the barcode of the stock item. */
  oxy_number: string
  oxy_name?: string
  /** 1 rented, 0 in stock; a number or a text. */
  oxy_status?: number | string
  /** 0 for a portable unit, 1 for one at home. */
  oxy_rental_type?: number | string | null
  /** 0 in the shop, 1 insured, 2 not insured, 3 basic recipient, 4 near-poor. */
  oxy_rental_status?: number | string | null
  /** The renter's name; "매장" for a device in stock. */
  oxy_rental_name?: string | null
  /** When it was registered. */
  oxy_valid_start_date?: string | null
  rental_id?: number | string | null
  order_id?: number | string | null
  rental_start?: string | null
  rental_end?: string | null
  oxy_rental_start?: string | null
  oxy_rental_end?: string | null
  /** Of the renter and the order. */
  customer_type?: string | null
  oxygen_start?: string | null
  ot_number?: string | null
  ot_resident?: string | null
  ot_phone1?: string | null
  ot_phone2?: string | null
  ot_address?: string | null
  ot_addressdetail?: string | null
  /** The renter's two units, if a claim names them. */
  home_oxygen_number?: string | null
  mobile_oxygen_number?: string | null
  oxy_memo?: string | null
}

/** A possible replacement for a device; `oxy_num` is its `num`. */
export interface ReplacementCandidate extends Omit<OxygenDevice, 'num'> {
  oxy_num: number
  name2?: string | null
  name3?: string | null
  /** Its stock item. */
  product_id: number | string | null
  /** Another customer has it. */
  is_rented: boolean
  /** Number of devices in that rental. */
  rental_device_count?: number | string | null
}

/** An event in the history of a device. */
export interface OxygenHistoryEntry {
  num: number
  oxy_number?: string | null
  history_type?: string | null
  category?: string | null
  customer_name?: string | null
  notes?: string | null
  created_at?: string | null
}
type HistoryFields = Omit<OxygenHistoryEntry, 'num'> & { rental_id?: number | string }

/** Days on which a device is not used: a stay in hospital, the patient's death. */
export interface OxygenSchedule {
  num: number
  schedule_type: string
  start_date: string
  end_date?: string | null
  notes?: string | null
}
type ScheduleFields = Omit<OxygenSchedule, 'num'> & { oxy_number: string }

interface ReturnFacts {
  /** "YYYY-MM-DD" */
  returnDate?: string
  returnReason?: string
  returnManager?: string
}
type Id = number | string | null

export const devicePaths = {
  'GET /getOxygenList': accepts<{ search?: string }>('companykey').returns({ data: list<OxygenDevice>() }),
  'GET /getOxygenNameByNumber': accepts<{ oxyNumber: string }>('companykey').returns({
    data: optional<{ oxyName?: string | null }>(),
  }),
  /** A unit for the shop's own stock. */
  'POST /registerOxygen':
    accepts<
      Pick<
        OxygenDevice,
        | 'oxy_number'
        | 'oxy_name'
        | 'oxy_status'
        | 'oxy_rental_type'
        | 'oxy_rental_name'
        | 'oxy_rental_status'
        | 'oxy_rental_start'
        | 'oxy_rental_end'
      >
    >('companykey'),
  'DELETE /deleteOxygen': accepts<{ num: number }>('companykey', { sends: 'body' }),
  'POST /updateOxygenMemo': accepts<{ num: number; memo: string }>('companykey').edits(),
  'POST /updateOxygen': accepts<Partial<OxygenDevice> & { num: number }>('companykey').edits(),

  'GET /getOxygenHistory': accepts<{ oxy_number?: string; rental_id?: number | string }>(
    'companykey',
  ).returns({
    data: list<OxygenHistoryEntry>(),
  }),
  'POST /createOxygenHistory': accepts<HistoryFields>('companykey'),
  'POST /updateOxygenHistory': accepts<HistoryFields & { num: number }>('companykey').edits(),
  'DELETE /deleteOxygenHistory': accepts<{ num: number }>('companykey', { sends: 'body' }),

  'GET /getOxygenSchedules': accepts<{ oxy_number: string }>('companykey').returns({
    data: list<OxygenSchedule>(),
  }),
  'POST /createOxygenSchedule': accepts<ScheduleFields>('companykey'),
  'POST /updateOxygenSchedule': accepts<ScheduleFields & { num: number }>('companykey').edits(),
  'DELETE /deleteOxygenSchedule': accepts<{ num: number }>('companykey', { sends: 'body' }),

  /** Either number identifies the rental. */
  'POST /stopRental': accepts<ReturnFacts & { orderId?: Id; rentalId?: Id }>('companykey').returns({
    message: optional<string>(),
  }),
  'POST /partialStopRental': accepts<ReturnFacts & { rentalId: Id; oxygenNums: number[] }>('companykey'),

  /** Devices of one kind, except those of the rental itself. */
  'GET /getReplaceableOxygens': accepts<{ kind: string; includeRented: 1; excludeRentalId?: Id }>().returns({
    data: list<ReplacementCandidate>(),
  }),
  'POST /replaceOxygenItem': accepts<{
    rental_id: Id
    order_id: Id
    old_product_id: Id
    new_product_id: Id
    old_barcode: string
    new_barcode: string
    reason: string
  }>(),
  /** Moves the claims of an order to another device. */
  'POST /oxygenClaimData/updateOxygenNumber': accepts<{
    orderId: Id
    oldOxyNumber: string
    newOxyNumber: string
    oxygenType: 'home' | 'mobile'
    startDate: null
  }>('companykey').overwrites(),
}
