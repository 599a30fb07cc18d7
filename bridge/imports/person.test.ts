/*
 * Checks how two records are judged and how a list turns such judgements into one certain match or
 * several possible ones. The table calls `comparePeople` directly. The second test goes through
 * `peopleAmong`, whose `find` compares a person with the listed records that share a key. Its
 * steps depend on their order, because `put` changes the list between the expectations.
 */
import { expect, test } from 'vitest'
import { comparePeople, peopleAmong, type Match, type PersonRecord } from './person'

const A = '500101-1000001'
const [MINE, HIS] = ['010-1111-0001', '010-1111-0002']

// Each pair is compared in both directions, so a rule that favours one side fails. Birthdays
// conflict only if neither begins with the other: "5001011" and "5001012" are different, while
// "500101" would fit both.
test.each<[Match, PersonRecord, PersonRecord]>([
  ['same', { name: '김하늘', number: A }, { name: '김 하늘', resident: '5001011000001' }],
  ['same', { name: '김하늘', number: A }, { number: A }],
  ['same', { name: '김하늘', number: 'L0011112222-101' }, { name: '김하늘', number: '0011112222' }],
  // Excel removed the leading zeros.
  ['same', { name: '김하늘', number: '0001013000001' }, { name: '김하늘', number: '1013000001' }],
  ['same', { name: '김하늘', number: '0503023000001' }, { name: '김하늘', number: '503023000001' }],
  ['same', { name: '김하늘', phone1: MINE }, { name: '김하늘', number: A, phone2: '1011110001' }],
  [
    'same',
    { name: '김하늘', number: 'L0011112222', phone: MINE },
    { name: '김하늘', number: A, phone: MINE },
  ],
  ['same number', { name: '김하늘', number: A }, { name: '김하눌', number: A }],
  ['unclear', { name: '김하늘' }, { name: '김하늘' }],
  ['unclear', { name: '김하늘' }, { name: '김하늘', number: A, phone: MINE }],
  ['unclear', { name: '김하늘', number: '500101-1******' }, { name: '김하늘', number: A }],
  ['unclear', { name: '김하늘', number: '19500101', phone: HIS }, { name: '김하늘', number: A, phone: MINE }],
  ['unclear', { name: '김하늘', number: '500101-1000000' }, { name: '김하늘', number: '500101-1000000' }],
  ['unclear', { name: '김하늘', phone: '010-0000-0000' }, { name: '김하늘', phone: '010-0000-0000' }],
  ['unclear', { phone: MINE }, { name: '김하늘', phone: MINE }],
  ['unclear', { number: '1950-01-01' }, { name: '김하늘', number: A }],
  ['different', { name: '김하늘', number: A }, { name: '김하늘', number: '500101-1000002', phone: MINE }],
  [
    'different',
    { name: '김하늘', number: '500101', phone: MINE },
    { name: '김하늘', number: '500102', phone: MINE },
  ],
  ['different', { name: '김하늘', number: '500101-1******' }, { name: '김하늘', number: '500101-2******' }],
  ['different', { name: '김하늘', phone: MINE }, { name: '이바다', phone: MINE }],
  ['different', { name: '김하늘', number: '500101' }, { name: '이바다', number: '500101' }],
  ['different', { name: '김하늘', phone: MINE }, { name: '김하늘', number: A, phone: HIS }],
  ['different', { phone: MINE }, { name: '김하늘', phone: HIS }],
  ['different', {}, { name: '김하늘' }],
])('%s: %o and %o', (match, one, other) =>
  expect([comparePeople(one, other), comparePeople(other, one)]).toEqual([match, match]),
)

test('a list finds the same person, else all possible matches', () => {
  // This record has only a care number and the next only a resident number. Nothing contradicts,
  // so name and telephone make them one person, and `find` returns the first of them.
  const card = { id: 1, name: '김하늘', number: 'L0011112222', phone: MINE }
  const otherCard = { id: 2, name: '김하늘', number: A, phone: MINE }
  const namesake = { id: 3, name: '김하늘', number: '600202-1000001', phone: MINE }
  const people = peopleAmong<PersonRecord & { id: number }>([card, otherCard])
  const found = (person: PersonRecord) => {
    const { same, unclear, sameNumber } = people.find(person)
    return [same?.id, unclear.map(({ id }) => id), sameNumber?.id]
  }
  expect(found({ name: '김하늘', number: A })).toEqual([2, [], undefined])
  expect(found({ name: '김하늘', phone: MINE })).toEqual([1, [], undefined])
  expect(found({ name: '김하눌', number: A })).toEqual([undefined, [2], 2])
  expect(found({ phone: MINE })).toEqual([undefined, [1, 2], undefined])

  people.put(namesake)
  // All three match by name and telephone, but 2 and 3 have different resident numbers. They can't
  // be one person, so none is certain.
  expect(found({ name: '김하늘', phone: MINE })).toEqual([undefined, [1, 2, 3], undefined])
  // The second argument must be the listed object itself, because the list looks it up by
  // identity. An equal copy would leave the old record in place.
  people.put({ ...namesake, phone: HIS }, namesake)
  expect(found({ name: '김하늘', phone: MINE })).toEqual([1, [], undefined])
  // A number outweighs name and telephone.
  people.put({ id: 4, name: '김하눌', number: '700303-1000001' })
  expect(found({ name: '김하늘', number: '700303-1000001', phone: HIS })).toEqual([undefined, [4], 4])
})
