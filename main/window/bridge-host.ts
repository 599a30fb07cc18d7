import { decode, encode, type Call, type Event, type Notice, type Reply } from '@bridge/wire'
import { answer, receive } from '../channels'

/** Handles a message of the page and sends the response. */
export async function receiveFromPage(text: string, send: (text: string) => void) {
  const message: Call & Notice = decode(text)
  if (message.notice) return receive(message.notice, message.args)
  let reply: Reply
  try {
    reply = { id: message.id, result: await answer(message.call, message.args) }
  } catch (error) {
    reply = { id: message.id, refused: error instanceof Error ? error.message : String(error) }
  }
  send(encode(reply))
}

export const encodeEvent = (event: string, payload: unknown) => encode({ event, payload } satisfies Event)
