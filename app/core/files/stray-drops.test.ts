// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { preventStrayDrops } from './stray-drops'

test('files can only be dropped in a drop zone, text also in a field', () => {
  preventStrayDrops()
  document.body.innerHTML = '<main></main><input><div class="zone"></div>'
  const zone = document.querySelector('.zone')!
  // Cancelling the event marks a drop zone. It runs before the listener on the window, which
  // leaves cancelled events alone.
  zone.addEventListener('dragover', (event) => event.preventDefault())
  const effectOver = (selector: string, type: string) => {
    // Starts as `copy`, so `none` afterwards shows that the drop was blocked.
    const dataTransfer = { types: [type], dropEffect: 'copy' }
    const event = Object.assign(new Event('dragover', { bubbles: true, cancelable: true }), { dataTransfer })
    document.querySelector(selector)!.dispatchEvent(event)
    return dataTransfer.dropEffect
  }
  expect([effectOver('main', 'Files'), effectOver('input', 'Files')]).toEqual(['none', 'none'])
  expect([effectOver('input', 'text/plain'), effectOver('.zone', 'Files')]).toEqual(['copy', 'copy'])
})
