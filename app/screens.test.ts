import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { contentPolicy } from './content-policy'
import { screens } from './screens'

/** A name that stands in no table would leave its button dead. */
test('every screen that is opened by name stands in the table', () => {
  const opened = /(?:openScreen(?:<[^(]*>)?\(\s*|<Screen[^>]*?\sname=)['"]([\w-]+)['"]/g
  const unknown = readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.(?:ts|vue)$/.test(file) && !file.endsWith('.test.ts'))
    .flatMap((file) =>
      [...readFileSync(join(import.meta.dirname, file), 'utf8').matchAll(opened)].map(([, name]) => ({
        file,
        name,
      })),
    )
    .filter(({ name }) => !Object.hasOwn(screens, name))
  expect(unknown).toEqual([])
})

test('scripts run from the page itself and from the configured services alone', () => {
  const policy = contentPolicy({
    chat: { channelScript: 'https://chat.example/widget.js', supportScript: 'javascript:alert(1)' },
    postcodeScript: 'http://postcode.example/v2.js',
  })
  expect(policy).toMatch(/^script-src 'self' 'wasm-unsafe-eval' https:\/\/chat\.example;/)
})
