/*
 * Lets a company search, mark, register, import and delete institutions and manage their types.
 * Reading covers the company's own records and the operator's shared list, while an institution
 * can be deleted only under its own company. Queries through allRecords span companies, so they
 * name a companykey wherever ownership matters. The form and the workbook both add through
 * addInstitution, which looks for a known institution with findInstitution; the workbook also uses
 * that search to update. Favourites and licence files hang on an institution's num, not on its
 * code.
 */
import { withoutSpaces } from '@bridge/imports/person'
import { templateHeaders, sampleCells } from '@bridge/imports/read-rows'
import { INSTITUTION_SHEET } from '@bridge/imports/columns'
import { uploadedFile } from '../companies/documents'
import {
  differing,
  digitsOf,
  firstRows,
  importRows,
  isOperator,
  OPERATOR,
  refuse,
  repeats,
  timeText,
  unwrapped,
  workbookReply,
  writableFields,
  type Call,
  type Route,
  type Row,
} from '../engine'

/** Institutions that a company may use: its own and the operator's list. */
const visible = (call: Call) => ({ companykey: [call.company, OPERATOR] })

/**
 * The nums of the marked institutions. No companykey is needed, because call.records keeps to the
 * caller's company.
 */
const favorites = (call: Call) => call.records.list('institution_favorites').map((row) => row.institution)

/**
 * Number() only tells whether a type or area is chosen: "00" gives 0 and means no filter, while
 * "01" is compared as text, with its zero.
 */
function list(call: Call): Row {
  const { allRecords, input } = call
  // Zero or text gives 10, -5 gives 1 and 5000 gives 1000.
  const perPage = Math.min(Math.max(Number(input.per_page) || 10, 1), 1000)
  const page = Math.max(Number(input.page) || 1, 1)
  // Without favourites this is an empty list, which as a filter has to match nothing rather than
  // everything.
  const chosen = favorites(call)
  const where = {
    ...visible(call),
    company_type: Number(input.type) ? input.type : undefined,
    area: Number(input.area) ? input.area : undefined,
    num: input.favorite_filter === 'favorites' ? chosen : undefined,
  }
  const search = { text: input.search, in: ['company_name'] }
  // Must use the same conditions and search as the list below, or the number of pages would not
  // fit the rows.
  const total = allRecords.count('institutions', where, search)
  // Sorting by num as well gives institutions of one name a fixed order, so that none is repeated
  // or lost between pages.
  const rows = allRecords.list('institutions', where, {
    search,
    sort: 'company_name, num',
    limit: perPage,
    offset: (page - 1) * perPage,
  })
  // 41 institutions at 20 a page make 3 pages, and none still make 1. favorite_cnt ignores the
  // search and the filters, but counts only institutions that are still visible.
  return {
    companies: rows.map((row) => ({ ...row, favorite: chosen.includes(row.num) })),
    total,
    total_pages: Math.max(1, Math.ceil(total / perPage)),
    current_page: page,
    favorite_cnt: allRecords.count('institutions', { ...visible(call), num: chosen }),
  }
}

/** All companies use the operator's list, so guests must not change it. */
function refuseGuests(call: Call): void {
  // A user who has switched to the operator's company has its company key too, so the key alone
  // does not show who may write. Other companies pass, because they add and delete under their own
  // key.
  if (call.company === OPERATOR && !isOperator(call))
    refuse(403, '운영사만 공유 거래처를 변경할 수 있습니다.')
}

/** Two companies may use the same code: the company's own institution comes first. */
function byCode(call: Call): Row {
  const company_id = String(call.input.company_id ?? '')
  const find = (companykey: number) => call.allRecords.first('institutions', { company_id, companykey })
  return find(call.company) ?? find(OPERATOR) ?? refuse(404, '거래처를 찾을 수 없습니다.')
}

function toggleFavorite(call: Call): Row {
  const institution = byCode(call).num
  // Removing doubles as the test: if there was no mark to remove, the institution was not a
  // favourite and becomes one.
  const favorite = !call.records.remove('institution_favorites', { institution })
  if (favorite) call.records.add('institution_favorites', { institution })
  const message = favorite ? '즐겨찾기에 추가되었습니다.' : '즐겨찾기가 해제되었습니다.'
  return { data: { favorite, message }, message }
}

function license(call: Call): Row {
  // The institution may be the operator's, so the files are looked up across companies. Without a
  // licence the answer is exists: false and a blank url, not an error.
  const [file] = call.files.of(call.allRecords).list('business license', byCode(call).num)
  return { data: { exists: Boolean(file), url: file?.url ?? '' } }
}

/** Whether two institutions of one name are the same: by business number, else by address. Undefined if both lack them. */
function isSameInstitution(one: Row, other: Row): boolean | undefined {
  // The stronger fact comes first. Digits alone are compared, so 123-45-67890 equals 1234567890.
  const facts = [
    [one, other].map(({ company_number }) => digitsOf(company_number)),
    [one, other].map(({ address }) => withoutSpaces(address)),
  ]
  // The first fact that both institutions have decides alone: with two different numbers, an equal
  // address no longer counts.
  const pair = facts.find((both) => both.every(Boolean))
  return pair && pair[0] === pair[1]
}

/** Institutions without a code get one, because favourites and licences refer to it. */
const ownCode = ({ num }: Row) => `M${num}`

/** Finds the company's institution by its code, else by its name and number, address or telephone. `others`: possible ones. */
function findInstitution({ allRecords, company }: Call, fields: Row): { known?: Row; others: Row[] } {
  const { company_id, company_name } = fields
  const coded = company_id && allRecords.first('institutions', { company_id, companykey: company })
  // If the row has a code, only institutions with a generated code remain possible. One with
  // another real code is a different institution, even under the same name.
  const others = allRecords
    .list('institutions', { company_name, companykey: company })
    .filter(
      (one) => (!company_id || one.company_id === ownCode(one)) && isSameInstitution(one, fields) !== false,
    )
  // Clear mismatches are already filtered out, so the telephone decides only where number and
  // address leave it open.
  const isSure = (one: Row) => isSameInstitution(one, fields) || digitsOf(one.tel) === digitsOf(fields.tel)
  return { known: coded ?? others.find(isSure), others }
}

function addInstitution(call: Call, sent: Row): Row {
  // Trimmed before the search, because name and code are compared exactly.
  const [company_name, company_id] = [sent.company_name, sent.company_id].map((text) =>
    String(text ?? '').trim(),
  )
  if (!company_name) refuse(400, '거래처명을 입력해주세요.')
  const fields = { ...sent, company_name, company_id }
  const { known } = findInstitution(call, fields)
  if (known) {
    // A sent code can also lead, by name, to an institution that has only a generated code. The
    // message tells the two cases apart.
    const hasCode = company_id && known.company_id === company_id
    refuse(409, hasCode ? '이미 등록된 기관기호입니다.' : '이미 등록된 거래처입니다.')
  }
  // companykey comes last, so that a value sent with the fields can't put the record under another
  // company.
  const row = call.allRecords.add('institutions', { ...fields, companykey: call.company })
  // The generated code contains num, which exists only after the record is added, hence the second
  // step.
  return company_id ? row : call.allRecords.change('institutions', row.num, { company_id: ownCode(row) })!
}

function register(call: Call): Row {
  // The record comes first, because the file is stored with its num as the owner.
  const row = addInstitution(call, writableFields(call, 'institutions'))
  if (call.uploads.length) {
    const file = uploadedFile(call, /^image\/(png|jpeg)$/, 'JPG, JPEG, PNG 파일만 업로드 가능합니다.')
    call.files.store(file, { kind: 'business license', owner: row.num })
  }
  return { data: row, message: '거래처가 등록되었습니다.' }
}

function remove(call: Call): Row {
  const { allRecords, company, input, files } = call
  const num = Number(input.num)
  // Looks in every company, so that a missing record gives 404 and one of another company gives
  // 403 below.
  if (!allRecords.first('institutions', { num })) refuse(404, '이미 삭제된 거래처입니다.')
  if (!allRecords.remove('institutions', { num, companykey: company })) {
    refuse(403, '공유 거래처는 삭제할 수 없습니다.')
  }
  files.removeAll('business license', num)
  // Covers the marks of all companies, since others may have marked an institution of the
  // operator.
  allRecords.remove('institution_favorites', { institution: num })
  const total = allRecords.count('institutions', visible(call))
  return { message: '거래처가 삭제되었습니다.', data: { updated_stats: { total } } }
}

function addType({ allRecords, company, input }: Call): Row {
  const { type_code, type_name } = input
  if (!/^\d\d$/.test(type_code ?? '') || !type_name) refuse(400, '유형 코드는 2자리 숫자여야 합니다.')
  // The list reads 00 as no filter, so a type with this code could never be chosen.
  if (type_code === '00') refuse(400, '"전체"를 뜻하는 코드입니다.')
  if (allRecords.first('institution_types', { type_code, companykey: [company, OPERATOR] })) {
    refuse(409, '이미 등록된 유형 코드입니다.')
  }
  allRecords.add('institution_types', { type_code, type_name, companykey: company })
  return { message: '구분이 추가되었습니다.' }
}

function removeType(call: Call): Row {
  const { allRecords, company, input } = call
  const num = Number(input.num)
  const type = allRecords.first('institution_types', { num, ...visible(call) })
  if (!type) return refuse(404, '이미 삭제된 구분입니다.')
  // A type of the operator can be removed from another company only if its share is 1.
  if (type.companykey !== company && type.share !== 1) refuse(403, '다른 업체의 구분은 삭제할 수 없습니다.')
  allRecords.remove('institution_types', { num })
  return { message: '구분이 삭제되었습니다.' }
}

/** Workbooks may contain the type's name, and spreadsheets turn "01" into 1. */
const typeCodeOf = (types: Row[], text: string): string =>
  types.find(({ type_code, type_name }) => type_code === text.padStart(2, '0') || type_name === text)
    ?.type_code ?? text

/** Adds institutions and updates known ones. Blank cells keep the stored values. */
function upload(call: Call): Row {
  const types = call.allRecords.list('institution_types', visible(call))
  const rows = firstRows(INSTITUTION_SHEET)
  const data = importRows(call, INSTITUTION_SHEET, ({ company_type, ...cells }, { rowIndex }, tell) => {
    // A blank type is left out instead of sent as a blank, so it can't overwrite the stored one. A
    // type of 1 becomes 01.
    const fields: Row = { ...cells, ...(company_type && { company_type: typeCodeOf(types, company_type) }) }
    const { known: same, others } = findInstitution(call, fields)
    // With several possible institutions and no sure match, a guess could change the wrong one.
    if (!same && others.length > 1)
      refuse(400, '같은 이름의 거래처가 여러 곳입니다. 사업자번호나 주소를 함께 채워주세요.')
    // A single possible institution is accepted without proof. That is how a row with just a name
    // and a new telephone updates it.
    const known = same ?? others[0]
    // Also true if the code belongs to an institution of another name. addInstitution then refuses
    // the row, so an upload never renames one.
    if (known?.company_name !== fields.company_name) {
      rows.add(addInstitution(call, { company_type: '', ...fields }).num, { rowIndex, fields })
      return 'inserted'
    }
    // Compared with the file's earlier row before anything is stored, or a contradicting row would
    // overwrite it. An exact repeat passes and ends as skipped.
    const first = rows.add(known.num, { rowIndex, fields })
    if (first?.others) refuse(400, repeats(first))
    const changes = differing(fields, known)
    if (!Object.keys(changes).length) return 'skipped'
    // Only a replaced number is worth a remark; filling a blank one loses nothing.
    for (const name of ['tel', 'fax'] as const)
      if (changes[name] && known[name])
        tell(`${INSTITUTION_SHEET.fields[name].headers[0]} ${known[name]} → ${changes[name]}`)
    // The changes may include a real code in place of the generated one. Favourites and licences
    // stay attached, because they are stored by num.
    call.allRecords.change('institutions', known.num, changes)
    return 'updated'
  })
  return { data }
}

/**
 * Built from the same sheet definition that the upload reads, so the headers of the template fit
 * the import.
 */
const template = () =>
  workbookReply('거래처 일괄등록 템플릿.xlsx', {
    name: '거래처',
    headers: templateHeaders(INSTITUTION_SHEET),
    rows: [sampleCells(INSTITUTION_SHEET)],
  })

/**
 * The guard stands before the routes that change institutions. Marking a favourite needs none,
 * because the mark belongs to the company and leaves the shared list as it is.
 */
export const institutionRoutes: Route[] = [
  { on: 'GET /getCompany', run: (call) => unwrapped(list(call)) },
  {
    on: 'GET /getCompanyTypes',
    run: (call) => ({
      data: call.allRecords.list('institution_types', visible(call), { sort: 'type_code, num' }),
    }),
  },
  { on: 'POST /addCompanyType', run: addType, for: 'administrators' },
  { on: 'DELETE /deleteCompanyType/:num', run: removeType, for: 'administrators' },
  { on: 'POST /registerClient', run: register, before: refuseGuests },
  { on: 'POST /updateFavorite/:companyId', run: toggleFavorite },
  { on: 'DELETE /deleteCompany', run: remove, before: refuseGuests },
  { on: 'GET /getBusinessLicense/:companyId', run: license },
  {
    on: 'GET /getLastUpdateDate',
    // The highest id is the latest refresh. Before the first one the date is null.
    run: ({ allRecords }) =>
      unwrapped({
        lastUpdateDate:
          allRecords.first('institution_refreshes', {}, { sort: 'id desc' })?.created_at ?? null,
      }),
  },
  {
    on: 'GET /updateCompany/:type',
    // The external register can't be reached from here: only the date changes.
    run: ({ allRecords, input }) => {
      allRecords.add('institution_refreshes', { type: input.type })
      return { lastUpdateDate: timeText() }
    },
    for: 'operator administrators',
  },
  { on: 'GET /downloadCompanyExcelTemplate', run: template, for: 'everybody' },
  { on: 'POST /uploadCompanyExcel', run: upload, before: refuseGuests },
]
