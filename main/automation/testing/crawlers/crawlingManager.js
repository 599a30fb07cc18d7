/*
 * Stand-in for the crawler scripts: keeps their contract with the program and answers every task with invented
 * records, without any browser. Start the program with CORVANTA_CRAWLERS naming this folder to see look-ups and
 * claims run. A test can put its own answer for a task into `answers` and reads in `calls` what arrived.
 */
const answers = {}
const calls = []
const pause = (ms) => new Promise((resolve) => setTimeout(resolve, ms))

const PEOPLE = [
  ['김하늘', '580312-1******'],
  ['이바다', '640825-2******'],
  ['박나무', '710107-1******'],
]
const day = (year, month, date) =>
  `${year}.${String(month).padStart(2, '0')}.${String(date).padStart(2, '0')}`

/** Three claims a month, in turn for oxygen, diabetes consumables and a sensor. */
function claimRows({ startDate = '', endDate = '' }) {
  const [from, to] = [startDate, endDate].map((text) => String(text).replace(/\D/g, ''))
  const year = Number(from.slice(0, 4)) || new Date().getFullYear()
  const last = to.startsWith(String(year)) ? Number(to.slice(4, 6)) : 12
  const kinds = ['산소치료(가정용)', '당뇨병 소모성재료', '연속혈당측정용 전극']
  return Array.from({ length: last }, (_, index) => index + 1).flatMap((month) =>
    PEOPLE.map(([name, number], index) => ({
      처리상태: month === last ? '접수' : index === 1 && month % 4 === 0 ? '반려' : '지급처리',
      접수입력일자: day(year, month, 5 + index),
      수진자명: name,
      수진자주민번호: number,
      요양비종류: kinds[index],
      사용시작일: day(year, month, 1),
      사용종료일: day(year, month, 28),
      지급금액: [108000, 90000, 210000][index],
      지급취소반송사유: '',
      최종지급일: month === last ? '' : day(year, month, 20),
    })),
  )
}

const delegationRows = () =>
  PEOPLE.map(([name, number], index) => ({
    처리상태: index === 2 ? '보류' : '승인',
    처리지사: '서울강남지사',
    접수일자: day(new Date().getFullYear(), 1, 10 + index),
    수진자주민번호: number,
    수진자명: name,
    요양비종류: '산소치료',
    위임동의시작일: day(new Date().getFullYear(), 1, 10 + index),
    위임동의종료일: day(new Date().getFullYear() + 1, 1, 9 + index),
    보류반려사유: index === 2 ? '위임장 서명 확인 필요' : '',
  }))

const deviceRows = ({ startDate }) => {
  const year = Number(String(startDate ?? '').slice(0, 4)) || new Date().getFullYear()
  return PEOPLE.map(([name, number], index) => ({
    claim_date: `${year}-0${index + 1}-12`,
    assistance_device_name: ['전동휠체어', '보청기', '욕창예방방석'][index],
    patient_name: name,
    patient_number: number,
    amount: [1881000, 1179000, 225000][index],
    claim_status: '지급처리',
    reject_reason: '',
    branch_area: '서울강남지사',
  }))
}

function monthlyAmounts({ startDate, endDate }) {
  const months = new Map()
  for (const row of claimRows({ startDate, endDate })) {
    if (row.처리상태 !== '지급처리') continue
    const month = Number(row.최종지급일.slice(5, 7))
    const { amount = 0, count = 0 } = months.get(month) ?? {}
    months.set(month, { month, amount: amount + row.지급금액, count: count + 1 })
  }
  const monthly = [...months.values()]
  const sum = (field) => monthly.reduce((total, row) => total + row[field], 0)
  return { monthlyAmounts: monthly, totalAmount: sum('amount'), totalCount: sum('count') }
}

const standard = {
  'check-claim': (task) =>
    task.targetTab === 'claim-list' ? { claimData2: delegationRows() } : { claimData: claimRows(task) },
  'assistance-check-claim': (task) => ({ claimData: deviceRows(task) }),
  'monthly-claim-amount': monthlyAmounts,
}

class CrawlingManager {
  static getInstance() {
    return (CrawlingManager.shared ??= new CrawlingManager('shared'))
  }

  driver = null
  isInitialized = false
  isProcessing = false

  constructor(category) {
    this.category = category
  }
  setWebdriverManager(browser) {
    this.browser = browser
  }

  async executeCrawling(type, task, options) {
    calls.push({ category: this.category, type, task, options, browser: this.browser })
    this.isProcessing = true
    const stopped = new Promise((_, reject) => (this.stop = () => reject(new Error('session closed'))))
    stopped.catch(() => {})
    try {
      return await Promise.race([stopped, this.answer(type, task)])
    } finally {
      this.isProcessing = false
    }
  }

  async answer(type, task) {
    if (answers[type]) return answers[type](task)
    globalThis.sendCrawlingProgress?.({
      type,
      status: 'progress',
      message: '공단 사이트에서 처리 중입니다...',
    })
    await pause(Number(process.env.CORVANTA_CRAWLERS_PAUSE ?? 1500))
    return { success: true, data: standard[type]?.(task) ?? {} }
  }

  async cleanup() {
    this.stop?.()
    await this.browser?.cleanup()
  }
}

module.exports = { CrawlingManager, answers, calls }
