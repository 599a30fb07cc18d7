const NAMES: Record<number, string> = { 949: 'euc-kr', 1200: 'utf-16le', 65001: 'utf-8' }
const decoders = new Map<number, TextDecoder>()

function decoderOf(page: number): TextDecoder {
  if (!decoders.has(page)) decoders.set(page, new TextDecoder(NAMES[page] ?? 'windows-1252'))
  return decoders.get(page)!
}

/** Excel 95, and programs that still write its files, have texts in a code page; the workbook library reads none by itself. */
export const codePages = {
  utils: {
    decode: (page: number, bytes: Iterable<number>) => decoderOf(page).decode(Uint8Array.from(bytes)),
  },
}
