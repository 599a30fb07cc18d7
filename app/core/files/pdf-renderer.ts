import * as pdf from 'pdfjs-dist'
import script from 'pdfjs-dist/build/pdf.worker.min.mjs?url'

/** The PDF library and the files that it loads; `pdf.ts` imports it on demand. */

/** Decoders for scans, character maps for Korean fonts that are not embedded, and symbol fonts. */
const auxiliaryFiles = import.meta.glob<string>(
  [
    '/../node_modules/pdfjs-dist/wasm/{jbig2,openjpeg}.wasm',
    '/../node_modules/pdfjs-dist/cmaps/{KSC,UniKS,Adobe-Korea1-}*.bcmap',
    '/../node_modules/pdfjs-dist/standard_fonts/Foxit{Symbol,Dingbats}.pfb',
  ],
  { query: '?url&no-inline', import: 'default', eager: true },
)

class AuxiliaryFiles {
  async fetch({ kind, filename }: { kind: string; filename: string }): Promise<Uint8Array> {
    const path = Object.keys(auxiliaryFiles).find((path) => path.endsWith(`/${filename}`))
    if (!path) throw new Error(`PDF 보조 파일이 없습니다: ${kind} ${filename}`)
    const url = auxiliaryFiles[path]
    const reply = await fetch(url)
    if (!reply.ok) throw new Error(`PDF 보조 파일을 받지 못했습니다: ${url} (${reply.status})`)
    return new Uint8Array(await reply.arrayBuffer())
  }
}

pdf.GlobalWorkerOptions.workerSrc = script
/** Shared by all documents, because it starts slowly. */
const worker = new pdf.PDFWorker()

export const openDocument = (from: { data: ArrayBuffer } | { url: string }) =>
  pdf.getDocument({
    BinaryDataFactory: AuxiliaryFiles,
    // Lets the browser decode photographs, which is three times as fast. Off by default in Chromium.
    isImageDecoderSupported: true,
    worker,
    ...from,
  }).promise
