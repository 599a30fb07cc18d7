/*
 * Checks that the image and product routes answer plain `fetch` calls that carry no token.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { placeholderPicture } from './placeholder-picture'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

test('product images and product data need no session', async () => {
  // The kind has to be `product`, as the image route answers 404 for files of other kinds.
  const { key } = server
    .as()
    .files.store({ name: '휠체어.png', bytes: placeholderPicture }, { kind: 'product', owner: 1 })
  // The fixed name and the stored key take different paths through the route but must return the
  // same bytes.
  for (const name of ['icon.png', key]) {
    const reply = await fetch(`${server.url}/Product-image/${name}`)
    expect([reply.status, reply.headers.get('content-type')]).toEqual([200, 'image/png'])
    expect(Buffer.from(await reply.arrayBuffer()).equals(placeholderPicture)).toBe(true)
  }
  // No product number is sent, so the answer consists of the defaults.
  const facts = await fetch(`${server.url}/orderupproductload`, { method: 'POST' })
  expect((await facts.json()).result[0]).toEqual({ color: '', size: '', buyprice: 0, rentprice: 0 })
})
