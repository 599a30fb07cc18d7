/*
 * Holds the folders and memberships loaded from the server and sends changes to them. Members are
 * derived by joining memberships with the patient list, so they follow changes in either. Apart
 * from renaming, a successful change does not touch the lists, so callers must call `load`
 * afterwards. A failed one reloads by itself, to see whether the change arrived after all.
 */
import { computed, reactive, shallowReactive, shallowRef } from 'vue'
import type { ClaimMembership } from '@bridge/server'
import { ask, coalesce, failureReason, saveText, useUnsaved, type EditRequest } from '@/core'
import { oxygenPatients, patientRow } from '../../oxygen/board/patients'
import type { Selection } from '../selection'
import { childrenOf, pathTo, type Folder, type Member } from './folders'

const silent = { silent: true }

/**
 * The company's folders and their members. After a failed request, a reload shows whether the server has executed it.
 */
export function useFolders(selection: Selection) {
  // Shallow, so a change is noticed only when the whole list is replaced.
  const memberships = shallowRef<readonly ClaimMembership[]>([])
  const claims = computed(() => new Map(oxygenPatients.rows.map((row) => [row.id, row])))
  // A claim that is not in the loaded patient list gets a row built from the membership itself, so
  // the member still appears.
  const members = computed(() =>
    memberships.value.map((member): Member => ({
      id: member.group_id,
      folderId: Number(member.folder_id),
      claim: claims.value.get(member.num) ?? patientRow(member),
      commentCount: member.comment_count ?? 0,
      latestComment: member.latest_comment ?? '',
    })),
  )

  const state = shallowReactive({
    folders: [] as readonly Folder[],
    // A getter, because a shallow reactive object does not unwrap refs; reading it also tracks the
    // computed list.
    get members() {
      return members.value
    },
    /** The folder whose level is shown; null at the top. */
    current: null as number | null,
    /** The member whose comments are open. */
    commentsOf: null as number | null,
    /** Unsent comments by order. */
    drafts: reactive<Record<number, string>>({}),
    // One member's comments are open at a time; toggling the same member again closes them.
    toggleComments: ({ id }: Member) => (state.commentsOf = state.commentsOf === id ? null : id),
    // Kept by order, so the same order in two folders shares one draft.
    keepDraft: ({ claim }: Member, text: string) => (state.drafts[claim.orderId] = text),
    isLoading: true,
    error: '',
    load: coalesce(read),
    open,
    create,
    rename,
    remove,
    addMember,
    removeMember,
  })
  // Drafts of nothing but spaces do not hold the user back.
  useUnsaved({ isChanged: () => Object.values(state.drafts).some((text) => text.trim()) })

  /** Returns whether it succeeded. */
  async function read(): Promise<boolean> {
    try {
      // Nothing is replaced until both answers are there, so a failed load leaves the previous
      // lists in place.
      const [tree, inside] = await Promise.all([
        ask('GET /claimFolder', {}, silent),
        ask('GET /claimGroup', { groupType: 'folder' }, silent),
      ])
      const ids = new Set(tree.data.map(({ id }) => id))
      state.folders = tree.data.map(({ id, parent_id, folder_name }) => ({
        id,
        // A folder whose parent is missing moves to the top, so that its content can be reached.
        parentId: parent_id && ids.has(parent_id) ? parent_id : null,
        name: folder_name ?? '',
      }))
      memberships.value = inside.data
      // The open folder has been deleted meanwhile, so the view returns to the top.
      if (state.current !== null && !ids.has(state.current)) open(null)
      state.error = ''
    } catch (error) {
      console.error('그룹 데이터 로드 실패 (folder):', (error as Error).message)
      state.error = failureReason(error, '잠시 후 다시 시도해주세요.')
    }
    state.isLoading = false
    return !state.error
  }

  /** Opens the level of a top folder. A subfolder is a card on the level of its parent, so that one opens. */
  function open(id: number | null): void {
    // If folder 3 lies in folder 2, opening 3 sets 2. A top folder has a null parent, so its own
    // id applies, and null stays null.
    state.current = state.folders.find((folder) => folder.id === id)?.parentId ?? id
    state.commentsOf = null
    selection.clear()
  }

  // `isDone` runs only after a successful reload, so it judges the server's state. If the reload
  // fails or the change is not there, the original error goes to the caller.
  async function sendAndVerify(request: Promise<unknown>, isDone: () => boolean): Promise<void> {
    try {
      await request
    } catch (error) {
      if (!(await state.load()) || !isDone()) throw error
    }
  }

  async function create(name: string, parentId: number | null): Promise<void> {
    // Collected before the request: an older sibling with the same name must not pass as proof
    // that the new folder was created.
    const known = new Set(state.folders.map(({ id }) => id))
    const request = ask('POST /claimFolder', { folderName: name, parentId }, silent)
    await sendAndVerify(request, () =>
      childrenOf(state.folders, parentId).some((folder) => folder.name === name && !known.has(folder.id)),
    )
  }

  async function rename({ id, name: before }: Folder, name: string): Promise<void> {
    // Builds a new array, since changing a folder in place would not update the view.
    const show = (wanted: string) => {
      state.folders = state.folders.map((folder) => (folder.id === id ? { ...folder, name: wanted } : folder))
    }
    const stored = {
      title: '폴더 이름',
      value: before,
      // Undefined tells that the folder no longer exists, as distinct from an empty name.
      read: async () => {
        const { data } = await ask('GET /claimFolder', {}, silent)
        const folder = data.find((one) => one.id === id)
        return folder && (folder.folder_name ?? '')
      },
      save: (folderName: string, request: EditRequest) =>
        ask('PUT /claimFolder/:id', { id, folderName }, request),
    }
    // Shown before the request ends; a failure restores the old name.
    show(name)
    const saved = await saveText(stored, name).catch((error) => {
      show(before)
      throw error
    })
    // On false, neither name is assumed and the server's list decides. Otherwise the returned text
    // is shown, not the typed one.
    if (saved === false) await state.load()
    else show(saved)
  }

  /** Also deletes the subfolders. The claims themselves stay. */
  async function remove({ id, parentId }: Folder): Promise<void> {
    // Determined before the request, because the reload after an error can drop the folder, and
    // the path to the current level could then no longer be followed through it.
    const isInside = pathTo(state.folders, state.current).some((folder) => folder.id === id)
    await sendAndVerify(ask('DELETE /claimFolder/:id', { id }, silent), () =>
      state.folders.every((folder) => folder.id !== id),
    )
    // The open level was the deleted folder or lay below it, so its parent's level opens.
    if (isInside) open(parentId)
  }

  /** Adding a claim twice changes nothing. */
  function addMember(claimId: number, folderId: number): Promise<void> {
    const request = ask('POST /claimGroup', { oxygenDataId: claimId, groupType: 'folder', folderId }, silent)
    return sendAndVerify(request, () =>
      members.value.some((member) => member.folderId === folderId && member.claim.id === claimId),
    )
  }

  // The id is that of the membership, not the claim, so the claim's places in other folders are
  // unaffected. A membership that is already gone counts as removed.
  function removeMember({ id }: Member): Promise<void> {
    const request = ask('DELETE /claimGroup/:groupId', { groupId: id }, silent)
    return sendAndVerify(request, () => members.value.every((member) => member.id !== id))
  }

  return state
}
export type Folders = ReturnType<typeof useFolders>
