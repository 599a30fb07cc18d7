import { list, takes } from './path'

/** An oxygen concentrator. */
export interface OxygenDevice {
  num: number
  /** Management number: the barcode of the stock item. */
  oxy_number: string
  oxy_name?: string
  /** 1 rented, 0 in stock; a number or a text. */
  oxy_status?: number | string
  /** 1 for a home unit. */
  oxy_rental_type?: number | string
  oxy_rental_name?: string
  rental_id?: number | string | null
  order_id?: number | string | null
  rental_start?: string | null
  rental_end?: string | null
  oxy_rental_start?: string | null
  oxy_rental_end?: string | null
}

export interface OxygenHistoryEntry {
  num: number
  history_type?: string
  category?: string
  customer_name?: string
  notes?: string
  created_at?: string
}

interface ReturnFacts {
  /** "YYYY-MM-DD" */
  returnDate?: string
  returnReason?: string
  returnManager?: string
}
type Id = number | string | null

export const devicePaths = {
  'GET /getOxygenList': takes<{ search?: string }>('companykey').gives({ data: list<OxygenDevice>() }),
  'GET /getOxygenHistory': takes<{ oxy_number?: string; rental_id?: number }>('companykey').gives({
    data: list<OxygenHistoryEntry>(),
  }),
  /** The rental is found by either number. */
  'POST /stopRental': takes<ReturnFacts & { orderId?: Id; rentalId?: Id }>('companykey'),
  'POST /partialStopRental': takes<ReturnFacts & { rentalId: Id; oxygenNums: number[] }>('companykey'),
}
