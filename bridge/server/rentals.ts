import { accepts, list, optional } from './path'

/** A rental in lists. Days are "YYYY-MM-DD". */
export interface RentalListRow {
  /** The order's number. */
  num: number
  name?: string | null
  /** 인정번호, or the resident number. */
  number?: string | null
  /** Comma-separated. */
  product_name?: string | null
  manager?: string | null
  rental_start?: string | null
  rental_end?: string | null
  diabetes_start?: string | null
  diabetes_end?: string | null
  /** 0 rented, 1 collected, 2 stopped, 3 cancelled. */
  rental_status?: number | null
  delivery_status?: number | null
  claim_status?: number | string | null
  orderdate?: string | null
}

export interface RentalQuery {
  /** "basic", "oxygen", "assistance" or "diabetes". */
  type: string
  rentalSearch: string
  /** "YYYY-MM-DD"; "" for no limit. */
  startDate: string
  endDate: string
  companykey: number | string | null
  page: number
  contentsSize: number
  /** "" general, "o" oxygen, "a" assistive. */
  rental_type?: string
  rental_status?: number | null
  delivery_status?: number | null
  payment_type?: string | null
  sort_key?: string | null
  sort_dir?: 'asc' | 'desc' | null
  /** The server may leave the count out. */
  skipCount: boolean
}

/** What happened to a rental: an extension, a payment, a collection ... */
export interface RentalHistoryEntry {
  num: number
  /** "연장", "결제", "회수", "회수취소", "부분회수취소", "중지", "중지취소" or "기타". */
  type: string
  /** If empty, `created_at` applies. */
  date?: string | null
  created_at?: string | null
  memo?: string | null
  /** "현금", "카드", "가상계좌" or "CMS"; empty if nothing was paid. */
  payment_type?: string | null
  payment_amount?: string | number | null
  /** "대기", "미납", "납부" or "완료". */
  payment_status?: string | null
}

interface NewRentalEntry {
  type: string
  paymentType: string | null
  paymentNumber: string | null
  paymentAmount: number | null
  paymentStatus: string | null
  memo: string
  /** ISO timestamp. */
  date: string
}

/** Fields of an order that the rental page can change. Missing fields stay unchanged. */
export interface RentalChange {
  rental_start?: string | null
  rental_end?: string | null
  rental_status?: number
  oxygen_first_start?: string | null
  oxygen_start?: string | null
  oxygen_end?: string | null
  diabetes_start?: string | null
  diabetes_end?: string | null
  delivery_method?: number
  delivery_status?: number
  delivery_date?: string | null
  delivery_time?: number
}

export const rentalPaths = {
  'POST /getRentalList': accepts<{ params: RentalQuery }>().returns({
    rentals: list<RentalListRow>(),
    totalItems: optional<number>(),
    totalPages: optional<number>(),
  }),
  /** `rental_id` is the order's number. */
  'POST /extendRental': accepts<{ rental_id: number; extend_months: number }>('companykey'),
  'POST /updateRental/:orderId': accepts<RentalChange>().edits(),
  /** The order's number is sent in the URL and in the body. */
  'POST /cancelStopRental/:id': accepts<{ orderId: number }>('companykey').returns({
    message: optional<string>(),
  }),
  'GET /getRentalHistory/:orderId': accepts().returns({ data: list<RentalHistoryEntry>() }),
  'POST /saveRentalHistory': accepts<NewRentalEntry & { orderId: number; rentalId: number | null }>(),
  'DELETE /deleteRentalHistory/:num': accepts(),
  'PUT /updateRentalHistoryMemo/:num': accepts<{ memo: string | null }>().edits(),
  'PUT /updateRentalHistoryPaymentStatus/:num': accepts<{ payment_status: string }>().overwrites(),
  /** Each pair is processed independently. */
  'POST /bulkReplaceOxygenItems': accepts<{ replaceItems: { oxygenNum: number; newOxygenNum: number }[] }>(
    'companykey',
  ).returns({
    results: {
      success: list<object>(),
      failed: list<{ error?: string; oldOxyNumber?: string; oxygenNum?: number }>(),
    },
  }),
}
