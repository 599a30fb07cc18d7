/*
 * Attaches papers to orders and companies, and draws them on request. Attaching stores no image or
 * PDF but a sketch: the name of the paper, the facts it needs and whether it is a picture.
 * `drawDocument` takes such a sketch and makes the bytes. The facts are gathered when the attacher
 * is created, so papers attached days later by the timeline still show the order as it was then.
 */
import type { Row } from '../../engine'
import { orderKind } from '../../effects'
import type { Company } from '../company'
import { dayAfter } from '../days'
import { pdfOf, pngOf, type Drawing } from './drawing'
import * as forms from './forms'
import * as images from './images'

/**
 * These names are stored in the sketches as `paper`, so a sketch stored under a renamed export no
 * longer finds its function. If both modules exported the same name, the one from images would
 * win.
 */
const documents = { ...forms, ...images }
type DocumentName = keyof typeof documents

/** Draws a document from the data that was stored when it was attached. */
export function drawDocument({ paper, facts, isPicture }: Row): Uint8Array {
  // The cast is not checked at run time: an unknown paper gives undefined, and the call below
  // throws.
  const draw: (facts: Row) => Drawing | Drawing[] = documents[paper as DocumentName]
  // `flat` lets a single drawing and an array of pages go the same way. A PNG shows just the first
  // page, a PDF all of them.
  const pages = [draw(facts)].flat()
  // Full pages are large enough at scale 1.
  return isPicture ? pngOf(pages[0], pages[0].width > 500 ? 1 : 2) : pdfOf(pages)
}

/** Hospitals and doctors by kind of order. */
const clinics: Record<string, { clinic: string; doctor: string }[]> = {
  oxygen: [
    { clinic: '새솔호흡기내과의원', doctor: '윤해솔' },
    { clinic: '맑은숨호흡기내과의원', doctor: '서도담' },
  ],
  diabetes: [
    { clinic: '가온내과의원', doctor: '문가은' },
    { clinic: '다정한내분비내과의원', doctor: '한유찬' },
  ],
  assistance: [{ clinic: '새솔재활의학과의원', doctor: '윤해솔' }],
}

const customer = ['num', 'name', 'number', 'phone1', 'address', 'addressdetail', 'orderdate']
const therapy = ['oxygen_type', 'oxygen_start', 'oxygen_end', 'product_names', 'bcode']

/**
 * Picks the fields the papers print, so the rest of the company record stays out of the stored
 * facts. A company without a record makes the destructuring throw.
 */
const firmOf = ({ scope }: Company) => {
  const { name, ceo_name, bnum, phone, address, industry } = scope.allRecords.get('companies', scope.company)!
  return { name, ceo_name, bnum, phone, address, industry }
}

/** Returns a function that attaches documents with the data of an order and its claim. */
function attacherFor(company: Company, order: Row, claim: Row) {
  const about = Object.fromEntries([...customer, ...therapy].map((name) => [name, order[name]]))
  // An unlisted kind of order uses the oxygen clinics, so the list is not empty and the remainder
  // below is valid.
  const known = clinics[orderKind(order)] ?? clinics.oxygen
  // Later spreads win: the order's `num` replaces that of the claim. The clinic follows from the
  // order number, so all papers of one order name the same doctor; with two clinics, order 7 gets
  // the second (7 % 2 = 1).
  const facts = { ...claim, ...about, ...known[order.num % known.length], firm: firmOf(company) }
  return (name: string, paper: DocumentName, tag: string | null, more: Row = {}) => {
    // The file name decides the format, so its ending must be right.
    const isPicture = name.endsWith('.png')
    const sketch = { paper, facts, isPicture }
    company.scope.files.store({ name, sketch }, { kind: 'order', owner: order.num, tag, ...more })
  }
}

export function attachPrescription(company: Company, order: Row, claim: Row): void {
  // Stored beside the file through `more`, not in the sketch, so the dates can be read without
  // drawing the paper.
  const validity = { validity_start_date: claim.start_date, validity_end_date: claim.end_date }
  attacherFor(company, order, claim)(`${order.name} 처방전.pdf`, 'oxygenPrescription', '처방전', validity)
}

/** Attaches the documents of a new therapy. Signed ones follow some days later, and some are missing. */
export function attachTherapyDocuments(company: Company, order: Row, claim: Row): void {
  const { random, timeline } = company
  const attach = attacherFor(company, order, claim)
  const { name } = order
  // A function and not a value, so that each paper gets its own chance.
  const isThere = () => random.isTrue(0.93)
  // Not left to chance, so each therapy has a prescription.
  attachPrescription(company, order, claim)
  if (isThere()) attach(`${name} 검사결과지.pdf`, 'testResults', '검사결과지')
  if (isThere()) attach(`${name} 표준계약서.pdf`, 'contract', '계약서')
  if (random.isTrue(0.3)) attach('설치 사진.png', 'installation', null)
  if (random.isTrue(0.06)) attach(`${name} 진료기록 10쪽.pdf`, 'hospitalRecord', '기타')
  // The chances inside are drawn when the timeline runs this, not now.
  timeline.schedule(`${dayAfter(order.orderdate, 2)} 11:30:00`, () => {
    if (isThere()) attach(`${name} 급여대상자 등록신청서.pdf`, 'registration', '급여대상자 등록신청서')
    // The ending chosen here also decides whether the card is drawn as a PNG or a PDF.
    if (isThere()) attach(`${name} 신분증.${random.isTrue(0.6) ? 'png' : 'pdf'}`, 'identityCard', '신분증')
  })
  timeline.schedule(`${dayAfter(order.orderdate, 5)} 16:10:00`, () => {
    if (isThere()) attach(`${name} 위임장.pdf`, 'mandate', '위임장')
  })
}

export function attachPurchasePrescription(company: Company, order: Row, claim: Row): void {
  // Any kind other than diabetes gets the device prescription.
  const paper = orderKind(order) === 'diabetes' ? 'diabetesPrescription' : 'devicePrescription'
  if (company.random.isTrue(0.92)) {
    attacherFor(company, order, claim)(`${order.name} 처방전.pdf`, paper, '처방전')
  }
}

/** Adds the company's stamp and its documents for claims of assistive devices. */
export function addCompanyDocuments(company: Company): void {
  const { files, company: owner } = company.scope
  const firm = firmOf(company)
  // These sketches bypass `attacherFor`, so the flag is set by hand. The certificates below leave
  // it out and become PDFs.
  const stamp = { paper: 'stamp', facts: { firm }, isPicture: true }
  files.store({ name: '직인.png', sketch: stamp }, { kind: 'company image', owner: 'stamp' })
  for (const title of ['사업자등록증', '보조기기 업소 등록증']) {
    const sketch = { paper: 'licence', facts: { title, firm } }
    files.store({ name: `${title}.pdf`, sketch }, { kind: 'company paper', owner })
  }
}

/**
 * Keeps each data URL by name, so a name that comes up again is not drawn again. Entries are not
 * removed.
 */
const signatures = new Map<string, string>()

/** A signature as a data URL, as the app stores it. */
export function signatureOf(name: string): string {
  let data = signatures.get(name)
  if (!data) {
    data = `data:image/png;base64,${pngOf(images.signature({ name })).toString('base64')}`
    signatures.set(name, data)
  }
  return data
}
