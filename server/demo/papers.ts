import type { Row } from '../engine'
import { orderKind } from '../effects'
import type { Company } from './company'
import { licence, mandate, photo, prescription, stamp, testResults } from './scans'

/** A page with one scanned picture on it: a grey PNG holds its pixels just as a PDF does. */
export function scannedPdf(png: Buffer): Buffer {
  const [width, height, bits] = [png.readUInt32BE(16), png.readUInt32BE(20), png[24]]
  const pixels = png.subarray(41, 41 + png.readUInt32BE(33))
  const layout = `/Predictor 15 /Colors 1 /BitsPerComponent ${bits} /Columns ${width}`
  const page = Buffer.from('q 595 0 0 842 0 0 cm /Scan Do Q')
  const objects: (string | [string, Buffer])[] = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /XObject << /Scan 5 0 R >> >> >>',
    ['<<', page],
    [
      `<< /Type /XObject /Subtype /Image /Width ${width} /Height ${height} /ColorSpace /DeviceGray
/BitsPerComponent ${bits} /Filter /FlateDecode /DecodeParms << ${layout} >>`,
      pixels,
    ],
  ]
  let file = Buffer.from('%PDF-1.4\n%\u00e9\u00e9\n')
  const places = objects.map((object, index) => {
    const place = file.length
    const [head, stream] = typeof object === 'string' ? [object] : object
    const body = stream
      ? [Buffer.from(`${head} /Length ${stream.length} >>\nstream\n`), stream, Buffer.from('\nendstream')]
      : [Buffer.from(head)]
    file = Buffer.concat([file, Buffer.from(`${index + 1} 0 obj\n`), ...body, Buffer.from('\nendobj\n')])
    return place
  })
  const table = places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`).join('')
  const size = objects.length + 1
  const end = `xref\n0 ${size}\n0000000000 65535 f \n${table}trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`
  return Buffer.concat([file, Buffer.from(end)])
}

const pdf = {
  처방전: scannedPdf(prescription),
  검사결과지: scannedPdf(testResults),
  위임장: scannedPdf(mandate),
}

/** What staff have attached to an order: the papers that its claim needs, or a photo of the delivered device. */
export function attachPapers({ scope, chance }: Company, order: Row): void {
  const keep = (name: string, bytes: Buffer, tag: string | null) =>
    scope.files.keep({ name, bytes }, { kind: 'order', owner: order.num, tag })
  const kind = orderKind(order)
  const papers: (keyof typeof pdf)[] =
    kind === 'oxygen'
      ? ['처방전', '검사결과지', '위임장']
      : kind === 'normal' || kind === 'rental'
        ? []
        : ['처방전']
  // Now and then a paper is still missing.
  for (const paper of papers) if (!chance.isTrue(0.1)) keep(`${order.name} ${paper}.pdf`, pdf[paper], paper)
  const isInstalled = kind === 'oxygen' || kind === 'rental'
  if (isInstalled && chance.isTrue(0.3)) keep('설치 사진.png', photo, null)
}

/** The company's own papers: its stamp and what goes along with claims for assistive devices. */
export function addCompanyPapers({ scope }: Company): void {
  const { files, company } = scope
  files.keep({ name: '직인.png', bytes: stamp }, { kind: 'company image', owner: 'stamp' })
  for (const name of ['사업자등록증.pdf', '보조기기 업소 등록증.pdf']) {
    files.keep({ name, bytes: scannedPdf(licence) }, { kind: 'company paper', owner: company })
  }
}
