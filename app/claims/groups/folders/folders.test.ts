/*
 * Tests the pure folder functions on a small hand-made tree, without a server or dialogs.
 */
import { expect, test } from 'vitest'
import type { ListedOxygenClaim } from '@bridge/server'
import { patientRow } from '../../oxygen/board/patient-row'
import { contentOf, newFolderName, pathTo, peopleToAdd, type Folder, type Member } from './folders'

const folder = (id: number, parentId: number | null): Folder => ({ id, parentId, name: `폴더 ${id}` })
/**
 * The defaults describe one person, so two claims belong to different people only if a test
 * changes the identifying fields.
 */
const claim = (num: number, fields: Partial<ListedOxygenClaim> = {}) =>
  patientRow({ num, name: '김하늘', number: '5203141234567', receipt_type: '가정용', ...fields })
const member = (folderId: number, of = claim(1)): Member => ({
  id: Math.random(),
  folderId,
  claim: of,
  commentCount: 0,
  latestComment: '',
})
/**
 * Folders 1, 2 and 3 form a chain, 4 stands alone at the top, and the parent of 5 does not exist.
 */
const folders = [folder(1, null), folder(2, 1), folder(3, 2), folder(4, null), folder(5, 99)]

test('the content of a folder is counted at all depths', () => {
  expect(contentOf(folders, [member(1), member(3), member(4)], 1)).toBe('2명의 환자, 2개의 하위 폴더')
  expect(contentOf(folders, [], 2)).toBe('1개의 하위 폴더')
  expect(contentOf(folders, [member(4)], 3)).toBe('')
})

test('the path to a folder begins at the top, or below a missing parent', () => {
  const ids = (id: number | null, of = folders) => pathTo(of, id).map((one) => one.id)
  expect([ids(3), ids(5), ids(null), ids(77)]).toEqual([[1, 2, 3], [5], [], []])
  // Two folders that are each other's parent must end the walk after two steps, not loop forever.
  expect(ids(1, [folder(1, 2), folder(2, 1)])).toHaveLength(2)
  // Folders 1 and 4 are at the top, hence number 3; folder 5 does not count, as its parent is 99
  // and not null.
  expect([newFolderName(folders, null), newFolderName(folders, 4)]).toEqual(['새 폴더 3', '새 폴더 1'])
})

test('a person is offered once, with the newest claim', () => {
  const old = claim(1, { home_count: '12차', home_start_date: '2025-12-01' })
  const last = claim(2, { home_count: '1차', home_start_date: '2026-01-01' })
  const namesake = claim(3, { number: '6001012234567' })
  const offered = (members: Member[]) => peopleToAdd([old, last, namesake], members, 4).map(({ id }) => id)
  // Claim 2 wins over claim 1 because its use begins later, although its cycle number is 1 against
  // 12.
  expect(offered([])).toEqual([2, 3])
  // Membership in folder 1 does not matter, but the old claim in folder 4 rules out the person's
  // newer claim as well.
  expect(offered([member(1, last), member(4, old)])).toEqual([3])
})
