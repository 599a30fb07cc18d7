/*
 * Fakes the member list and captures the notifications to check whom tellTransfersOfClients names.
 */
import { expect, test, vi } from 'vitest'
import { globalMessageSystem } from '@/core'
import { fakeServer, refusal } from '@/testing/fake-server'
import { tellTransfersOfClients } from './running-transfers'

test.each([
  ['clients who pay by transfer are named', [7, 8], ['아들', '박누리'], ['김하늘님 (납부자 아들), 박누리님']],
  ['others are not', [9], ['아들', '박누리'], []],
  ['members that could not be read are reported', [7], null, ['기초수급자는']],
])('after a change to basic recipients, %s', async (_, ids, payers, expected) => {
  const notified = vi.spyOn(globalMessageSystem, 'addMessage').mockImplementation(() => null as never)
  const clients = ['김하늘', '박누리']
  fakeServer({
    'GET /thebill/getCmsMembers': () => {
      if (!payers) throw refusal(500)
      // Client 7 has the payer 아들, so the label shows both names. Client 8 pays under the same
      // name and gets one. Id 9 matches nobody.
      const data = payers.map((member_name, at) => ({
        member_id: `M-${at}`,
        member_name,
        status: 1,
        recipients: [{ id: 7 + at, name: clients[at] }],
      }))
      return { data }
    },
  })
  await tellTransfersOfClients(ids)
  // Cuts at the line break after the names, or before " 본인" when the read failed.
  expect(notified.mock.calls.map(([{ text }]) => text!.split(/\n| 본인/)[0])).toEqual(expected)
  notified.mockRestore()
})
