import { list, maybe, takes } from './path'

type DocumentStatus = 'ready' | 'missing'

/** What a first consultation came to. */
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
  /** The papers by their keys. */
  documents: Record<string, DocumentStatus>
  patientResidentNumber: string
  patientGuardianPhone: string
  patientZipCode: string
  patientAddress: string
  patientAddressDetail: string
  /** The client that the customer is already. */
  recipientId?: number
}

/** A stored consultation; the customer's fields have lost their "patient". */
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
  'POST /intake/save': takes<NewIntakeRecord>('companykey'),
  /** The latest ones first. */
  'POST /intake/list': takes<{ limit: number }>('companykey').gives({ data: list<IntakeRecord>() }),
  'POST /intake/delete/:id': takes('companykey'),
  'POST /intake/deleteAll': takes('companykey').gives({ message: maybe<string>() }),
}
