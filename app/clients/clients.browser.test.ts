/*
 * Drives the institution page in a browser and compares what it shows with the records on the test
 * server. Both tests share one page and one server, and their order matters: the first imports
 * 엑셀의원, which the second then deletes.
 */
import { expect, test } from 'vitest'
import { writeWorkbook } from '../../server/engine'
import { startPage } from '@/testing/start-page'

const { page, server, dialog } = await startPage({ at: '/manage/company' })
/**
 * The name must match exactly, and `within` narrows the search to a row or dialog, because several
 * buttons are called 삭제 or 확인.
 */
const press = (name: string, within: Pick<typeof page, 'getByRole'> = page) =>
  within.getByRole('button', { name, exact: true }).first().click()
const stored = (company_name: string) =>
  server.as().allRecords.list('institutions', { company_name, companykey: server.as().company })

test('a workbook is imported once; refused rows stay visible with their reasons', async () => {
  const headers = ['거래처명', '기관기호', '전화번호', '주소']
  // The second row has no name, so it is the one to be refused.
  const rows = [
    ['엑셀의원', 'X-1', '0200000000', '서울특별시 중구 보기로 1'],
    ['', 'X-2', '0200000001', ''],
  ]
  const buffer = await writeWorkbook({ name: '거래처', headers, rows })
  await press('거래처 일괄등록')
  const chooser = page.locator('input[type=file][accept=".xlsx"]')
  // The content is the same workbook as below; only the name and MIME type differ, and the file is
  // turned down.
  await chooser.setInputFiles({ name: '목록.csv', mimeType: 'text/csv', buffer })
  await dialog('오류').getByText('Excel 파일(.xlsx)만 업로드 가능합니다.').waitFor()
  await press('확인', dialog('오류'))
  // An extension in capitals and an empty MIME type must not prevent the import.
  await chooser.setInputFiles({ name: '목록.XLSX', mimeType: '', buffer })
  const result = dialog('거래처 등록 완료')
  await result.getByText('거래처명을 입력해주세요.').waitFor()
  // Two rows in all, one and one of them in the other two counts. `[^]*` also matches the line
  // breaks between them, which a dot would not.
  expect(await result.locator('.counts').innerText()).toMatch(/2건[^]*1건[^]*1건/)
  expect(stored('엑셀의원')).toHaveLength(1)
  await press('확인', result)
})

test('a shared institution has a lock, an own one can be deleted, and a filter without results shows a message', async () => {
  const row = (name: string) => page.getByRole('row', { name: new RegExp(name) }).first()
  await row('가온노인요양원').getByTitle('공유 거래처(삭제 불가)').waitFor()
  await press('삭제', row('엑셀의원'))
  await press('삭제', dialog('거래처 삭제 확인'))
  // The deletion finishes some time after the click, so the records are polled.
  await expect.poll(() => stored('엑셀의원')).toHaveLength(0)
  await press('제주')
  await dialog('검색 결과 없음').getByText('적용된 조건: 지역: 제주').waitFor()
  await press('확인', dialog('검색 결과 없음'))
  const { allRecords, company: companykey } = server.as()
  // Added directly to the records while the filter for 제주 is on; the row can be used below once
  // the filters are reset and the list is read again.
  const { num } = allRecords.add('institutions', { company_name: '가가의원', companykey })
  await press('모든 필터 초기화')
  await row('가온노인요양원').waitFor()

  // A colleague has already deleted it: it disappears here, too.
  await press('삭제', row('가가의원'))
  // The record goes after the confirmation has been opened but before it is accepted, and the next
  // DELETE is answered with 409. The row must vanish although the request was refused.
  allRecords.remove('institutions', { num })
  server.next('DELETE /deleteCompany', { refused: 409, reply: { message: '이미 삭제된 거래처입니다.' } })
  await press('삭제', dialog('거래처 삭제 확인'))
  await press('확인', dialog('삭제 실패'))
  await row('가가의원').waitFor({ state: 'detached' })
})
