import { createHash, randomUUID } from 'node:crypto'
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { askUser } from '../../ask-user'
import { userData } from '../../paths'
import { mainWindow } from '../../window/current'

interface Sent {
  at: number
  /** False: "전송" was pressed, but the portal's answer never came. */
  confirmed: boolean
}
interface Book {
  salt: string
  claims: Record<string, Sent>
}
const REMEMBERED_FOR = 60 * 24 * 3600 * 1000

/**
 * Remembers which claims went out, so that a retry after a lost answer or a reloaded page does not send one twice.
 * The file holds no patient: a claim is known by a salted hash of what identifies it.
 */
const file = () => join(userData(), 'nhis-pw', 'sent-claims.json')

function read(): Book {
  try {
    const book = JSON.parse(readFileSync(file(), 'utf8')) as Book
    if (book.salt && book.claims) return book
  } catch {
    // There is none yet, or it cannot be read: it starts anew.
  }
  return { salt: randomUUID(), claims: {} }
}

function change(edit: (claims: Book['claims'], key: (identity: string[]) => string) => void) {
  const book = read()
  edit(book.claims, (identity) => keyOf(book, identity))
  for (const [key, { at }] of Object.entries(book.claims))
    if (Date.now() - at > REMEMBERED_FOR) delete book.claims[key]
  mkdirSync(dirname(file()), { recursive: true, mode: 0o700 })
  writeFileSync(file() + '.new', JSON.stringify(book), { mode: 0o600 })
  renameSync(file() + '.new', file())
}

const keyOf = (book: Book, identity: string[]) =>
  createHash('sha256')
    .update(JSON.stringify([book.salt, ...identity]))
    .digest('base64url')

/** Before "전송" is pressed, and again with the portal's confirmation. Throws when it cannot be written down. */
export const rememberSent = (identity: string[], confirmed: boolean) =>
  change((claims, key) => (claims[key(identity)] = { at: Date.now(), confirmed }))

/** The portal refused the claim, so it may go out again. */
export const forgetSent = (identity: string[]) => change((claims, key) => delete claims[key(identity)])

/** False when this claim went out before and the user does not want it sent again. */
export async function maySend(identity: string[]): Promise<boolean> {
  const book = read()
  const earlier = book.claims[keyOf(book, identity)]
  if (!earlier || Date.now() - earlier.at > REMEMBERED_FOR) return true
  const when = new Intl.DateTimeFormat('ko-KR', { dateStyle: 'long', timeStyle: 'short' }).format(earlier.at)
  // The portal's window lies over the program's, and with it over the question.
  await mainWindow()
    ?.focus()
    .catch(() => {})
  const { response } = await askUser({
    type: 'question',
    buttons: ['다시 보내기', '보내지 않음'],
    defaultId: 1,
    cancelId: 1,
    title: '이미 보낸 청구',
    message: earlier.confirmed
      ? `이 청구는 ${when}에 공단으로 전송되었습니다.`
      : `이 청구는 ${when}에 전송 버튼을 눌렀으나 공단의 확인을 받지 못했습니다. 접수되었을 수 있습니다.`,
    detail: '공단 청구내역을 먼저 확인해 주세요. 다시 보내면 같은 청구가 두 번 접수될 수 있습니다.',
  })
  return response === 0
}
