/*
 * Connects the bulk actions of the board with their dialogs and the code that carries them out.
 * For stages and files, the listed rows are first reduced to candidates, an alert ends the action
 * if none remain, and a screen returns the user's choice. The action for claims leaves these steps
 * to the modal.
 */
import { $dialog, openScreen, todayInKorea } from '@/core'
import { openBulkNextClaimModal } from '../schedule/create-next'
import { bulkUploadIndividualFiles } from './attach-files'
import { createBulkStatusChanges } from './change-stages'
import { deleteLatestClaims } from './delete-claims'
import type { OxygenPatientRow } from './patients'
import { candidatesOf, closestTo, patientKey, pickOne, type MonthChoice } from './picking'

/** Operations of the table's column headers. Each one first asks which of the listed claims to include. */
export const manyClaims = {
  async stages(rows: readonly OxygenPatientRow[], month: MonthChoice): Promise<void> {
    const patients = candidatesOf(rows, todayInKorea())
    if (!patients.length) return alertNoPatients('진행단계를 변경할 환자가 없습니다.')
    // Without an answer from the screen nothing is changed. The rows in it keep the stage they had
    // when chosen, which `createBulkStatusChanges` compares with the current one.
    const answer = await openScreen('claim-stages', { patients, month })
    if (answer) await createBulkStatusChanges(answer.rows, answer.targetStatus)
  },

  claims: (rows: readonly OxygenPatientRow[], month: MonthChoice): Promise<void> =>
    openBulkNextClaimModal(rows, month, deleteLatestClaims),

  /** Lists each person once, even with several orders. */
  async files(rows: readonly OxygenPatientRow[], month: MonthChoice): Promise<void> {
    const patients = pickOne(rows, closestTo(todayInKorea()), patientKey)
    if (!patients.length) return alertNoPatients('파일을 등록할 환자가 없습니다.')
    const entries = await openScreen('claim-files', { patients, month })
    if (entries) await bulkUploadIndividualFiles(entries)
  },
}
export type ManyAction = keyof typeof manyClaims

const alertNoPatients = (text: string) => $dialog.alert('info', '대상 환자 없음', text)
