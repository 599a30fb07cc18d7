/*
 * Converts the answers of an intake consultation between the form, the client records and the
 * stored consultation. A registered client becomes a search row, whose details can be copied into
 * the form and removed again without losing what was typed. `toRecord` prepares the answers for
 * storing and `answersFrom` rebuilds them from a stored row. The two records name the personal
 * fields differently, for example `patientName` and `name`, so a new field must be added on both
 * sides.
 */
import type { ClientRecord, IntakeRecord, NewIntakeRecord } from '@bridge/server'
import { isBenefitClient, ORDINARY } from '../client'
import { birthText } from '../namesakes'
import type { DocumentStatuses, IntakeCase } from './papers'

/**
 * Empty text stands for a missing value, so the fields can be compared and cleared without checks
 * for null.
 */
export interface ClientDetails {
  name: string
  phone: string
  residentNumber: string
  guardianPhone: string
  zipCode: string
  address: string
  addressDetail: string
}

/** A registered client in the search results. */
export interface SearchRow {
  id: number
  name: string
  phone: string
  /**
   * `detailsOf` uses the second number as the guardian's phone.
   */
  phone2: string
  number: string
  birth: string
  customerType: string
  eligibility: string
  address: string
  addressDetail: string
}

/** The answers so far. */
interface Answers extends Required<IntakeCase> {
  newPatient: ClientDetails
  selectedPatient: { id: number } | null
  documents: DocumentStatuses
}

/**
 * A function, so that each consultation gets its own object and edits don't leak into the next
 * one.
 */
const blankDetails = (): ClientDetails => ({
  name: '',
  phone: '',
  residentNumber: '',
  guardianPhone: '',
  zipCode: '',
  address: '',
  addressDetail: '',
})

/**
 * Null means not answered yet. For `isNew` this differs from false, which stands for a registered
 * client.
 */
export const blankAnswers = (): Answers => ({
  isNew: null,
  newPatient: blankDetails(),
  selectedPatient: null,
  purchaseType: null,
  eligibility: null,
  assistiveProduct: null,
  diabetesProduct: null,
  documents: {},
})

/**
 * Also read in reverse for `ELIGIBILITY_NAMES`, so the keys on the right must stay unique.
 */
const ELIGIBILITIES: Record<string, string> = { 기초: 'basic', 차상위: 'chasangwi', 의료급여: 'medical' }
/** "basic" → "기초" */
export const ELIGIBILITY_NAMES: Readonly<Record<string, string | undefined>> = {
  general: ORDINARY,
  ...Object.fromEntries(Object.entries(ELIGIBILITIES).map(([name, key]) => [key, name])),
}

/**
 * The eligibility comes from `target` for benefit clients and from `sub_type` for the others. 기초
 * becomes "basic"; a class without an entry, such as 감경, becomes "general".
 */
export const toSearchRow = (client: ClientRecord): SearchRow => ({
  id: client.id,
  name: client.name || '',
  phone: client.phone1 || '',
  phone2: client.phone2 || '',
  number: client.number || '',
  birth: birthText(client.number),
  customerType: client.customer_type || '',
  eligibility: ELIGIBILITIES[(isBenefitClient(client) ? client.target : client.sub_type) ?? ''] ?? 'general',
  address: client.address || '',
  addressDetail: client.address_detail || '',
})

/** The postcode stays empty until the next address search. */
export const detailsOf = (row: SearchRow): ClientDetails => ({
  ...blankDetails(),
  name: row.name,
  phone: row.phone,
  residentNumber: row.number,
  guardianPhone: row.phone2,
  address: row.address,
  addressDetail: row.addressDetail,
})

/** Clears the details that were copied from a client. Typed ones stay. */
export function removeClientDetails(typed: ClientDetails, client: ClientDetails): ClientDetails {
  // Compares field by field with the copied details. If the phone was copied as 010 and changed to
  // 011, it stays, while an untouched name is emptied. A typed text that happens to equal the
  // client's is emptied, too.
  const names = Object.keys(typed) as (keyof ClientDetails)[]
  const left = Object.fromEntries(
    names.map((name) => [name, typed[name] === client[name] ? '' : typed[name]]),
  ) as unknown as ClientDetails
  // A postcode is valid only with its address.
  return left.address ? left : { ...left, zipCode: '' }
}

/**
 * The substitute is also sent as `patientName` by `toRecord`, so a record without a name still has
 * a text there.
 */
export const displayName = ({ newPatient }: Answers): string => newPatient.name || '(이름 없음)'

/**
 * The client's id is included only if the answer is "registered" and a client is selected;
 * spreading false or null adds no field. An open `isNew` is sent as false, without an id.
 */
export const toRecord = (answers: Answers): NewIntakeRecord => {
  const { newPatient, selectedPatient, isNew } = answers
  return {
    isNew: isNew === true,
    patientName: displayName(answers),
    patientPhone: newPatient.phone,
    purchaseType: answers.purchaseType,
    eligibility: answers.eligibility,
    assistiveProduct: answers.assistiveProduct,
    diabetesProduct: answers.diabetesProduct,
    documents: answers.documents,
    patientResidentNumber: newPatient.residentNumber,
    patientGuardianPhone: newPatient.guardianPhone,
    patientZipCode: newPatient.zipCode,
    patientAddress: newPatient.address,
    patientAddressDetail: newPatient.addressDetail,
    ...(isNew === false && selectedPatient && { recipientId: selectedPatient.id }),
  }
}

/** The document statuses of a stored consultation, which may be JSON. */
export function documentsOf({ documents }: Pick<IntakeRecord, 'documents'>): DocumentStatuses {
  // Copies the object, so adding or replacing a status leaves the stored row alone. Null or
  // undefined gives an empty object.
  if (typeof documents !== 'string') return { ...documents } as DocumentStatuses
  try {
    // The spread also turns the JSON text "null" into an empty object.
    return { ...JSON.parse(documents) }
  } catch {
    // Unreadable JSON counts as no statuses, so the other answers can still be restored.
    return {}
  }
}

/** Restores the answers of a stored consultation. */
export const answersFrom = (row: IntakeRecord): Answers => ({
  isNew: !!row.isNew,
  purchaseType: row.purchaseType || null,
  eligibility: row.eligibility || null,
  assistiveProduct: row.assistiveProduct || null,
  diabetesProduct: row.diabetesProduct || null,
  documents: documentsOf(row),
  newPatient: {
    name: row.name || '',
    phone: row.phone || '',
    residentNumber: row.residentNumber || '',
    guardianPhone: row.guardianPhone || '',
    zipCode: row.zipCode || '',
    address: row.address || '',
    addressDetail: row.addressDetail || '',
  },
  selectedPatient: row.recipientId ? { id: row.recipientId } : null,
})
