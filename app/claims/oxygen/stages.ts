/** How far a claim has gone. Recipients of basic livelihood have a way of their own, without the insurer's portal. */
export const GENERAL_STAGES = ['청구정보저장', '환자등록', '위임내역등록', '청구등록', '청구완료'] as const
export const BASIC_STAGES = ['서류준비', '서류전송', '청구완료'] as const

export const stagesOf = (patientType: string): readonly string[] =>
  patientType === '기초' ? BASIC_STAGES : GENERAL_STAGES

export const firstStageOf = (patientType: string): string => stagesOf(patientType)[0]

/** The stage of a claim whose patient type has changed: the other way begins anew. */
export const alignStage = (stage: string, patientType: string): string =>
  stagesOf(patientType).includes(stage) ? stage : firstStageOf(patientType)

/** What the form offers; "의료급여" belongs to other claims. */
export const OXYGEN_PATIENT_TYPES = ['일반', '기초', '차상위'] as const
/** Claims of these also stand in the group of basic recipients. */
export const isBasicRecipient = (patientType: string): boolean => ['기초', '의료급여'].includes(patientType)
