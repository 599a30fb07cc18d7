/*
 * Tests how a claim's stage moves on once its registration fax was sent, also when the server
 * refuses the change at first. The fake server answers from `status` and `newest`, and its PUT
 * writes to `status`, where the tests read the outcome. The tests read a claim, store its `work`
 * and, after a refusal, resume the pending job by its id.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeServer, refusal } from '@/testing/fake-server'
import { readRegistration, stageUpdate, storeRegistration } from './register-patient'

/**
 * Not reset between tests: each test that uses this server sets it before reading a claim.
 */
let status: string
let newest: number
let isRefused: boolean
beforeEach(() => {
  ;[isRefused, newest] = [false, 3]
  // `storeRegistration` logs a refusal, which several tests provoke.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeServer({
    'GET /oxygenClaimData/:orderId': () => ({ data: [{ num: newest, status }, { num: 1 }] }),
    'PUT /oxygenClaimStatus/:num': (change) => {
      // Thrown before the assignment, so a refused change leaves the stage as it was.
      if (isRefused) throw refusal(400)
      status = change.status
      return {}
    },
  })
})
afterEach(() => {
  vi.restoreAllMocks()
  // The tests reuse ids such as "7 3"; a job left over from one would make `isSent` true in the
  // next.
  localStorage.clear()
})

test.each([
  ['청구정보저장', false, '위임내역등록'],
  ['환자등록', false, '위임내역등록'],
  ['위임내역등록', true, '위임내역등록'],
  ['청구완료', true, '청구완료'],
])('at %s the fax was sent before: %s; a new one leads to %s', async (stage, isSent, after) => {
  status = stage
  const claim = await readRegistration('oxygen', 7)
  expect(claim?.isSent).toBe(isSent)
  // At the last stage no claim is early, so nothing is sent to the server and the result is still
  // true.
  expect(await storeRegistration(claim!.work)).toBe(true)
  expect(status).toBe(after)
})

test.each([
  ['환자등록', '위임내역등록'],
  ['청구등록', '청구등록'],
])('a rejected stage is saved later, and turns a claim at %s into %s', async (meanwhile, after) => {
  ;[status, isRefused] = ['청구정보저장', true]
  expect(await storeRegistration({ kind: 'oxygen', orderId: 7, num: 3 })).toBe(false)
  // The order page must not suggest a second fax.
  expect(await readRegistration('oxygen', 7)).toMatchObject({ isSent: true })
  ;[status, isRefused] = [meanwhile, false]
  // The id is the order and the claim number. At '청구등록' the claim has already moved on, so the job
  // ends without changing it.
  await stageUpdate.resume('7 3')
  expect([status, stageUpdate.pendingIds()]).toEqual([after, []])
})

test('refused stages of two claims of an order are both saved later', async () => {
  ;[status, isRefused] = ['환자등록', true]
  for (const num of [2, 3]) {
    // Without a claim id the first claim is read, so this chooses the claim. The pending job of
    // claim 2 doesn't make claim 3 count as sent, as their ids differ.
    newest = num
    const claim = await readRegistration('oxygen', 7)
    expect(claim).toMatchObject({ work: { num }, isSent: false })
    expect(await storeRegistration(claim!.work)).toBe(false)
  }
  isRefused = false
  for (const num of [2, 3]) {
    ;[status, newest] = ['환자등록', num]
    await stageUpdate.resume(`7 ${num}`)
    expect(status).toBe('위임내역등록')
  }
})

test('the fax for one of several claims moves this claim', async () => {
  ;[status, newest] = ['환자등록', 3]
  expect(await readRegistration('oxygen', 7, 1)).toMatchObject({ work: { num: 1 } })
})

test('one fax serves both claims of a diabetes order', async () => {
  // Claim 3 is registered. Claim 4 is also early and becomes one of its `others`; claim 2 is
  // finished and stays.
  const stages = new Map([
    [4, '청구정보저장'],
    [3, '환자등록'],
    [2, '청구완료'],
  ])
  fakeServer({
    'GET /diabetesClaimData/:orderId': () => ({
      data: [...stages].map(([num, stage]) => ({ num, status: stage })),
    }),
    'PUT /diabetesClaimStatus/:num': ({ num, status }) => void stages.set(Number(num), status),
  })
  const claim = await readRegistration('diabetes', 7, 3)
  expect(await storeRegistration(claim!.work)).toBe(true)
  expect([...stages.values()]).toEqual(['위임내역등록', '위임내역등록', '청구완료'])
  // No job is pending under "7 4": the claim counts as sent because its stage has changed.
  expect(await readRegistration('diabetes', 7, 4)).toMatchObject({ isSent: true })
})
