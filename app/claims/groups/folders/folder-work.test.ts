// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ClaimFolder, ClaimMembership } from '@bridge/server'
import { $dialog, $toast, confirmLeave } from '@/core'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { useSelection } from '../selection'
import { createFolder, deleteFolder, placeMember, placeMembers } from './folder-work'
import { useFolders, type Folders } from './useFolders'

/** A server with folders 1 and 2; claim 7 is in the first. */
let tree: ClaimFolder[]
let inside: ClaimMembership[]
/**
 * Typed so that a test can replace single handlers after the server has started.
 */
let answers: Parameters<typeof fakeServer>[0]
let folders: Folders
/**
 * What the server holds, for example '7 in 1', regardless of what the client has loaded.
 */
const filed = () => inside.map(({ num, folder_id }) => `${num} in ${folder_id}`)

beforeEach(async () => {
  tree = [
    { id: 1, folder_name: '확인' },
    { id: 2, folder_name: '보류' },
  ]
  inside = [{ group_id: 70, folder_id: 1, num: 7, name: '김하늘' }]
  answers = {
    'GET /claimFolder': () => ({ data: tree }),
    'GET /claimGroup': () => ({ data: inside }),
    'POST /claimFolder': ({ folderName, parentId }) => {
      // The new id is the old length plus one, which equals the new length returned below: 3 after
      // the two initial folders.
      tree = [...tree, { id: tree.length + 1, folder_name: folderName, parent_id: parentId }]
      return { data: { id: tree.length } }
    },
    'DELETE /claimFolder/:id': ({ id }) => void (tree = tree.filter((folder) => folder.id !== Number(id))),
    'POST /claimGroup': ({ oxygenDataId: num, folderId }) => {
      // Adding a claim to the same folder again succeeds without a second membership.
      if (inside.some((member) => member.num === num && member.folder_id === folderId)) return
      inside = [...inside, { group_id: 70 + inside.length, folder_id: folderId, num, name: '김하늘' }]
    },
    'DELETE /claimGroup/:groupId': ({ groupId }) => {
      // Removing a membership that is already gone answers 404, as after a colleague's removal.
      if (!inside.some(({ group_id }) => group_id === Number(groupId))) throw refusal(404)
      inside = inside.filter(({ group_id }) => group_id !== Number(groupId))
    },
  }
  fakeServer(answers)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  vi.spyOn($toast, 'success').mockReturnValue(undefined)
  folders = useFolders(useSelection())
  await folders.load()
})
afterEach(() => vi.restoreAllMocks())

/** The server executes the request, but its response is lost. */
function lose<On extends keyof typeof answers>(on: On) {
  // Taken before the handler is replaced; looked up later, it would be the replacement calling
  // itself.
  const answer = answers[on] as (input: unknown) => unknown
  Object.assign(answers, {
    [on]: (input: unknown) => {
      answer(input)
      throw networkError()
    },
  })
}
/**
 * Moves claim 7 from folder 1 to folder 2.
 */
const move = () => placeMember(folders, folders.members[0], folders.folders[1], 'move')

test('after a failed move the patient is in both folders, not in none', async () => {
  answers['DELETE /claimGroup/:groupId'] = () => {
    throw refusal(500)
  }
  await move()
  // The add went through and the removal did not, so both memberships exist. The client's count of
  // 2 shows that it reloaded after the failure.
  expect([filed(), folders.members.length]).toEqual([['7 in 1', '7 in 2'], 2])
  expect($dialog.alert).toHaveBeenCalledWith('error', '이동 실패', expect.anything())
})

test('a change that the server has stored is no failure, whether its response was lost or a colleague made it', async () => {
  lose('POST /claimGroup')
  lose('DELETE /claimGroup/:groupId')
  // Both requests take effect and then throw. The reload after each error finds the wanted state,
  // so no failure is reported.
  await move()
  expect(filed()).toEqual(['7 in 2'])
  lose('POST /claimFolder')
  await createFolder(folders, null)
  expect(folders.folders.map(({ name }) => name)).toEqual(['확인', '보류', '새 폴더 3'])
  // The client still lists the member, so its request gets a 404; the reload then shows that the
  // member is gone, which is what was wanted.
  inside = []
  const [member] = folders.members
  await folders.removeMember(member)
  expect($dialog.alert).not.toHaveBeenCalled()
})

test('moving a patient to the folder they are in changes nothing', async () => {
  inside = [...inside, { group_id: 71, folder_id: 2, num: 8, name: '이바다' }]
  await folders.load()
  vi.spyOn($dialog, 'prompt').mockResolvedValue('1')
  // The two members are in different folders, so folder 1 is offered although claim 7 is in it.
  // Claim 7 must be skipped, and only claim 8 moves.
  await placeMembers(folders, folders.members, 'move')
  expect(filed()).toEqual(['7 in 1', '8 in 1'])
})

test('the question before a folder is deleted names its current content', async () => {
  const question = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  // Added after the client's first load, so the question is right only if deleting reloads first.
  // Claim 8 is one level down and still counts.
  tree = [...tree, { id: 3, parent_id: 2, folder_name: '아래' }]
  inside = [...inside, { group_id: 71, folder_id: 3, num: 8, name: '이바다' }]
  await deleteFolder(folders, folders.folders[1])
  expect(question.mock.lastCall![0].text).toBe(
    '"보류" 폴더에 1명의 환자, 1개의 하위 폴더가 있습니다. 모두 삭제하시겠습니까?',
  )
  // The answer was null, so nothing was deleted.
  expect(tree).toHaveLength(3)
})

test('deleting a folder that a colleague has deleted needs no confirmation', async () => {
  const question = vi.spyOn($dialog, 'confirm')
  const [, folder] = folders.folders
  // Folder 2 disappears on the server while the client still holds it.
  tree = tree.slice(0, 1)
  await deleteFolder(folders, folder)
  expect(question).not.toHaveBeenCalled()
  expect($dialog.alert).toHaveBeenCalledWith('info', '삭제된 폴더', expect.anything())
})

test('leaving the page with an unsent comment needs a confirmation', async () => {
  const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  folders.keepDraft(folders.members[0], '내일 전화')
  expect(await confirmLeave('로그아웃')).toBe(false)
  folders.keepDraft(folders.members[0], '')
  // An emptied draft no longer counts as unsent: leaving succeeds, and the single call is the one
  // from the first attempt.
  expect([await confirmLeave('로그아웃'), confirm.mock.calls.length]).toEqual([true, 1])
})
