import { list, maybe, record, takes } from './path'
import type { OxygenClaim } from './claims'

/** A folder in which staff put claims aside; `parent_id` names the one above it. */
export interface ClaimFolder {
  id: number
  parent_id?: number | null
  folder_name?: string
}

/** That a claim stands in a folder, with the claim itself and what is said last of its order. */
export interface ClaimMembership extends OxygenClaim {
  group_id: number
  folder_id?: number | null
  comment_count?: number | null
  latest_comment?: string | null
}

export const claimGroupPaths = {
  'GET /claimGroup': takes<{ groupType: 'folder' }>('companykey').gives({ data: list<ClaimMembership>() }),
  /** A claim that is there already stays there once. */
  'POST /claimGroup': takes<{
    oxygenDataId: number
    /** "monthly", "basic" or "folder". */
    groupType: string
    claimMonth?: number | null
    claimYear?: number | null
    folderId?: number
  }>('companykey'),
  'DELETE /claimGroup/:groupId': takes('companykey'),
  'GET /claimFolder': takes('companykey').gives({ data: list<ClaimFolder>() }),
  'POST /claimFolder': takes<{ folderName: string; parentId: number | null }>('companykey').gives({
    data: record<{ id: number; folder_name?: string; parent_id?: number | null }>(),
  }),
  'PUT /claimFolder/:id': takes<{ folderName: string }>('companykey'),
  /** Takes the folders below along, and who stands in them; no claim is touched. */
  'DELETE /claimFolder/:id': takes('companykey').gives({ message: maybe<string>() }),
}
