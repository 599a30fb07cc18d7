import { maybe, takes } from './path'

/** Digits alone in `residentNumber`. */
interface PatientKey {
  patientName: string
  residentNumber: string
}

/** Each patient's one signature: a PNG in a data address. */
export const signaturePaths = {
  'GET /patient/signature': takes<PatientKey>().gives({ data: maybe<string>() }),
  'POST /patient/signature': takes<PatientKey & { signatureData: string }>(),
  'DELETE /patient/signature': takes<PatientKey>(),
}
