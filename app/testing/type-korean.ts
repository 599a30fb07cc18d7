import type { Page } from 'playwright-core'

const FIRST = 'ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ'
const VOWELS = 'ㅏㅐㅑㅒㅓㅔㅕㅖㅗㅘㅙㅚㅛㅜㅝㅞㅟㅠㅡㅢㅣ'
const LAST = ' ㄱㄲㄳㄴㄵㄶㄷㄹㄺㄻㄼㄽㄾㄿㅀㅁㅂㅄㅅㅆㅇㅈㅊㅋㅌㅍㅎ'
/** The letters of the keyboard, in the order of QWERTY. */
const LETTERS = 'ㅂㅈㄷㄱㅅㅛㅕㅑㅐㅔㅁㄴㅇㄹㅎㅗㅓㅏㅣㅋㅌㅊㅍㅠㅜㅡ'
const codeOf = (letter: string) => `Key${'QWERTYUIOPASDFGHJKLZXCVBNM'[LETTERS.indexOf(letter)] ?? ''}`

interface Step {
  letter: string
  /** The text of the open syllable. */
  open: string
  /** The syllable that this key completes. */
  done?: string
}

function* stepsOf(word: string): Generator<Step> {
  let before = ''
  let lastBefore = 0
  for (const syllable of word) {
    const at = syllable.charCodeAt(0) - 0xac00
    const last = at % 28
    const [first, vowel] = [FIRST[Math.floor(at / 588)], VOWELS[Math.floor(at / 28) % 21]]
    const open = String.fromCharCode(0xac00 + at - last)
    // A consonant joins the open syllable until its vowel follows.
    const joined = before && !lastBefore ? LAST.indexOf(first) : -1
    if (joined > 0) {
      yield { letter: first, open: String.fromCharCode(before.charCodeAt(0) + joined) }
      yield { letter: vowel, open, done: before }
    } else {
      yield { letter: first, open: first, done: before }
      yield { letter: vowel, open }
    }
    if (last) yield { letter: LAST[last], open: syllable }
    before = syllable
    lastBefore = last
  }
}

/**
 * Types a word into the focused field as the Korean input method does: "조영" arrives as ㅈ, 조, 종, 조여, 조영. The last
 * syllable stays open, for instance for a click. `end` is a key pressed on it, such as "Enter" or "5"; it arrives twice,
 * first as "Process".
 */
export async function typeKorean(page: Page, word: string, end?: string) {
  const session = await page.context().newCDPSession(page)
  const press = async (code: string, write?: () => Promise<unknown>) => {
    const key = { key: 'Process', code, windowsVirtualKeyCode: 229 }
    await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key })
    await write?.()
    if (write) await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key })
    // Faster keys would be a scan.
    await page.waitForTimeout(60)
  }
  for (const { letter, open, done } of stepsOf(word))
    await press(codeOf(letter), async () => {
      if (done) await session.send('Input.insertText', { text: done })
      await session.send('Input.imeSetComposition', { text: open, selectionStart: 1, selectionEnd: 1 })
    })
  if (end) {
    await press(/\d/.test(end) ? `Digit${end}` : end)
    await session.send('Input.insertText', { text: word.at(-1)! })
    await page.keyboard.press(end)
  }
  await session.detach()
}
