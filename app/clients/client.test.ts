/*
 * Checks the rules for a client's classes, eligibility and number, and then follows grid edits
 * through to the row that is sent. The tables call the helpers directly. The row tests go through
 * `sentRow`, which merges typed edits with a colleague's changes before `changedClient` adjusts
 * the dependent fields.
 */
import { expect, test } from 'vitest'
import { mergeEdits } from '@/core'
import { changedClient } from './grid/changed-client'
import { classesOf, clientFields, eligibilitiesOf, formatNumber, normalizeSubType } from './client'

test.each([
  ['within the benefit', { type: '급여', target: '감경', customer_type: '산소' }, ['감경']],
  ['category and eligibility', { type: '비급여', customer_type: '산소', sub_type: '기초' }, ['산소', '기초']],
  ['eligibility alone', { type: '비급여', customer_type: '일반', sub_type: '차상위' }, ['차상위']],
  ['no class given', { isNonBenefit: true }, ['일반']],
])('the classes of a client: %s', (_, client, classes) => expect(classesOf(client)).toEqual(classes))

// Each case starts from an eligibility and switches the category. 의료급여 survives the change to 당뇨
// but not to 산소, which doesn't offer it.
test.each([
  ['보장구', '의료급여', '산소', '일반'],
  ['보장구', '의료급여', '당뇨', '의료급여'],
  ['산소', '기초', '일반', '일반'],
])('from %s with %s to %s: %s', (_, eligibility, category, next) => {
  expect(normalizeSubType(category, eligibility)).toBe(next)
  // The result must also be selectable, so this keeps `normalizeSubType` and `eligibilitiesOf` in
  // agreement.
  expect(eligibilitiesOf(category)).toContain(next)
})

test.each([
  [formatNumber, '6511201000003', '651120-1000003'],
  [formatNumber, 'L1000-000003', 'L1000000003'],
])('%o writes %s as %s', (write, stored, shown) => expect(write(stored)).toBe(shown))

const address = { address: '서울 중구 1', address_num: '04524' }
const stored = clientFields({ name: '김하늘', phone1: '010', customer_type: '보장구', ...address })

/** Merges a row as the grid does before saving. */
function sentRow(typed: object, meanwhile: object) {
  // `read` is the row as the user loaded it, `now` the row after the colleague's change. Typed
  // values are laid over `read`, so only they count as the user's edits.
  const [read, now] = [
    { ...stored, num: 7 },
    { ...stored, num: 7, ...meanwhile },
  ]
  return changedClient(mergeEdits(read, { ...read, ...typed }, now).merged, now)
}
test.each([
  ['what a colleague has changed stays', { remark: '메모' }, { phone1: '011', remark: '메모' }],
  ['a new address has no postcode', { address: '부산 1' }, { address: '부산 1', address_num: null }],
  ['an unchanged address keeps it', { name: ' 김바다 ' }, { name: '김바다', address_num: '04524' }],
  ['the eligibility fits the category', { customer_type: '산소' }, { sub_type: '일반' }],
])('a row of the grid: %s', (_, typed, sent) => {
  // The colleague's 의료급여 would be valid for the stored 보장구. In the last case the user has typed
  // 산소, so the merged pair doesn't fit and becomes 일반.
  expect(sentRow(typed, { phone1: '011', sub_type: '의료급여' })).toMatchObject({ num: 7, ...sent })
})

test('the eligibility is adjusted to a category that a colleague has chosen meanwhile', () => {
  // The typed eligibility fits the category the user saw, 보장구, but not the colleague's 산소.
  expect(sentRow({ sub_type: '의료급여' }, { customer_type: '산소' }).sub_type).toBe('일반')
})
