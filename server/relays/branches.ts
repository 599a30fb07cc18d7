import { refuse, without, writableFields, type Call, type Route, type Row } from '../engine'

const table = 'insurer_branches'

/**
 * Offices of the insurer: a shared list, in which a company's own entries replace those that it has changed or deleted.
 * Patients' documents are faxed to these numbers, so no company can change them for another.
 */
function branches({ records, allRecords }: Call): Row[] {
  const own = records.list(table)
  const replaced = new Set(own.map((branch) => branch.instead_of))
  const common = allRecords.list(table, { companykey: null }).filter(({ num }) => !replaced.has(num))
  return [...common, ...own.filter((branch) => !branch.removed)]
}

function list(call: Call): Row {
  const word = String(call.input.query ?? '').trim()
  const text = ({ area, name, address }: Row) => [area, name, address].join(' ')
  const data = branches(call)
    .filter((branch) => text(branch).includes(word))
    .sort((one, other) => text(one).localeCompare(text(other), 'ko'))
    // A changed office keeps its number, so that existing selections stay valid.
    .map((branch) => ({ ...branch, num: branch.instead_of ?? branch.num }))
  return { data }
}

/** Changes the company's own entry. The first change of a shared office creates one. */
function write(call: Call, fields: Row): void {
  const num = Number(call.input.num)
  const branch = branches(call).find((branch) => [branch.num, branch.instead_of].includes(num))
  if (!branch) refuse(404, '지사를 찾을 수 없습니다.')
  if (branch.companykey) call.records.change(table, branch.num, fields)
  else call.records.add(table, { ...without(branch, 'num', 'created_at'), ...fields, instead_of: num })
}

export const branchRoutes: Route[] = [
  { on: 'GET /getBranch', run: list },
  {
    on: 'POST /registerBranch',
    required: ['name', 'fax'],
    create: table,
    only: ['area', 'name', 'address', 'fax'],
  },
  {
    on: 'POST /editBranch/:num',
    run: (call) => {
      write(call, writableFields(call, table, ['area', 'name', 'address', 'fax']))
      return { message: '수정되었습니다.' }
    },
  },
  {
    on: 'DELETE /deleteBranch/:num',
    run: (call) => {
      write(call, { removed: 1 })
      return { message: '삭제되었습니다.' }
    },
  },
]
