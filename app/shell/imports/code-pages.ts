const NAMES: Record<number, string> = { 949: 'euc-kr', 1200: 'utf-16le', 65001: 'utf-8' }
const decoders = new Map<number, TextDecoder>()

function decoderOf(page: number): TextDecoder {
  if (!decoders.has(page)) decoders.set(page, new TextDecoder(NAMES[page] ?? 'windows-1252'))
  return decoders.get(page)!
}

/** Decodes the texts of Excel 95 files, which the workbook library cannot do by itself. */
export const codePages = {
  utils: {
    decode: (page: number, bytes: Iterable<number>) => decoderOf(page).decode(Uint8Array.from(bytes)),
  },
}
