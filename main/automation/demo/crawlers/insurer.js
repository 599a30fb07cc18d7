/** Reads the insurer's records from the mock server, which checks the certificate. */
const { getStreamer } = require('./logStreamer.js')

/** Column names in the insurer's lists. */
const columns = {
  claim_status: '처리상태',
  claim_date: '접수입력일자',
  patient_name: '수진자명',
  patient_number: '수진자주민번호',
  benefit_type: '요양비종류',
  start_date: '사용시작일',
  end_date: '사용종료일',
  amount: '지급금액',
  reject_reason: '지급취소반송사유',
  payment_date: '최종지급일',
}
const renameColumns = (row) =>
  Object.fromEntries(Object.entries(row).map(([name, value]) => [columns[name] ?? name, value]))

const digits = (text) => String(text ?? '').replace(/\D/g, '')

async function recordsOf({ certificateName, cert_password }) {
  const server = getStreamer().apiUrl?.replace(/\/api\/crawler-log$/, '')
  if (!server) throw new Error('공단 사이트에 연결할 수 없습니다.')
  const response = await fetch(`${server}/insurer`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ certificate_name: certificateName, cert_password }),
  })
  const reply = await response.json()
  if (reply.success === false) throw new Error(reply.message)
  return reply.data
}

/** Keeps rows within the task's dates, and rows without a date. */
function filterByDate({ startDate, endDate }, rows) {
  const [from, to] = [digits(startDate), digits(endDate) || '99999999']
  return rows.filter((row) => {
    const day = digits(row.claim_date ?? row['접수입력일자'])
    return !day || (day >= from && day <= to)
  })
}

const lookUps = {
  async 'check-claim'(task) {
    const { oxygen, diabetes, delegation } = await recordsOf(task)
    if (task.targetTab === 'claim-list') return { claimData2: delegation }
    return { claimData: filterByDate(task, [...oxygen, ...diabetes]).map(renameColumns) }
  },
  async 'assistance-check-claim'(task) {
    return { claimData: filterByDate(task, (await recordsOf(task)).assistance) }
  },
  async 'monthly-claim-amount'(task) {
    const year = digits(task.startDate).slice(0, 4)
    const months = (await recordsOf(task)).amounts.filter((row) => String(row.year) === year)
    const monthlyAmounts = months.map((row) => ({
      month: row.month,
      amount: row.nhis_amount,
      count: row.nhis_count,
    }))
    const sum = (field) => monthlyAmounts.reduce((total, row) => total + row[field], 0)
    return { monthlyAmounts, totalAmount: sum('amount'), totalCount: sum('count') }
  },
}

module.exports = { lookUps }
