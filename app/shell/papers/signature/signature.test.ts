// @vitest-environment happy-dom
import { effectScope, nextTick, ref } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $toast } from '@/core'
import { fakeServer, refusal } from '@/testing/fake-server'
import { findSignatureInkBounds, inkIn, liftInk, signaturePenWidth, withMargin } from './ink'
import { usePatientSignature } from './patient-signature'

/** Letters are pixels: "#" black, "g" grey paper, "w" white, "~" almost white, "-" almost transparent. */
const COLOURS = { '#': [0, 255], g: [190, 255], w: [255, 255], '~': [251, 255], '-': [0, 15], s: [0, 16] }
/**
 * The width comes from the first row alone, so all rows must have the same length. Each letter
 * becomes four bytes: 'w#~' gives 12 bytes, width 3 and height 1.
 */
function picture(...rows: string[]) {
  const pixels = rows.join('').split('') as (keyof typeof COLOURS)[]
  const data = pixels.flatMap((letter) => {
    const [light, alpha] = COLOURS[letter]
    return [light, light, light, alpha]
  })
  return { data: new Uint8ClampedArray(data), width: rows[0].length, height: rows.length }
}

// With fewer than 128 pixels a side, each picture is one brightness square. On grey paper the
// threshold is 0.72 * 190 = 136.8, so only "#" is ink; white paper raises it to 183.6, which grey
// at 190 still passes as paper. One pixel with alpha below 16 switches detection to alpha, where
// "s" with exactly 16 counts.
test.each([
  ['on grey paper', ['ggggg', 'gg##g', 'gg#gg'], { left: 2, top: 1, width: 2, height: 2 }],
  ['on white paper, where grey is no ink', ['wwwww', 'wgg#w'], { left: 3, top: 1, width: 1, height: 1 }],
  ['on a transparent background, by alpha', ['-----', '-s-#-'], { left: 1, top: 1, width: 3, height: 1 }],
  ['nowhere', ['ggg', 'ggg'], null],
])('the signature in a picture is found %s', (_, rows, bounds) =>
  expect(findSignatureInkBounds(picture(...rows))).toEqual(bounds),
)

test('white becomes transparent; the margin around a signature stays within the image', () => {
  const signed = picture('w#~')
  expect(liftInk(signed)).toBe(true)
  // "~" is cleared as well, because its channels of 251 are not below the limit of 250.
  expect([...signed.data]).toEqual([0, 0, 0, 0, 0, 0, 0, 255, 0, 0, 0, 0])
  expect(liftInk(picture('w~w'))).toBe(false)
  // The margin is round(100 * 0.04) + 2 = 6. The left edge stops at 0 instead of -5, and the width
  // at 204 instead of 212.
  const ink = { left: 1, top: 50, width: 200, height: 100 }
  expect(withMargin(ink, { width: 204, height: 400 })).toEqual({ left: 0, top: 44, width: 204, height: 112 })
  expect([0, 300, 680].map(signaturePenWidth)).toEqual([4, 4, 8])
})

test('only the ink of a photo remains, without paper and shadow', () => {
  const [width, height] = [512, 256]
  const photo = { data: new Uint8ClampedArray(width * height * 4), width, height }
  // The stroke covers rows 125 to 131, so it crosses the border between two brightness squares at
  // row 128.
  const isWritten = (x: number, y: number) => x >= 100 && x < 400 && Math.abs(y - 128) < 4
  for (let at = 0; at < width * height; at++) {
    const [x, y] = [at % width, Math.floor(at / width)]
    // Paper darkens from 230 on the left to about 128 on the right. A single threshold of 0.72 *
    // 230 = 165.6 would take the right side for ink, so this needs one threshold per square.
    const paper = 230 - x / 5
    photo.data.set([...Array(3).fill(isWritten(x, y) ? paper / 3 : paper), 255], at * 4)
  }
  // Detection must be set up before lifting: cleared pixels are transparent, and a later `inkIn`
  // would then go by alpha.
  const isInk = inkIn(photo)
  expect(findSignatureInkBounds(photo, isInk)).toEqual({ left: 100, top: 125, width: 300, height: 7 })
  liftInk(photo, isInk)
  expect(photo.data.filter((value, at) => at % 4 === 3 && value)).toHaveLength(300 * 7)
})

const OLD = 'data:image/png;base64,old'
const NEW = 'data:image/png;base64,new'
let stored: Record<string, string>
let fails: boolean
const scope = effectScope()
beforeEach(() => {
  stored = { 김하늘: OLD }
  fails = false
  // `fails` is read at each request, and the refusal comes before the change, so a failed save
  // leaves `stored` as it was. Reads do not pass through here and still succeed.
  const answering = (change: () => void) => () => {
    if (fails) throw refusal(500)
    change()
  }
  fakeServer({
    'GET /patient/signature': ({ patientName }) => ({ data: stored[patientName] ?? null }),
    'POST /patient/signature': ({ patientName, signatureData }) =>
      answering(() => (stored[patientName] = signatureData))(),
    'DELETE /patient/signature': ({ patientName }) => answering(() => delete stored[patientName])(),
  })
})
afterEach(() => vi.restoreAllMocks())

const open = (name = '김하늘', number = '500101-2012345') => {
  const patient = ref({ name, number })
  return { patient, signature: scope.run(() => usePatientSignature(() => patient.value))! }
}

test('the stored signature belongs to its patient and never appears for the next one', async () => {
  const { patient, signature } = open()
  await signature.settle()
  expect(signature.picture).toBe(OLD)
  patient.value = { name: '이바다', number: '600101-1012345' }
  // The watcher runs before this resolves and empties the picture without waiting for the next
  // patient's read.
  await nextTick()
  expect(signature.picture).toBe('')
  signature.sign(NEW)
  await signature.settle()
  expect(stored).toEqual({ 김하늘: OLD, 이바다: NEW })
})

test.each([
  ['signed', NEW, { 김하늘: NEW }],
  ['deleted', '', {}],
])('a signature %s here stays although saving failed; the next output saves it', async (_, drawn, after) => {
  const told = vi.spyOn($toast, 'warning').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { signature } = open()
  fails = true
  signature.sign(drawn) // while the old one is still being read
  // Saving is tried twice here: `settle` waits for the save begun by `sign`, then `flush` repeats
  // it because `isUnsaved` is still true. The old picture, read meanwhile, must not replace the
  // change.
  await signature.settle()
  expect([signature.picture, signature.isUnsaved, stored]).toEqual([drawn, true, { 김하늘: OLD }])
  expect(told).toHaveBeenCalled()
  fails = false
  await signature.flush()
  expect([signature.picture, signature.isUnsaved, stored]).toEqual([drawn, false, after])
})

test('without a resident number signing works, but nothing is read or saved', async () => {
  // Without digits there is no key, so `store` returns before any request and `isUnsaved` stays
  // true.
  const { signature } = open('김하늘', '')
  signature.sign(NEW)
  await signature.settle()
  expect([signature.picture, signature.isUnsaved, signature.canBeStored]).toEqual([NEW, true, false])
  expect(stored).toEqual({ 김하늘: OLD })
})
