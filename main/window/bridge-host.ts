import { decode, encode, type Call, type Event, type Notice, type Reply } from '@bridge/wire'
import { answer, receive } from '../channels'

/** Handles a message of the page and sends the response. */
export async function receiveFromPage(text: string, tell: (text: string) => void) {
  const said: Call & Notice = decode(text)
  if (said.notice) return receive(said.notice, said.args)
  let reply: Reply
  try {
    reply = { id: said.id, result: await answer(said.call, said.args) }
  } catch (error) {
    reply = { id: said.id, refused: error instanceof Error ? error.message : String(error) }
  }
  tell(encode(reply))
}

export const encodeEvent = (event: string, payload: unknown) => encode({ event, payload } satisfies Event)
