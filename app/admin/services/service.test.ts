import { expect, test } from 'vitest'
import { faultsOf, fieldsOf, quickFaults } from './service'

test('a form holds what its own service stores, and says all that is missing at once', () => {
  const stored = { thebillId: 'hanbit', thebillApiKey: 'key', barobillID: 'other' }
  expect(fieldsOf('thebill', stored)).toMatchObject({ thebillId: 'hanbit', barobillID: '' })
  expect(Object.keys(faultsOf('thebill', fieldsOf('thebill'), false))).toEqual(['thebillId', 'thebillApiKey'])
  expect(faultsOf('', fieldsOf(''), false)).toEqual({})
})

test('a stored password stays when none is typed', () => {
  const texts = { barobillCorpNum: '1', barobillCorpName: 'a', barobillCEOName: 'b' }
  const fields = fieldsOf('barobill', { ...texts, barobillMemberName: 'c', barobillID: 'd' })
  const needed = ['barobillBizType', 'barobillBizClass', 'barobillAddr1', 'barobillTEL', 'barobillEmail']
  const missing = (isStored: boolean) =>
    Object.entries(faultsOf('barobill', fields, isStored)).flatMap(([name, text]) => (text ? name : []))
  expect([missing(true), missing(false)]).toEqual([[], ['barobillPWD']])
  expect(missing(false)).not.toEqual(expect.arrayContaining(needed))
})

test.each([
  ['KFCC', ['webId', 'webPwd']],
  ['KB', ['webId']],
  ['NH', []],
])('%s needs %j for its quick look-up', (bank, names) =>
  expect(Object.entries(quickFaults(bank, '', '')).flatMap(([name, fault]) => (fault ? name : []))).toEqual(
    names,
  ),
)
