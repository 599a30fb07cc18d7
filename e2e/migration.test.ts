/*
 * Imports last year's oxygen claims through the migration page while the mock portal is set to
 * fail for October and to be closed for December. The test stores an order and a claim, chooses
 * the period, then moves to another page and waits there for the notices. At the end it reads the
 * claims back from the server.
 */
import { expect, test } from 'vitest'
import { startProgram } from './start-program'

const year = new Date().getFullYear() - 1
/**
 * Keyed by year and month: a run in 2025 gives '2024-10' and '2024-12'. September, where the
 * expected claim lies, has no entry.
 */
const troubles = { [`${year}-10`]: 'fails', [`${year}-12`]: 'closed' }
const { program, button, dialog, notice } = await startProgram({
  env: { CORVANTA_CRAWLERS_PAUSE: '20', CORVANTA_MIGRATION: JSON.stringify(troubles) },
})

test('a year of claims is imported by month; a failed month and an early end are reported', async () => {
  const claims = async () => (await program.ask('GET /getClaimOxygenDataList')).data
  const patient = { name: '이관가', number: '5001011000001' }
  const { orderId } = await program.ask('POST /order', {
    ...patient,
    rental_type: 'o',
    orderdate: `${year}-09-01`,
    products: [{ name: '산소발생기', quantity: 1 }],
  })
  // The mock portal returns this claim also for the year before.
  const days = { homeStartDate: `${year + 1}-09-05`, homeEndDate: `${year + 1}-10-04` }
  await program.ask('POST /oxygenClaimData', { orderId, ...patient, ...days })
  await program.open('/manage/migration')
  await button('공단 산소 이관').click()
  await dialog('공단 산소 이관').getByRole('button', { name: '선택' }).click()
  const period = dialog('날짜 범위 선택')
  await period.getByLabel('년별 선택').check()
  await period.getByRole('button', { name: '확인' }).click()
  await period.getByText('년도를 선택해주세요.').waitFor()
  await period.getByLabel('년도:').selectOption({ label: `${year}년` })
  await period.getByLabel('시작 월').selectOption({ label: '9월' })
  await period.getByRole('button', { name: '확인' }).click()

  // Staff can use other pages in the meantime.
  await program.open('/manage/company')
  await notice('크롤링 중단').waitFor()
  await notice('10월은 이관하지 못했습니다. 12월은 실행하지 않았습니다.').waitFor()
  // The claim stored above starts in September of `year + 1`, so a start in September of `year`
  // shows the import.
  expect(await claims()).toContainEqual(
    expect.objectContaining({ name: '이관가', home_start_date: `${year}-09-05`, status: '청구완료' }),
  )
})
