const PLAIN = /^(?! )[ -~가-힣]*(?<! )$/
/** All but the joints of emoji. */
const INVISIBLE = /(?!\u200d\p{Extended_Pictographic})\p{Cf}/gu
const DASH = /(?<=\d\s?)[\u2010-\u2015\u2212\u3161\uff0d](?=\s?\d)/g

/**
 * Text from outside: cells of workbooks, names of files, the clipboard. Composes the letters of Macs, removes invisible
 * marks and the blanks around, and turns no-break spaces into blanks, full-width digits into digits:
 * " ６１１１１１–1234567" → "611111-1234567".
 */
export const cleanText = (text: string): string => (PLAIN.test(text) ? text : cleanPart(text).trim())

/** The same for a part of a text, whose outer blanks separate it from the rest. */
export const cleanPart = (text: string): string =>
  text
    .normalize()
    .replace(/[０-９]/g, (digit) => digit.normalize('NFKC'))
    .replace(INVISIBLE, '')
    .replace(/[^\S\t\r\n]/g, ' ')
    .replace(DASH, '-')
