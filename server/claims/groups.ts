/*
 * Puts oxygen claims into months, folders or the basic group and lists them by group. A membership
 * is a row of its own that points to a claim and perhaps a folder, so removing a membership or
 * folder leaves the claim alone. Folders form a tree through `parent_id`.
 */
import { refuse, type Call, type Route, type Row } from '../engine'

/** Claims in groups, each with the newest memo of its order. */
function members({ records, input }: Call): Row {
  // An empty `?1` selects the groups of all types. A claim appears once for each membership, and
  // claims of deleted orders are left out.
  const data = records.query(
    `select claim.*, member.group_id, member.group_type, member.folder_id, member.created_at as group_created_at,
       json_extract(member.rest, '$.claim_month') as claim_month, json_extract(member.rest, '$.claim_year') as claim_year,
       (select count(*) from order_memos where order_id = claim.order_id) as comment_count,
       (select json_extract(rest, '$.text') from order_memos where order_id = claim.order_id order by num desc) as latest_comment
     from claim_groups member join oxygen_claims claim on claim.num = member.oxygen_data_id
     left join orders on orders.num = claim.order_id
     where orders.deleted_at is null and (?1 = '' or member.group_type = ?1)
     order by member.group_id desc`,
    [input.group_type ?? ''],
  )
  return { data }
}

/** Adds a claim to a month, a folder or the group of basic recipients, once each. */
function join({ records, input }: Call): Row {
  const { group_type, claim_month = null, claim_year = null } = input
  const oxygen_data_id: number = Number(input.oxygen_data_id) || 0
  // A folder id that is missing or not a number becomes 0, not null, so it still goes through the
  // folder check below.
  const folder_id = group_type === 'folder' ? Number(input.folder_id) || 0 : null
  if (!['monthly', 'basic', 'folder'].includes(group_type)) refuse(400, '알 수 없는 그룹입니다.')
  if (!records.get('oxygen_claims', oxygen_data_id)) refuse(404, '청구 정보를 찾을 수 없습니다.')
  if (folder_id !== null && !records.get('claim_folders', folder_id)) refuse(404, '폴더를 찾을 수 없습니다.')
  // The month is not part of the key: adding a claim from March to April changes its monthly row
  // instead of adding another.
  const member = records.save(
    'claim_groups',
    { oxygen_data_id, group_type, folder_id },
    { claim_month, claim_year },
  )
  return { data: member, message: '그룹에 추가되었습니다.' }
}

function addFolder({ records, input }: Call): Row {
  const folder_name = String(input.folder_name ?? '').trim()
  if (!folder_name) refuse(400, '폴더명을 입력해주세요.')
  const parent = input.parent_id && records.get('claim_folders', input.parent_id)
  if (input.parent_id && !parent) refuse(404, '상위 폴더를 찾을 수 없습니다.')
  return { data: records.add('claim_folders', { folder_name, parent_id: parent?.id ?? null }) }
}

/** Deletes subfolders, too, but no claims. */
function removeFolder({ records, input }: Call): Row {
  const folder = records.get('claim_folders', input.id) ?? refuse(404, '폴더를 찾을 수 없습니다.')
  const folders = [folder.id]
  // The list grows while it is read, so the loop also reaches children of children. It ends
  // because a parent is set only on creation.
  for (const parent_id of folders) {
    folders.push(...records.list('claim_folders', { parent_id }).map((child) => child.id))
  }
  records.remove('claim_groups', { folder_id: folders })
  records.remove('claim_folders', { id: folders })
  return { message: '폴더가 삭제되었습니다.' }
}

export const claimGroupRoutes: Route[] = [
  { on: 'GET /claimGroup', run: members },
  { on: 'POST /claimGroup', run: join },
  { on: 'DELETE /claimGroup/:groupId', remove: 'claim_groups' },
  { on: 'GET /claimFolder', list: 'claim_folders' },
  { on: 'POST /claimFolder', run: addFolder },
  { on: 'PUT /claimFolder/:id', update: 'claim_folders', only: ['folder_name'] },
  { on: 'DELETE /claimFolder/:id', run: removeFolder },
]
