// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { MessageCentre } from './message-centre'

// The tests reuse the same user ids, and with them the same storage keys.
beforeEach(() => localStorage.clear())

/**
 * Gives null if the user has no entry.
 */
const stored = (user: string) => JSON.parse(localStorage.getItem(`globalMessages_${user}`) ?? 'null')

test('keeps the newest fifty, in storage too', () => {
  const centre = new MessageCentre(localStorage)
  centre.setUserId('kim')
  // With the newest first, message 51 is at the front, and message 1 is the one that drops out.
  for (let number = 1; number <= 51; number++) centre.addMessage({ title: String(number) })
  expect(centre.messages.map(({ title }) => title).at(0)).toBe('51')
  expect(centre.messages.at(-1)?.title).toBe('2')
  expect(stored('kim')).toHaveLength(50)
})

test('each user sees only their own messages, also after a restart', () => {
  const centre = new MessageCentre(localStorage)
  // Without a user the message is dropped with a warning, so it must not turn up in Kim's list
  // later.
  centre.addMessage({ title: 'nobody is signed in' })
  centre.setUserId('kim')
  centre.addMessage({ title: 'for Kim' })
  centre.setUserId('lee')
  expect(centre.messages).toEqual([])
  centre.addMessage({ title: 'for Lee' })

  // Puts Lee's message into Kim's entry, to show that loading also checks the `userId` of the
  // messages and does not rely on the key alone.
  localStorage.setItem('globalMessages_kim', JSON.stringify([...stored('kim'), ...stored('lee')]))
  const restarted = new MessageCentre(localStorage)
  restarted.setUserId('kim')
  expect(restarted.messages.map(({ title }) => title)).toEqual(['for Kim'])
  // JSON holds the time as a string; loading has to turn it back into a date.
  expect(restarted.messages[0].timestamp).toBeInstanceOf(Date)
})

test('a logout deletes all messages, and later ones are not stored', () => {
  const centre = new MessageCentre(localStorage)
  centre.setUserId('kim')
  centre.addMessage({ title: 'secret' })
  centre.clearUserMessages()
  // The logout has reset the user id, so this message is dropped before anything is written.
  centre.addMessage({ title: 'late' })
  expect(centre.messages).toEqual([])
  expect(localStorage).toHaveLength(0)
})

test('listeners are called for every change but not for an unknown id; corrupt storage counts as empty', () => {
  localStorage.setItem('globalMessages_kim', '{broken')
  const centre = new MessageCentre(localStorage)
  const listener = vi.fn()
  const unsubscribe = centre.subscribe(listener)
  centre.setUserId('kim')
  centre.addMessage({ title: 'one' })
  centre.markAsRead(-1)
  centre.markAsRead(centre.messages[0].id)
  // Marking a read message again still counts as a change. The four calls are the loading, the
  // added message and these two; the unknown id returns early.
  centre.markAsRead(centre.messages[0].id)
  expect(centre.messages[0].isRead).toBe(true)
  expect(listener).toHaveBeenCalledTimes(4)
  unsubscribe()
  centre.clearAllMessages()
  expect(listener).toHaveBeenCalledTimes(4)
})
