import type { OxygenPatientRow } from '../../oxygen/board/patient-row'
import { getMaxClaimCount, patientKey, pickOne } from '../../oxygen/board/picking'
import { usageStart } from '../months/months'

export interface Folder {
  id: number
  /** null: at the top. */
  parentId: number | null
  name: string
}

/** A claim in a folder. It can be in several folders. */
export interface Member {
  id: number
  folderId: number
  claim: OxygenPatientRow
  /** Number of the order's memos. */
  commentCount: number
  latestComment: string
}

export const childrenOf = (folders: readonly Folder[], parentId: number | null): Folder[] =>
  folders.filter((folder) => folder.parentId === parentId)

/** From the top down to the folder itself. */
export function pathTo(folders: readonly Folder[], id: number | null): Folder[] {
  const path: Folder[] = []
  for (;;) {
    const folder = folders.find((one) => one.id === id)
    if (!folder || path.includes(folder)) return path
    path.unshift(folder)
    id = folder.parentId
  }
}

/** The folder and all below it. */
function withFoldersBelow(folders: readonly Folder[], id: number): Set<number> {
  const found = new Set([id])
  for (const parent of found) for (const { id } of childrenOf(folders, parent)) found.add(id)
  return found
}

export const newFolderName = (folders: readonly Folder[], parentId: number | null): string =>
  `새 폴더 ${childrenOf(folders, parentId).length + 1}`

/** Content of a folder at all depths: "3명의 환자, 2개의 하위 폴더". */
export function contentOf(folders: readonly Folder[], members: readonly Member[], id: number): string {
  const gone = withFoldersBelow(folders, id)
  const people = members.filter(({ folderId }) => gone.has(folderId)).length
  return [people && `${people}명의 환자`, gone.size > 1 && `${gone.size - 1}개의 하위 폴더`]
    .filter(Boolean)
    .join(', ')
}

/** The claim whose use begins last. Cycle numbers restart after a year or two, so they only break ties. */
const newest = (group: readonly OxygenPatientRow[]): OxygenPatientRow =>
  group.reduce((best, claim) => {
    const [one, other] = [usageStart(claim), usageStart(best)]
    return one > other || (one === other && getMaxClaimCount(claim) > getMaxClaimCount(best)) ? claim : best
  })

/** People who are not in the folder yet, with one claim each. */
export function peopleToAdd(
  claims: readonly OxygenPatientRow[],
  members: readonly Member[],
  folderId: number,
): OxygenPatientRow[] {
  const there = new Set(
    members.filter((member) => member.folderId === folderId).map(({ claim }) => patientKey(claim)),
  )
  return pickOne(claims, newest, patientKey).filter((claim) => !there.has(patientKey(claim)))
}
