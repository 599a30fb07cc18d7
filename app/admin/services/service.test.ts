/*
 * Checks which fields a service form is filled with and which of them are reported as missing.
 */
import { expect, test } from 'vitest'
import { errorsOf, fieldsOf, quickLookupErrors } from './service'

test('a form has the stored fields of its own service and reports all missing ones at once', () => {
  // `barobillID` belongs to another service, so the form for thebill must leave it empty.
  const stored = { thebillId: 'hanbit', thebillApiKey: 'key', barobillID: 'other' }
  expect(fieldsOf('thebill', stored)).toMatchObject({ thebillId: 'hanbit', barobillID: '' })
  expect(Object.keys(errorsOf('thebill', fieldsOf('thebill'), false))).toEqual(['thebillId', 'thebillApiKey'])
  // With no service chosen, there is nothing to require.
  expect(errorsOf('', fieldsOf(''), false)).toEqual({})
})

test('a stored password need not be entered again', () => {
  const texts = { barobillCorpNum: '1', barobillCorpName: 'a', barobillCEOName: 'b' }
  // Fills what Barobill requires except the password. It is the one error left, and it disappears
  // too if a password is stored.
  const fields = fieldsOf('barobill', { ...texts, barobillMemberName: 'c', barobillID: 'd' })
  const needed = ['barobillBizType', 'barobillBizClass', 'barobillAddr1', 'barobillTEL', 'barobillEmail']
  const missing = (isStored: boolean) =>
    Object.entries(errorsOf('barobill', fields, isStored)).flatMap(([name, text]) => (text ? name : []))
  expect([missing(true), missing(false)]).toEqual([[], ['barobillPWD']])
  expect(missing(false)).not.toEqual(expect.arrayContaining(needed))
})

// KFCC needs both values of the quick look-up, KB just the id and NH neither.
test.each([
  ['KFCC', ['webId', 'webPwd']],
  ['KB', ['webId']],
  ['NH', []],
])('%s requires %j', (bank, names) =>
  expect(
    Object.entries(quickLookupErrors(bank, '', '')).flatMap(([name, fault]) => (fault ? name : [])),
  ).toEqual(names),
)
