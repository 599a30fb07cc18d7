/** Stages of a claim. Claims of basic recipients have their own, because they are sent on paper. */
export const GENERAL_STAGES = ['청구정보저장', '환자등록', '위임내역등록', '청구등록', '청구완료'] as const
export const BASIC_STAGES = ['서류준비', '서류전송', '청구완료'] as const

/** Stages that are entered on the insurer's portal. */
export const PORTAL_STAGES: readonly string[] = ['환자등록', '위임내역등록', '청구등록']

export const stagesOf = (patientType: string): readonly string[] =>
  patientType === '기초' ? BASIC_STAGES : GENERAL_STAGES

export const firstStageOf = (patientType: string): string => stagesOf(patientType)[0]

/** After a change of the patient type, a stage that the new type does not have becomes its first one. */
export const alignStage = (stage: string, patientType: string): string =>
  stagesOf(patientType).includes(stage) ? stage : firstStageOf(patientType)

/** Types offered in the form. "의료급여" is only for other kinds of claims. */
export const OXYGEN_PATIENT_TYPES = ['일반', '기초', '차상위'] as const
/** Claims of these patient types are also in the group of basic recipients. */
export const isBasicRecipient = (patientType: string): boolean => ['기초', '의료급여'].includes(patientType)
