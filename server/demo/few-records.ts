/*
 * Fills two demo companies with a small fixed set of records and gives a company its service
 * connections and accounts. Both functions write through a scope: `addFewRecords` asks for one per
 * company, while `addServices` works on the one it is given. Neither looks for rows that are
 * already there, so each should run once per company.
 */
import type { Row, Scope } from '../engine'
import { addClient } from '../clients/client'
import { HANBIT, SAEROM } from './firms'

/** Invented people; their resident numbers fail the check digit. */
const clients: Row[] = [
  {
    name: '김하늘',
    number: '520314-2000001',
    customer_type: '산소',
    sub_type: '일반',
    phone1: '01000001001',
  },
  {
    name: '이바다',
    number: '480902-1000002',
    customer_type: '산소',
    sub_type: '기초',
    phone1: '01000001002',
  },
  {
    name: '박가람',
    number: '651120-1000003',
    customer_type: '당뇨',
    sub_type: '일반',
    phone1: '01000001003',
  },
  {
    name: '최누리',
    number: '700505-2000004',
    customer_type: '보장구',
    sub_type: '차상위',
    phone1: '01000001004',
  },
  { name: '정다솜', number: 'L0000000005', type: '급여', target: '감경', phone1: '01000001005' },
  { name: '김하늘', number: '', customer_type: '일반', sub_type: '일반', phone1: '' },
]

/**
 * The stock items refer to these by text: `name0` repeats a category and `name1` one of its
 * subcategories. Rename them in both places.
 */
const categories = {
  '호흡(석션용품)': ['산소발생기'],
  당뇨용품: ['혈당측정', '인슐린'],
  보조기기: ['이동', '욕창예방'],
}

/**
 * The three items differ on purpose in the fields they leave out. The wheelchair is below its
 * safety quantity, 4 against 5, and the test strips are well above theirs. The barcode
 * 'OXY-H-0001' is also the number of the device added below.
 */
const items: Row[] = [
  {
    name0: '호흡(석션용품)',
    name1: '산소발생기',
    name2: '가정용',
    name3: '가정용 산소발생기 5L',
    bcode: 'OXY-H-0001',
    target: '대여',
    quantity: 1,
    price2: 120_000,
    price3: 900_000,
    location: '가-1',
  },
  {
    name0: '당뇨용품',
    name1: '혈당측정',
    name3: '혈당측정검사지 50매',
    bcode: '8800000000011',
    icode: 'DM0001',
    quantity: 120,
    safety: 30,
    price: 15_000,
    price3: 9_000,
    location: '나-2',
  },
  {
    name0: '보조기기',
    name1: '이동',
    name3: '수동 휠체어',
    code: 'WC-100',
    bcode: '8800000000028',
    target: '구입 또는 대여',
    quantity: 4,
    safety: 5,
    price: 350_000,
    price2: 40_000,
    price3: 210_000,
    location: '다-1',
  },
]

/** Enough to open every list: some clients, categories, items and a device. */
export function addFewRecords(as: (company: number) => Scope): void {
  for (const company of [HANBIT, SAEROM]) {
    const { records } = as(company)
    // The spread adds the address to a copy, so the shared list stays as it is for the second
    // company. Two clients have the same name, one of them without a number or phone, so a name
    // does not identify a client.
    for (const client of clients) addClient(records, { ...client, address: '경기도 수원시 팔달구 보기로 1' })
    for (const [name, subcategories] of Object.entries(categories)) {
      // The parent comes first, because its new `num` links the subcategories to it.
      const parent = records.add('categories', { name, parent: null }).num
      for (const subcategory of subcategories) records.add('categories', { name: subcategory, parent })
    }
    for (const item of items) records.add('stock_items', item)
    records.add('oxygen_devices', {
      oxy_number: 'OXY-H-0001',
      oxy_name: '가정용 산소발생기 5L',
      oxy_rental_type: '1',
      oxy_valid_start_date: '2024-01-02',
    })
  }
}

/** Adds the connections to external services. */
export function addServices({ records, allRecords, company }: Scope, id: string): void {
  // The company's own record must exist by now, since its fields are read for the third
  // connection.
  const firm = allRecords.get('companies', company)!
  records.add('service_connections', { apiType: 'popbill', popbillCorpNum: id })
  records.add('service_connections', { apiType: 'thebill', thebillId: id, thebillApiKey: 'demo-only' })
  records.add('service_connections', {
    apiType: 'barobill',
    barobillID: id,
    barobillCorpNum: firm.bnum,
    barobillCorpName: firm.name,
    barobillCEOName: firm.ceo_name,
    barobillMemberName: firm.ceo_name,
    barobillTEL: firm.phone,
    barobillEmail: firm.company_email,
  })
  // Padded to 11 digits, so company 7 gets '00000000007' and different companies get different
  // accounts.
  const account_no = `${company}`.padStart(11, '0')
  records.add('bank_accounts', { account_no, bank_nm: '농협은행', start_dt: '20240101', end_dt: null })
  // Numbers start at 1 and contain the company, which keeps those of two companies apart: the
  // first for company 7 is '7970000000001'.
  for (let index = 1; index <= 140; index++) {
    records.add('virtual_account_numbers', { acc: `79${company}00${String(index).padStart(8, '0')}` })
  }
}
