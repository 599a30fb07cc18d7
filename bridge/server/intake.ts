import { accepts, list, optional } from './path'

type DocumentStatus = 'ready' | 'missing'

/** The results of a first consultation. */
interface IntakeAnswers {
  isNew: boolean
  purchaseType: string | null
  eligibility: string | null
  assistiveProduct: string | null
  diabetesProduct: string | null
}

export interface NewIntakeRecord extends IntakeAnswers {
  patientName: string
  patientPhone: string
  /** Document statuses by document key. */
  documents: Record<string, DocumentStatus>
  patientResidentNumber: string
  patientGuardianPhone: string
  patientZipCode: string
  patientAddress: string
  patientAddressDetail: string
  /** The customer's client record, if there is one. */
  recipientId?: number
}

/** A stored consultation. The customer's fields have no prefix "patient". */
export interface IntakeRecord
  extends
    Partial<IntakeAnswers>,
    Partial<
      Record<
        'phone' | 'residentNumber' | 'guardianPhone' | 'zipCode' | 'address' | 'addressDetail' | 'time',
        string | null
      >
    > {
  id: number
  name: string
  /** A record, or its JSON text. */
  documents?: Record<string, string> | string | null
  recipientId?: number | null
}

export const intakePaths = {
  'POST /intake/save': accepts<NewIntakeRecord>('companykey'),
  /** The latest ones first. */
  'POST /intake/list': accepts<{ limit: number }>('companykey').returns({ data: list<IntakeRecord>() }),
  'POST /intake/delete/:id': accepts('companykey'),
  'POST /intake/deleteAll': accepts('companykey').returns({ message: optional<string>() }),
}
