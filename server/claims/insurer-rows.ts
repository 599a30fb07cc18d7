import { refuse, timeText, type Call, type Route, type Row, without } from '../engine'

const tabs: Record<string, string> = {
  'claim-list': 'delegation',
  oxygen: 'oxygen',
  diabetes: 'diabetes',
  prosthetic: 'assistance',
}

const stored = ({ records }: Call, tab: string) =>
  records
    .list('insurer_rows', { tab })
    .map((row) => without(row, 'id', 'tab', 'companykey', 'created_at', 'updated_at'))

/** A posted list replaces its tab, an empty one empties it. */
function save(call: Call): Row {
  const { targetTab, claimData = {} } = call.sent
  const tab = tabs[targetTab] ?? refuse(400, '알 수 없는 청구 구분입니다.')
  const rows: Row[] = Array.isArray(claimData)
    ? claimData
    : (Object.values(claimData).find(Array.isArray) ?? [])
  call.records.remove('insurer_rows', { tab })
  for (const row of rows) call.records.add('insurer_rows', { ...without(row, 'id'), tab })
  call.records.save('insurer_crawls', { tab }, { at: timeText() })
  return { data: stored(call, tab), message: `${rows.length}건이 저장되었습니다.` }
}

function list(call: Call): Row {
  const claims = Object.fromEntries(Object.values(tabs).map((tab) => [tab, stored(call, tab)]))
  return { data: { claims, total: Object.values(claims).flat().length } }
}

const lastCrawl = (tab: string) => (call: Call) => ({
  data: { lastCrawledAt: call.records.first('insurer_crawls', { tab })?.at ?? null },
})

const clear = (tab: string) => (call: Call) => {
  call.records.remove('insurer_rows', { tab })
  return { message: '삭제되었습니다.' }
}

function saveAmounts({ records, input }: Call): void {
  for (const { month, amount, count } of (input.monthly_amounts ?? []) as Row[]) {
    const key = { year: Number(input.year), month: Number(month) }
    records.save('insurer_amounts', key, { nhis_amount: amount, nhis_count: count, crawled_at: timeText() })
  }
}

export const insurerRowRoutes: Route[] = [
  { on: 'POST /saveCrawledClaims', run: save },
  { on: 'GET /getSavedClaims', run: list },
  { on: 'GET /getLastDelegationCrawlAt', run: lastCrawl('delegation') },
  { on: 'GET /getLastOxygenCrawlAt', run: lastCrawl('oxygen') },
  { on: 'DELETE /deleteAllDelegationClaims', run: clear('delegation') },
  { on: 'DELETE /deleteAllOxygenClaims', run: clear('oxygen') },
  { on: 'POST /saveMonthlyNhisAmount', run: saveAmounts },
  { on: 'GET /getMonthlyNhisAmount', list: 'insurer_amounts', by: ['year'], sort: 'year, month' },
  {
    on: 'DELETE /deleteAllMonthlyNhisAmount',
    run: ({ records }) => void records.remove('insurer_amounts', {}),
  },
]
