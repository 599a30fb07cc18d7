/*
 * Carries out what a user does with folders and the patients in them, from the question to the
 * report. Single changes run through one wrapper that shows a failure and reloads. Bulk changes
 * run item by item behind a busy dialog, after which the caller reloads and reports the counts.
 * The requests themselves belong to the `Folders` object passed in, whose lists are up to date
 * only after a reload.
 */
import { $dialog, $toast, reportRun, runEach, showFailure, withBusyDialog, type RunOutcome } from '@/core'
import { oxygenPatients, type OxygenPatientRow } from '../../oxygen/board/patients'
import { contentOf, newFolderName, pathTo, peopleToAdd, type Folder, type Member } from './folders'
import FolderNames from './FolderNames.vue'
import PeopleToAdd from './PeopleToAdd.vue'
import type { Folders } from './useFolders'

/** Operations on folders, with their dialogs. */

const MAX_NEW_FOLDERS = 50

export type Placing = 'copy' | 'move'
export const placingWord = { copy: '복사', move: '이동' } as const

/** Reloads the folders even after a failure: colleagues change them too. */
async function runAndReload(
  folders: Folders,
  failure: { title: string; text: string },
  work: () => Promise<unknown>,
): Promise<boolean> {
  try {
    await work()
    return true
  } catch (error) {
    // Not awaited, so the reload starts while the message is still open.
    void showFailure(error, failure.title, failure.text)
    return false
  } finally {
    // The caller gets its result only after the reload, so a success message appears over the
    // current lists.
    await folders.load()
  }
}

/** Runs one after the other; a failure does not stop the rest. Null: the session has ended. */
const runForEach = <Item>(
  items: readonly Item[],
  title: string,
  name: (item: Item) => string,
  send: (item: Item) => Promise<void>,
) =>
  withBusyDialog(title, '잠시만 기다려주세요.', () =>
    runEach(items, { name, fault: '처리 중 오류가 발생했습니다.', send }),
  ).catch(() => null)

/**
 * `unit` is the Korean counter, as in '성공: 3명, 실패: 1명'. The same title and counts are passed for
 * `failed` as well.
 */
function reportCounts(outcome: RunOutcome, title: string, unit: string): Promise<void> {
  const summary = `성공: ${outcome.done}${unit}, 실패: ${outcome.failures.length}${unit}`
  return reportRun(outcome, { title, summary, failed: { title, summary } })
}

/**
 * The name is numbered from the loaded siblings: with two folders on the level it ends in 3.
 */
export const createFolder = (folders: Folders, parentId: number | null): Promise<boolean> =>
  runAndReload(folders, { title: '폴더 생성 실패', text: '폴더 생성 중 오류가 발생했습니다.' }, () =>
    folders.create(newFolderName(folders.folders, parentId), parentId),
  )

/**
 * Asks for the number first and then for that many names. Cancelling either dialog creates
 * nothing.
 */
export async function createManyFolders(folders: Folders): Promise<void> {
  const count = await $dialog.prompt({
    title: '일괄 폴더 생성',
    text: '생성할 폴더의 갯수를 입력해주세요.',
    type: 'number',
    value: '1',
    min: 1,
    max: MAX_NEW_FOLDERS,
    ok: '다음',
    cancel: '취소',
    // Returns the message to show, or null if the number is accepted. Decimals are cut off, so 2.7
    // counts as 2 and 50.9 as 50.
    check(value) {
      const wanted = Math.trunc(Number(value))
      // Written as a negation because NaN fails each comparison: text that is no number is refused
      // here too.
      if (!(wanted >= 1)) return '1개 이상 입력해주세요.'
      return wanted > MAX_NEW_FOLDERS ? `최대 ${MAX_NEW_FOLDERS}개까지 가능합니다.` : null
    },
  })
  if (count === null) return
  const names = await $dialog.form<string[]>(
    FolderNames,
    { count: Math.trunc(Number(count)) },
    { title: '폴더명 입력', ok: '생성', cancel: '취소', focus: 'first' },
  )
  if (!names) return
  // Read once before the run: a reload after a failed request can change the current level, and
  // the remaining folders must still go to the same parent.
  const parentId = folders.current
  const outcome = await runForEach(names, '폴더 생성 중...', String, (name) => folders.create(name, parentId))
  // Null means that the session has ended, so there is nothing to reload or report.
  if (!outcome) return
  const { done, failures } = outcome
  await folders.load()
  if (failures.length) await reportCounts(outcome, '일괄 생성 결과', '개')
  else
    await $dialog.alert('success', '일괄 생성 완료', `${done}개의 폴더가 생성되었습니다.`, {
      brief: true,
    })
}

/**
 * The new name is on screen before the server answers; on failure `folders.rename` puts the old
 * one back before the message appears.
 */
export const renameFolder = (folders: Folders, folder: Folder, name: string): Promise<boolean> =>
  runAndReload(folders, { title: '이름 변경 실패', text: '폴더 이름 변경 중 오류가 발생했습니다.' }, () =>
    folders.rename(folder, name),
  )

const confirmRemoval = async (title: string, text: string) =>
  (await $dialog.confirm({ kind: 'warning', title, text, ok: '삭제', cancel: '취소', danger: true })) === 'ok'

/** If a colleague has deleted the folder, tells the user and returns false. */
async function checkExists(folders: Folders, { id, name }: Folder): Promise<boolean> {
  // Compared by id, because each successful load builds new folder objects.
  if (folders.folders.some((folder) => folder.id === id)) return true
  await $dialog.alert('info', '삭제된 폴더', `"${name}" 폴더는 이미 삭제되었습니다.`)
  return false
}

export async function deleteFolder(folders: Folders, folder: Folder): Promise<void> {
  // The question must name what colleagues have added meanwhile.
  await folders.load()
  if (!(await checkExists(folders, folder))) return
  // Counts all levels below as well. It is empty for a folder without patients and subfolders,
  // which selects the shorter question.
  const content = contentOf(folders.folders, folders.members, folder.id)
  const question = content
    ? `"${folder.name}" 폴더에 ${content}가 있습니다. 모두 삭제하시겠습니까?`
    : `"${folder.name}" 폴더를 삭제하시겠습니까?`
  if (!(await confirmRemoval('폴더 삭제', question))) return
  await runAndReload(folders, { title: '삭제 실패', text: '폴더 삭제 중 오류가 발생했습니다.' }, () =>
    folders.remove(folder),
  )
}

/**
 * Removes one membership only; the same claim in another folder stays there.
 */
export async function deleteMember(folders: Folders, member: Member): Promise<void> {
  const { name } = member.claim
  if (!(await confirmRemoval('환자 삭제', `"${name}"님을 폴더에서 삭제하시겠습니까?`))) return
  const isDone = await runAndReload(
    folders,
    { title: '삭제 실패', text: '환자 삭제 중 오류가 발생했습니다.' },
    () => folders.removeMember(member),
  )
  if (isDone)
    await $dialog.alert('success', '삭제 완료', `${name}님이 폴더에서 삭제되었습니다.`, {
      brief: true,
    })
}

/** Adds before removing: if one request fails, the patient is still in a folder. */
async function send(folders: Folders, member: Member, folderId: number, placing: Placing): Promise<void> {
  // Needed for a move above all: adding to the same folder changes nothing, and the removal after
  // it would then take the patient out of their only membership there.
  if (folderId === member.folderId) return
  await folders.addMember(member.claim.id, folderId)
  if (placing === 'move') await folders.removeMember(member)
}

/** "상위 폴더 › 하위 폴더" */
export const fullName = (folders: Folders, id: number): string =>
  pathTo(folders.folders, id)
    .map(({ name }) => name)
    .join(' › ')

export async function placeMember(
  folders: Folders,
  member: Member,
  folder: Folder,
  placing: Placing,
): Promise<void> {
  const word = placingWord[placing]
  const isDone = await runAndReload(
    folders,
    { title: `${word} 실패`, text: `환자 ${word} 중 오류가 발생했습니다.` },
    () => send(folders, member, folder.id, placing),
  )
  const description = `${member.claim.name}님이 "${folder.name}" 폴더로 ${word}되었습니다.`
  if (isDone) $toast.success(`${word} 완료`, description)
}

export async function placeMembers(
  folders: Folders,
  members: readonly Member[],
  placing: Placing,
): Promise<boolean> {
  const word = placingWord[placing]
  // One member's own folder is no useful target. Several members can come from different folders,
  // so every folder is offered, and `send` skips those who are already in the chosen one.
  const own = members.length === 1 ? members[0].folderId : null
  const targets = folders.folders.filter(({ id }) => id !== own)
  if (!targets.length) {
    await $dialog.alert('info', '이동 가능한 폴더 없음', '다른 폴더가 없습니다.')
    return false
  }
  const chosen = await $dialog.prompt({
    title: `${members.length}명 ${word}`,
    type: 'select',
    options: targets.map(({ id }) => ({ value: String(id), label: fullName(folders, id) })),
    value: String(targets[0].id),
    ok: word,
    cancel: '취소',
  })
  // The options carry ids as text, so the comparison is made as text. A cancelled dialog gives
  // null, which matches no folder.
  const folder = targets.find(({ id }) => String(id) === chosen)
  if (!folder) return false
  const outcome = await runForEach(
    members,
    `환자 ${word} 중...`,
    ({ claim }) => claim.name,
    (member) => send(folders, member, folder.id, placing),
  )
  if (!outcome) return false
  const { done, failures } = outcome
  await folders.load()
  if (failures.length) await reportCounts(outcome, `${word} 결과`, '명')
  else
    await $dialog.alert('success', `${word} 완료`, `${done}명이 "${folder.name}" 폴더로 ${word}되었습니다.`, {
      brief: true,
    })
  // True means that the run took place, even if some members failed. False means that no folder
  // was available or chosen, or that the session ended.
  return true
}

export async function addPeople(folders: Folders, folder: Folder): Promise<void> {
  // Both lists are needed fresh: the patients to choose from, and the members to leave out.
  await withBusyDialog('환자 목록 확인 중...', '잠시만 기다려주세요.', () =>
    Promise.all([oxygenPatients.load({ silent: true }), folders.load()]),
  )
  // Checked before use, so that a failed load is not mistaken for a list without patients to add.
  if (oxygenPatients.error) return $dialog.alert('error', '환자 목록 로드 실패', oxygenPatients.error)
  if (!(await checkExists(folders, folder))) return
  // Leaves out people who are in the folder with any of their claims, not just with the newest
  // one.
  const people = peopleToAdd(oxygenPatients.rows, folders.members, folder.id)
  if (!people.length) return $dialog.alert('info', '추가할 환자 없음', '추가 가능한 환자가 없습니다.')
  const chosen = await $dialog.form<OxygenPatientRow[]>(
    PeopleToAdd,
    { people },
    { title: `"${folder.name}" 폴더에 환자 추가`, ok: '추가', cancel: '취소', focus: 'first' },
  )
  if (!chosen) return
  const outcome = await runForEach(
    chosen,
    '환자 추가 중...',
    ({ displayName }) => displayName,
    ({ id }) => folders.addMember(id, folder.id),
  )
  if (!outcome) return
  const { done, failures } = outcome
  await folders.load()
  // If nobody could be added, the `failed` text replaces the counts and names a likely reason.
  if (failures.length) {
    const text = '환자 추가에 실패했습니다. 이미 등록된 환자일 수 있습니다.'
    await reportRun(outcome, {
      title: '일부 추가 완료',
      summary: `${done}명 추가 완료, ${failures.length}명 실패`,
      failed: { title: '추가 실패', summary: text },
    })
  } else {
    await $dialog.alert('success', '환자 추가 완료', `${done}명의 환자가 추가되었습니다.`, { brief: true })
  }
}
