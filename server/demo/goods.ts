/*
 * Turns a text table of goods into stock items, with their categories, opening quantities and
 * images, and adds the floor plan and the product sets. Each line of the table is parsed into a
 * row, and small tables keyed by model fill in what the line doesn't say, such as pieces per box,
 * colours and notes. The item is stored first, and its quantity is then booked as a change with a
 * reason. The stored items are returned to the caller.
 */
import type { Row, Scope } from '../engine'
import { changeItem } from '../effects'
import { addCategory } from '../stock/categories'
import { floorPlan } from './floor-plan'

/**
 * The company's own stock. Columns: category, subcategory, name, model, manufacturer, sale, rental or both, sale price, monthly
 * rent, supply price, location, stock, safety stock, and size and colour of variants. Safety stock is in pieces, even
 * if the stock is in boxes. Keep the names of sensors: the app derives from them how long one lasts.
 */
const list = `
당뇨용품 | 혈당측정검사지 | 하루결 혈당측정검사지 50매 | HG-50 | 도담케어 | 구입 | 15000 | 0 | 9000 | 나-1 | 640 | 5000
당뇨용품 | 혈당측정검사지 | 고운 혈당측정검사지 100매 | GU-100 | 아라바이오 | 구입 | 28000 | 0 | 17500 | 나-1 | 320 | 6000
당뇨용품 | 채혈침 | 살살 채혈침 30G 100개 | SL-30 | 도담케어 | 구입 | 6000 | 0 | 2800 | 나-2 | 410 | 8000
당뇨용품 | 인슐린주사기 | 가늘다 펜니들 32G 4mm 100개 | PN-324 | 아라바이오 | 구입 | 17000 | 0 | 10200 | 나-2 | 350 | 8000
당뇨용품 | 인슐린주사기 | 또박 인슐린 주사기 0.5ml 100개 | IS-05 | 한들의료기 | 구입 | 15000 | 0 | 8900 | 나-2 | 90 | 4000
당뇨용품 | 연속혈당측정용 전극 | CareSens Air 센서 | CA-15 | 도담케어 | 구입 | 105000 | 0 | 88000 | 나-3 | 140 | 30
당뇨용품 | 연속혈당측정용 전극 | FreeStyle Libre 2 센서 | FL-14 | 아라바이오 | 구입 | 98000 | 0 | 82000 | 나-3 | 110 | 30
당뇨용품 | 혈당측정기 | 하루결 혈당측정기 | HG-M2 | 도담케어 | 구입 | 45000 | 0 | 26000 | 나-4 | 24 | 5
당뇨용품(E) | 소모성재료 | 고운 채혈침 28G 50개 | GU-28 | 아라바이오 | 구입 | 4500 | 0 | 2100 | 나-4 | 180 | 2000
보조기기 | 수동휠체어 | 나들이 수동휠체어 일반형 | NW-20 | 한들의료기 | 구입 또는 대여 | 480000 | 22000 | 290000 | 다-1 | 18 | 4
보조기기 | 수동휠체어 | 나들이 활동형 휠체어 | NW-A7 | 한들의료기 | 구입 | 1150000 | 0 | 820000 | 다-1 | 5 | 2
보조기기 | 수동휠체어 | 나들이 리클라이닝 휠체어 | NW-R3 | 한들의료기 | 구입 | 850000 | 0 | 590000 | 다-1 | 4 | 2
보조기기 | 전동휠체어 | 바람길 전동휠체어 가군 | BG-E1 | 푸른솔모빌리티 | 구입 | 2450000 | 0 | 1880000 | 다-2 | 6 | 2
보조기기 | 전동휠체어 | 바람길 의료용 스쿠터 | BG-S4 | 푸른솔모빌리티 | 구입 | 1980000 | 0 | 1490000 | 다-2 | 5 | 2
보조기기 | 전동휠체어 | 전동휠체어용 전지 50Ah (한 쌍) | BG-B50 | 푸른솔모빌리티 | 구입 | 320000 | 0 | 214000 | 다-3 | 14 | 4
보조기기 | 전동침대 | 다온 전동침대 3모터 | DB-3M | 다온침대 | 구입 또는 대여 | 1650000 | 63000 | 1120000 | 라-1 | 30 | 4
보조기기 | 전동침대 | 다온 전동침대 2모터 | DB-2M | 다온침대 | 구입 또는 대여 | 1380000 | 52000 | 940000 | 라-1 | 26 | 4
보조기기 | 욕창예방 매트리스 | 다온 욕창예방 매트리스 교대부양형 | DM-A | 다온침대 | 구입 또는 대여 | 400000 | 30000 | 236000 | 라-2 | 34 | 8
보조기기 | 욕창예방방석 | 포근 공기방석 | PG-C1 | 한들의료기 | 구입 | 250000 | 0 | 148000 | 라-2 | 16 | 5
보조기기 | 보청기 | 귀담 귀걸이형 보청기 | GD-H1 | 소리결 | 구입 | 1450000 | 0 | 910000 | 라-3 | 9 | 2
보조기기 | 성인용보행기 | 동행 실버카 | DH-W2 | 한들의료기 | 구입 | 168000 | 0 | 97000 | 다-4 | 28 | 8
보조기기 | 성인용보행기 | 동행 접이식 보행기 | DH-F1 | 한들의료기 | 구입 | 89000 | 0 | 51000 | 다-4 | 30 | 8
보조기기 | 지팡이 | 느티 네발 지팡이 | NT-4 | 한들의료기 | 구입 | 42000 | 0 | 21000 | 다-4 | 36 | 10
보조기기 | 이동변기 | 늘봄 이동변기 목재형 | NB-T1 | 늘봄리빙 | 구입 | 268000 | 0 | 163000 | 마-1 | 20 | 5
보조기기 | 목욕의자 | 늘봄 목욕의자 등받이형 | NB-C2 | 늘봄리빙 | 구입 | 126000 | 0 | 72000 | 마-1 | 32 | 8
보조기기 | 이동욕조 | 늘봄 공기주입식 이동욕조 | NB-B5 | 늘봄리빙 | 구입 또는 대여 | 520000 | 34000 | 318000 | 마-2 | 9 | 2
보조기기 | 안전손잡이 | 든든 변기용 안전손잡이 | DD-H1 | 늘봄리빙 | 구입 | 118000 | 0 | 66000 | 마-3 | 44 | 12
보조기기 | 안전손잡이 | 든든 기둥형 안전손잡이 | DD-H9 | 늘봄리빙 | 구입 | 245000 | 0 | 151000 | 마-3 | 22 | 6
보조기기 | 미끄럼 방지용품 | 든든 미끄럼방지 매트 | DD-M1 | 늘봄리빙 | 구입 | 19000 | 0 | 8500 | 마-3 | 160 | 30
보조기기 | 미끄럼 방지용품 | 든든 미끄럼방지 양말 (2켤레) | DD-S1 | 늘봄리빙 | 구입 | 14000 | 0 | 6200 | 마-4 | 210 | 40
보조기기 | 자세변환용구 | 포근 자세변환 쿠션 | PG-P3 | 한들의료기 | 구입 | 86000 | 0 | 47000 | 라-3 | 26 | 6
보조기기 | 요실금팬티 | 보송 요실금팬티 | BS-U1 | 늘봄리빙 | 구입 | 18000 | 0 | 8700 | 마-4 | 190 | 40
보조기기 | 경사로(실내용) | 든든 실내용 경사로 3cm | DD-R3 | 늘봄리빙 | 구입 | 88000 | 0 | 52000 | 마-5 | 12 | 4
보조기기 | 경사로(실외용) | 든든 접이식 경사로 실외용 1.2m | DD-R12 | 늘봄리빙 | 구입 또는 대여 | 390000 | 19000 | 244000 | 마-5 | 7 | 2
위생용품 | 기저귀 | 보송 성인용 기저귀 대형 | BS-D1 | 늘봄리빙 | 구입 | 24000 | 0 | 14500 | 바-1 | 24 | 60
위생용품 | 장갑 | 한손 니트릴 장갑 100매 | HS-N1 | 도담케어 | 구입 | 9000 | 0 | 4800 | 바-2 | 30 | 80
위생용품 | 소독 | 맑은손 소독제 500ml | MS-500 | 도담케어 | 구입 | 6500 | 0 | 3100 | 바-2 | 150 | 30
기타용품 | 산소소모품 | 숨결 비강 캐뉼라 2m | SG-C2 | 숨결메디칼 | 구입 | 3500 | 0 | 1200 | 가-3 | 420 | 100
기타용품 | 산소소모품 | 숨결 가습병 | SG-H1 | 숨결메디칼 | 구입 | 8000 | 0 | 3600 | 가-3 | 130 | 30
기타용품 | 산소소모품 | 숨결 흡입 필터 (5개) | SG-F5 | 숨결메디칼 | 구입 | 12000 | 0 | 5800 | 가-3 | 95 | 20
기타용품 | 측정기 | 고른맥 손가락 산소포화도 측정기 | GM-P1 | 아라바이오 | 구입 | 38000 | 0 | 19500 | 가-4 | 40 | 10
기타용품 | 측정기 | 고른맥 자동 혈압계 | GM-B2 | 아라바이오 | 구입 | 62000 | 0 | 36000 | 가-4 | 25 | 6
기타용품 | 측정기 | 보호자와 함께 쓰는 말하는 큰글씨 블루투스 자동전자혈압계 (어댑터 포함, 대형 커프 증정) | GM-B9-XL-2 | 아라바이오 | 구입 | 89000 | 0 | 54000 | 가-4 | 12 | 4
기타용품 | | 배송비 | | | 구입 | 4000 | 0 | 0 | | 1000 | 0
보호대 | 무릎보호대 | 든든 무릎보호대 | DD-K1 | 한들의료기 | 구입 | 32000 | 0 | 17000 | 바-3 | 22 | 8 | S
보호대 | 무릎보호대 | 든든 무릎보호대 | DD-K1 | 한들의료기 | 구입 | 32000 | 0 | 17000 | 바-3 | 5 | 12 | M
보호대 | 무릎보호대 | 든든 무릎보호대 | DD-K1 | 한들의료기 | 구입 | 32000 | 0 | 17000 | 바-3 | 12 | 12 | L
보호대 | 무릎보호대 | 든든 무릎보호대 | DD-K1 | 한들의료기 | 구입 | 35000 | 0 | 19000 | 바-3 | 9 | 4 | XL
보호대 | 허리보호대 | 든든 허리보호대 4단 지지 | DD-W4 | 한들의료기 | 구입 | 58000 | 0 | 33000 | 바-3 | 14 | 4 | M | 베이지
보호대 | 허리보호대 | 든든 허리보호대 4단 지지 | DD-W4 | 한들의료기 | 구입 | 58000 | 0 | 33000 | 바-3 | 11 | 4 | L | 베이지
보호대 | 허리보호대 | 든든 허리보호대 4단 지지 | DD-W4 | 한들의료기 | 구입 | 58000 | 0 | 33000 | 바-3 | 0 | 4 | L | 블랙
의료소모품 | 압박스타킹 | 고른맥 의료용 압박스타킹 무릎형 | GM-S2 | 아라바이오 | 구입 | 46000 | 0 | 25000 | 바-4 | 18 | 6 | S | 베이지
의료소모품 | 압박스타킹 | 고른맥 의료용 압박스타킹 무릎형 | GM-S2 | 아라바이오 | 구입 | 46000 | 0 | 25000 | 바-4 | 26 | 6 | M | 베이지
의료소모품 | 압박스타킹 | 고른맥 의료용 압박스타킹 무릎형 | GM-S2 | 아라바이오 | 구입 | 46000 | 0 | 25000 | 바-4 | 15 | 6 | L | 베이지
`

/** Notes by staff. */
const notes: Record<string, string> = {
  'DB-2M': '단종 예정, 남은 재고만 판매',
  'NW-20': '색상 확인 후 출고',
  'GD-H1': '시착용 1대 포함',
}

/** Pieces per box. Prescriptions are in pieces, but these supplies are sold in boxes. */
const boxes: Record<string, number> = {
  'HG-50': 50,
  'GU-100': 100,
  'SL-30': 100,
  'PN-324': 100,
  'IS-05': 100,
  'GU-28': 50,
  'BS-D1': 10,
  'HS-N1': 10,
}
/**
 * Choices of an item that is kept as one row, separated by commas. They apply only if the line of
 * the list has no cell for the colour; items with a row for each variant name it there.
 */
const colours: Record<string, string> = {
  'NW-20': '블루,그레이',
  'DH-W2': '레드,블랙',
  'BS-U1': '베이지,그레이',
}
/**
 * These work like the colours and stand in when the line ends before the size cell.
 */
const sizes: Record<string, string> = { 'BS-U1': '90,95,100,105', 'BS-D1': 'L', 'NW-A7': '38cm,40cm,42cm' }

/** Items that are used up, scarce, or at their safety stock, with the remaining quantity. */
export const scarce: Record<string, number> = {
  'DD-R3': 4,
  'PG-P3': 6,
  'FL-14': 0,
  'DB-3M': 2,
  'GM-B2': 0,
  'DD-S1': 17,
  'NB-T1': 1,
  'PN-324': 34,
  'BG-S4': 1,
}

/**
 * Each set is a name and its lines: category, item name, quantity and price for one. The lines
 * refer to goods by their text and not by number, so a renamed item or a changed price in the list
 * has to be repeated here.
 */
const sets: [string, [category: string, name: string, quantity: number, price: number][]][] = [
  [
    '당뇨 3개월 기본 세트',
    [
      ['당뇨용품', '하루결 혈당측정검사지 50매', 6, 15_000],
      ['당뇨용품', '살살 채혈침 30G 100개', 3, 6_000],
      ['당뇨용품', '가늘다 펜니들 32G 4mm 100개', 2, 17_000],
    ],
  ],
  [
    '퇴원 첫날 돌봄 세트',
    [
      ['보조기기', '다온 욕창예방 매트리스 교대부양형', 1, 400_000],
      ['보조기기', '포근 자세변환 쿠션', 1, 86_000],
      ['보조기기', '든든 미끄럼방지 매트', 2, 19_000],
      ['위생용품', '보송 성인용 기저귀 대형', 2, 24_000],
    ],
  ],
]

/**
 * Parses the list into rows for the stock table. The position of a line counts: barcodes and
 * insurance-style codes are numbered by it, so a line inserted in the middle shifts the codes of
 * all lines after it.
 */
function rowsOf(): Row[] {
  return list
    .trim()
    .split('\n')
    .map((line, index) => {
      // An empty cell stays in place as an empty text, which keeps the later columns aligned. The
      // delivery fee relies on this, as it has no subcategory, model, maker or location.
      const cells = line.split('|').map((cell) => cell.trim())
      const [name0, name1, name, model, company, target, price, price2, price3, location] = cells
      // The last two cells are optional, and a default applies only where the cell is missing. A
      // line that ends with "S" has that size and takes its colour from the table by model; a line
      // that ends with the safety stock takes both from the tables.
      const [stock, safety, size = sizes[model] ?? '', color = colours[model] ?? ''] = cells.slice(10)
      // The first line gets the barcode 8800000000001 and, since its category starts with 당뇨용품,
      // the code DM0001. The test is on the start of the text, so 당뇨용품(E) counts too, and its
      // line, the ninth, gets DM0009. Variants share model and code, and only the barcode tells
      // them apart by number. A model with an entry in the box table is of type 박스 and carries its
      // pieces; 640 boxes of 50 are 32,000 pieces, which is the figure to compare with a safety
      // stock of 5,000.
      return {
        name0,
        name1,
        name3: name,
        name4: model,
        code: model,
        company,
        target,
        location,
        price: Number(price),
        price2: Number(price2),
        price3: Number(price3),
        stock: Number(stock),
        safety: Number(safety),
        bcode: `88000000${String(index + 1).padStart(5, '0')}`,
        icode: name0.startsWith('당뇨용품') ? `DM${String(index + 1).padStart(4, '0')}` : '',
        type: boxes[model] ? '박스' : '낱개',
        ...(boxes[model] && { pieces_per_box: boxes[model] }),
        color,
        size,
        note: notes[model] ?? '',
        tax: name1.includes('휠체어') || name1 === '전동침대' ? '영세' : '과세',
      }
    })
}

/** Stores the image of a stock item or of a shop's item. */
export function storeImage({ files }: Scope, owner: string | number, ...names: string[]): void {
  // Only a sketch is stored, and the picture is drawn from it when the file is opened. The last
  // name becomes the file name, so at least one name is needed.
  files.store({ name: `${names.at(-1)}.png`, sketch: { product: names } }, { kind: 'product', owner })
}

/** Adds the stock with which the year begins, and returns the items. */
export function addGoods(scope: Scope, plenty = 1): Row[] {
  // The factor multiplies each opening quantity, so a company with more orders can start with more
  // stock: with a factor of 3, 640 becomes 1,920. Prices and safety stock stay as they are.
  const { records } = scope
  // No line of the list belongs to this category, so the loop below would not create it.
  addCategory(records, '호흡(석션용품)', '산소발생기')
  // The quantity is taken out of the new row and goes through changeItem instead, which receives
  // the reason for the opening stock along with it.
  const items = rowsOf().map(({ stock, ...item }) => {
    // Lines without a subcategory, such as the delivery fee, add no category. Several lines share
    // a pair, so the same pair is passed more than once.
    if (item.name1) addCategory(records, item.name0, item.name1)
    const { num } = records.add('stock_items', item)
    // The item has to be stored before this, because the change and the image both refer to its
    // number.
    changeItem(scope, num, { quantity: stock * plenty }, { reason: '기초 재고 등록' }, true)
    storeImage(scope, num, item.name1, item.name3)
    // Read again after the change, so the caller gets the record as it is stored now and not the
    // parsed line.
    return records.get('stock_items', num)!
  })
  records.add('floor_plans', floorPlan())
  for (const [name, lines] of sets) {
    // Lines are numbered from 1 within their own set, so these ids are not unique across sets.
    const categories = lines.map(([category, item, quantity, price], index) => {
      return { id: index + 1, category, name: item, quantity, price }
    })
    records.add('product_sets', { name, categories })
  }
  return items
}
