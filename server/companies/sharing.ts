/*
 * Manages agreements by which two companies share their data. One record per request carries the
 * state: it starts as waiting, and the target turns it into approved or rejected. An approved
 * record works in both directions, whichever company asked, and sharing lasts as long as that
 * record exists. Requests and answers therefore go through allRecords, since each record concerns
 * two companies.
 */
import { digitsOf, refuse, type Call, type Records, type Route, type Row } from '../engine'

/** Finds a request between two companies, in either direction. */
function findRequest(records: Records, one: number, other: number, status: string): Row | undefined {
  return (
    records.first('company_shares', { status, requester: one, target: other }) ??
    records.first('company_shares', { status, requester: other, target: one })
  )
}

/** Users of each company may then work in the other. */
export function isDataShared(records: Records, one: number, other: number): boolean {
  return Boolean(findRequest(records, one, other, 'approved'))
}

function sharedCompanies(call: Call): Row {
  // While a guest works in another company, the page header still sends the key of the guest's own.
  const company = call.named && call.named === call.user.home ? call.named : call.company
  // A named company gets past this line only if it is the user's own or the one in which the user
  // is working.
  if (call.named && call.named !== company) refuse(403, '다른 업체의 정보에는 접근할 수 없습니다.')
  // The join picks the other side of each pair: for a share between companies 3 and 7, company 7
  // gets 3 and company 3 gets 7.
  const data = call.allRecords.query(
    `select company.num, company.num as id, company.name, company.bnum
     from company_shares share
     join companies company on company.num in (share.requester, share.target) and company.num <> ?1
     where share.status = 'approved' and ?1 in (share.requester, share.target)
     order by company.name`,
    [company],
  )
  return { data }
}

function shareRequests({ allRecords, company }: Call): Row {
  // Column names and aliases become part of the SQL text, so they must stay fixed words as in the
  // two calls below. Values are bound instead; the statuses arrive as one JSON array, which
  // json_each unfolds into rows.
  const requests = (own: string, other: string, as: string, statuses: string) =>
    allRecords.query(
      `select share.num, share.status, company.name as ${as}_name, company.bnum as ${as}_bnum, company.ceo_name as ${as}_ceo
       from company_shares share join companies company on company.num = share.${other}
       where share.${own} = ? and share.status in (select value from json_each(?)) order by share.num desc`,
      [company, statuses],
    )
  // A rejected request stays visible to the company that sent it, while the company that rejected
  // it no longer sees it.
  return {
    data: {
      incoming: requests('target', 'requester', 'requester', '["waiting"]'),
      outgoing: requests('requester', 'target', 'target', '["waiting", "rejected"]'),
    },
  }
}

function requestSharing({ allRecords, company, input }: Call): Row {
  const text = String(input.search_term ?? '').trim()
  const digits = digitsOf(text)
  // Ten digits are tried as a business number first, so "123-45-67890" can find a company. Without
  // a hit, the whole text is tried as a name.
  const found = digits.length === 10 ? allRecords.list('companies', { bnum: digits }) : []
  const named = found.length ? found : allRecords.list('companies', { name: text })
  // Removes the company's own record before counting, so a single other firm of the same name is
  // still a clear match.
  const others = named.filter((firm) => firm.num !== company)
  if (!text || !others.length) refuse(404, '일치하는 업체를 찾을 수 없습니다.')
  if (others.length > 1) refuse(409, '같은 이름의 업체가 여러 곳입니다. 사업자등록번호로 요청해주세요.')
  const target = others[0].num
  // Both tests look in either direction. If the other company has already asked, the answer is
  // "pending" and no second, opposite request arises.
  if (isDataShared(allRecords, company, target))
    return { data: { isAlreadyShared: true, isAlreadyPending: false } }
  if (findRequest(allRecords, company, target, 'waiting'))
    return { data: { isAlreadyShared: false, isAlreadyPending: true } }
  // A new request replaces an earlier rejected one in the same direction, which would otherwise
  // remain in the outgoing list beside it.
  allRecords.remove('company_shares', { requester: company, target, status: 'rejected' })
  allRecords.add('company_shares', { requester: company, target, status: 'waiting' })
  return {
    data: { isAlreadyShared: false, isAlreadyPending: false },
    message: `${others[0].name}에 공유 요청을 보냈습니다.`,
  }
}

/**
 * Builds the handlers for approval and rejection, which differ only in the new status and the
 * message.
 */
const answerRequest = (status: string, message: string) => (call: Call) => {
  const request = call.allRecords.get('company_shares', call.input.request_num)
  // Only the target may answer, and only once: after the first answer the status is no longer
  // waiting. A request that does not exist gets the same reply.
  if (request?.target !== call.company || request.status !== 'waiting')
    refuse(404, '공유 요청을 찾을 수 없습니다.')
  call.allRecords.change('company_shares', request.num, { status })
  return { message }
}

function withdrawRequest({ allRecords, company, input }: Call): Row {
  const num = Number(input.request_num)
  // The conditions limit the removal to the company's own requests. Approved ones are left out,
  // because ending a share is the task of endSharing.
  const gone = allRecords.remove('company_shares', {
    num,
    requester: company,
    status: ['waiting', 'rejected'],
  })
  if (!gone) refuse(404, '공유 요청을 찾을 수 없습니다.')
  return { message: '공유 요청을 삭제했습니다.' }
}

function endSharing({ allRecords, company, input }: Call): Row {
  // Either company can end the share, whoever requested it. Removing the one record ends it for
  // both.
  const share = findRequest(allRecords, company, Number(input.id), 'approved')
  if (!share) refuse(404, '공유 업체를 찾을 수 없습니다.')
  allRecords.remove('company_shares', { num: share.num })
  return { message: '공유업체가 삭제되었습니다.' }
}

export const sharingRoutes: Route[] = [
  { on: 'GET /getSharedCompanies', run: sharedCompanies, otherCompany: true },
  { on: 'GET /getShareRequests', run: shareRequests },
  { on: 'POST /registerSharedCompany', run: requestSharing, for: 'administrators' },
  {
    on: 'POST /approveShareRequest',
    run: answerRequest('approved', '공유 요청을 승인했습니다.'),
    for: 'administrators',
  },
  {
    on: 'POST /rejectShareRequest',
    run: answerRequest('rejected', '공유 요청을 거절했습니다.'),
    for: 'administrators',
  },
  { on: 'POST /deleteShareRequest', run: withdrawRequest, for: 'administrators' },
  { on: 'DELETE /deleteSharedCompany/:companykey/:id', run: endSharing, for: 'administrators' },
]
