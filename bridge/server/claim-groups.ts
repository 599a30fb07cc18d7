import { accepts, list, optional, record } from './path'
import type { OxygenClaim } from './claims'

/** A folder for claims; `parent_id` is the folder above. */
export interface ClaimFolder {
  id: number
  parent_id?: number | null
  folder_name?: string
}

/** A claim in a folder, with the latest comment of its order. */
export interface ClaimMembership extends OxygenClaim {
  group_id: number
  folder_id?: number | null
  comment_count?: number | null
  latest_comment?: string | null
}

export const claimGroupPaths = {
  'GET /claimGroup': accepts<{ groupType: 'folder' }>('companykey').returns({
    data: list<ClaimMembership>(),
  }),
  /** Adding a claim twice has no effect. */
  'POST /claimGroup': accepts<{
    oxygenDataId: number
    /** "monthly", "basic" or "folder". */
    groupType: string
    claimMonth?: number | null
    claimYear?: number | null
    folderId?: number
  }>('companykey').overwrites(),
  'DELETE /claimGroup/:groupId': accepts('companykey'),
  'GET /claimFolder': accepts('companykey').returns({ data: list<ClaimFolder>() }),
  'POST /claimFolder': accepts<{ folderName: string; parentId: number | null }>('companykey').returns({
    data: record<{ id: number; folder_name?: string; parent_id?: number | null }>(),
  }),
  'PUT /claimFolder/:id': accepts<{ folderName: string }>('companykey').edits(),
  /** Also deletes its subfolders. The claims themselves are not deleted. */
  'DELETE /claimFolder/:id': accepts('companykey').returns({ message: optional<string>() }),
}
