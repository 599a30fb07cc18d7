import { accepts, optional } from './path'

/** Digits alone in `residentNumber`. */
interface PatientKey {
  patientName: string
  residentNumber: string
}

/** Each patient's one signature: a PNG in a data address. */
export const signaturePaths = {
  'GET /patient/signature': accepts<PatientKey>().returns({ data: optional<string>() }),
  'POST /patient/signature': accepts<PatientKey & { signatureData: string }>(),
  'DELETE /patient/signature': accepts<PatientKey>(),
}
