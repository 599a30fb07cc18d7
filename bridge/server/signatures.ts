import { accepts, optional } from './path'

/** `residentNumber` contains only digits. */
interface PatientKey {
  patientName: string
  residentNumber: string
}

/** One signature per patient, as a PNG data URL. */
export const signaturePaths = {
  'GET /patient/signature': accepts<PatientKey>().returns({ data: optional<string>() }),
  'POST /patient/signature': accepts<PatientKey & { signatureData: string }>().overwrites(),
  'DELETE /patient/signature': accepts<PatientKey>(),
}
