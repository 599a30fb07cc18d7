import { dayText, type Row, type Scope } from '../engine'
import { registerUnit } from '../effects'
import { collect } from '../orders/collection'
import { cancelOrder, placeOrder, trashOrder } from '../orders/order'
import { scheduleOf } from '../payments/transfer-schedule'
import { issueDocument } from '../relays/e-documents'
import { placeholderPicture } from '../sites/placeholder-picture'

let round = 0

/** Makes a record of every kind in a company and answers their numbers: what a path can be tried on. */
export const oneOfEverything = (scope: Scope): Row => scope.records.transaction(() => make(scope))

function make(scope: Scope): Row {
  const { records, allRecords, files } = scope
  const mark = `${scope.company}-${++round}`
  const add = (table: string, fields: Row = {}): number => records.add(table, fields)[records.key(table)]

  const number = `500101-2${String(round).padStart(6, '0')}`
  const secret = `비밀 ${mark}`
  const person = { name: '김하늘', number, phone1: '01000001001', address: secret, memo: secret }
  const client = add('clients', { ...person, customer_type: '산소', sub_type: '일반' })
  const order = (fields: Row, ...lines: Row[]): number =>
    placeOrder(scope, { ...person, ...fields }, lines).order.num
  const rent = (unit: string) => {
    const kind = unit.startsWith('H') ? '가정용' : '휴대용'
    registerUnit(scope, { number: unit, name: `${kind} 발생기`, kind })
    const { num } = records.first('stock_items', { bcode: unit })!
    return { id: num, quantity: 1, selected_target: '대여', options: { bcode: [unit] } }
  }
  const unitOf = (unit: string) => records.first('oxygen_devices', { oxy_number: unit })!.num
  const [home, mobile, spare] = [`H-${mark}`, `M-${mark}`, `H-${mark}-S`]
  rent(spare)
  const item = add('stock_items', {
    name0: '보조기기',
    name1: '이동',
    name3: '휠체어',
    bcode: `W-${mark}`,
    quantity: 9,
  })
  const rental = { rental_type: 'o', rental_start: '2026-01-01', rental_end: '2026-12-31' }
  const sale = order({ delivery_status: 1 }, { id: item, quantity: 2, buyprice: 5000 })
  const oxygen = order({ ...rental, oxygen_start: '2026-01-01' }, rent(home), rent(mobile))
  const plain = order({ ...rental, rental_type: '' }, { id: item, quantity: 1, selected_target: '대여' })
  const diabetes = order({ rental_type: 'd' })
  const assistive = order({ rental_type: 'a' }, { id: item, quantity: 1 })
  const collected = order(rental, rent(`H-${mark}-C`))
  const partly = order(rental, rent(`H-${mark}-P`), rent(`M-${mark}-P`))
  const lines = (order_id: number) => records.list('order_lines', { order_id })
  collect(scope, records.get('orders', collected)!, lines(collected), { returnReason: '완쾌' })
  collect(scope, records.get('orders', partly)!, lines(partly).slice(0, 1), { returnReason: '고장' })
  const stopped = order({ ...rental, rental_status: 2 }, rent(`H-${mark}-T`))
  const cancelled = order({}, { id: item, quantity: 1 })
  cancelOrder(scope, cancelled, { reason: '단순 변심' })
  const trashed = order({})
  trashOrder(scope, trashed)

  const claim = {
    ...person,
    order_id: oxygen,
    patient_type: '일반',
    status: '청구등록',
    receipt_type: '동시접수',
  }
  const months = { home_start_date: '2026-01-01', home_end_date: '2026-01-31', home_count: '1차' }
  const units = { home_oxygen_number: home, mobile_oxygen_number: mobile }
  const oxygenClaim = add('oxygen_claims', { ...claim, ...months, ...units })
  const folder = add('claim_folders', { folder_name: '확인 필요' })
  const memo = add('order_memos', { order_id: sale, manager: '한지우', text: '메모' })
  const product = { b_product_id: item, name3: '휠체어', quantity: -1 }
  const target = add('inspection_targets', {
    oxy_number: home,
    visit_cycle: '1개월',
    replace_date: '2026-01-05',
  })
  const recipient = add('clients', {
    ...person,
    number: `${number}9`,
    customer_type: '산소',
    sub_type: '기초',
  })
  const member = `M${mark}`
  add('cms_members', {
    member_id: member,
    member_name: '김하늘',
    account_no: '123',
    client_id: client,
    status: 1,
  })
  const message = `N${mark}`
  const withdrawalDay = scheduleOf(new Date()).withdraw.dates[0].date
  add('cms_withdrawals', {
    member_id: member,
    withdraw_date: withdrawalDay,
    message_no: message,
    req_amt: 1000,
  })
  const category = add('categories', { name: `분류 ${mark}`, parent: null })
  const account = {
    CUSNM: '김하늘',
    MOBILENO: '01000001001',
    VANO: `79${mark}`,
    PAYITEMNM: '대여료',
    PAYITEMAMT: 5000,
  }
  const keep = (kind: string, owner: string | number) =>
    files.keep({ name: '서류.png', bytes: placeholderPicture }, { kind, owner }).key
  const institution = allRecords.add('institutions', {
    company_id: `I${mark}`,
    company_name: '새솔의원',
    company_type: '10',
    companykey: scope.company,
  })
  for (const kind of ['taxinvoice', 'cashbill', 'statement'] as const) {
    issueDocument(scope, kind, { mgtKey: `${kind}-${mark}`, totalAmount: '1000', itemName: '대여료' })
  }
  add('bulk_submissions', { submit_id: `S${mark}` })
  add('bank_transactions', {
    BankAccountNum: '1',
    TransDT: '20260105101500',
    TransRefKey: `T${mark}`,
    Deposit: 5000,
  })
  add('card_approvals', { CardNumber: '1', UseDate: '20260105101500', ApprovalNumber: `A${mark}` })
  add('batteries', { order_id: assistive, barcode: 'B-1' })
  add('cms_agreements', { member_id: member })

  const maker = allRecords.first('companies', {
    num: allRecords.first('staff', { role: 'manufacturer' })!.companykey,
  })!
  const made = add('stock_items', { name0: '보조기기', name3: '보행기', company: maker.name })
  const joint = order(rental, rent(`H-${mark}-J`), rent(`M-${mark}-J`))
  const announcement = allRecords.add('announcements', { title: '공지', content: '내용', type: 'info' }).id
  files
    .of(allRecords)
    .keep({ name: '공지.png', bytes: placeholderPicture }, { kind: 'announcement', owner: announcement })
  const share = (requester: number, target: number, status: string): number =>
    allRecords.add('company_shares', { requester, target, status }).num
  const partner = allRecords.add('companies', { name: `업체 ${mark}` }).num

  const friend = allRecords.add('companies', { name: `공유 업체 ${mark}` }).num
  share(scope.company, friend, 'approved')
  const staff = add('staff', { userId: `s${mark}`, name: '새 담당자', role: 'user' })
  allRecords.add('reset_proofs', { staff_id: staff, proof: `P${mark}`, until: Date.now() + 60_000 })
  add('cms_members', { member_id: `A${mark}`, agreement_type: '1' })

  return {
    secret,
    friend,
    staff,
    announcement,
    partnerOrder: order({ delivery_method: 3 }, { id: made, quantity: 1, buyprice: 5000 }),
    partner,
    incoming: share(partner, scope.company, 'waiting'),
    outgoing: share(scope.company, partner, 'rejected'),
    openClaim: add('oxygen_claims', { ...claim, order_id: joint, status: '청구정보저장' }),
    openMobileItem: records.first('stock_items', { bcode: `M-${mark}-J` })!.num,
    receiptNumber: records.first('e_documents', { mgt_key: `cashbill-${mark}` })!.record.confirmNum,
    type: allRecords.add('institution_types', {
      type_code: '99',
      type_name: '기타',
      companykey: scope.company,
    }).num,
    branch: add('insurer_branches', { area: '경기', name: '한빛지사', fax: '0310009002' }),
    quietMember:
      add('cms_members', { member_id: `Q${mark}`, member_name: '김하늘', client_id: client, status: 1 }) &&
      `Q${mark}`,
    compactToday: dayText().replaceAll('-', ''),
    ...{
      mark,
      today: dayText(),
      number,
      client,
      recipient,
      item,
      category,
      folder,
      memo,
      target,
      member,
      message,
    },
    ...{ sale, oxygen, plain, diabetes, assistive, collected, partly, stopped, cancelled, trashed },
    ...{ home, mobile, spare, homeUnit: unitOf(home), mobileUnit: unitOf(mobile), spareUnit: unitOf(spare) },
    homeItem: records.first('stock_items', { bcode: home })!.num,
    mobileItem: records.first('stock_items', { bcode: mobile })!.num,
    spareItem: records.first('stock_items', { bcode: spare })!.num,
    barcode: `W-${mark}`,
    withdrawalDay,
    otherOxygen: order(rental, rent(`H-${mark}-O`)),
    payment: add('order_payments', { order_id: sale, payment_status: '대기', payment_amount: 5000 }),
    feedback: add('order_feedbacks', { order_id: sale, comment_id: memo, title: '확인', manager: '한지우' }),
    document: keep('order', sale),
    paper: keep('company paper', scope.company),
    return: add('sale_returns', { original_order_id: sale, return_date: dayText(), products: [product] }),
    repair: add('after_service_orders', { order_id: assistive, as_date: dayText(), products: [product] }),
    partial: records.first('partial_collections', { order_id: partly })!.num,
    oxygenClaim,
    diabetesClaim: add('diabetes_claims', { ...person, order_id: diabetes }),
    assistiveClaim: add('assistance_claims', { ...person, order_id: assistive }),
    group: add('claim_groups', { oxygen_data_id: oxygenClaim, group_type: 'folder', folder_id: folder }),
    suspension: add('claim_suspensions', { order_id: oxygen, action: '중지', reason: '입원' }),
    rejection: add('claim_rejections', { order_id: oxygen, reject_category: '서류미비' }),
    failure: add('automation_failures', {
      order_id: oxygen,
      patient_id: oxygenClaim,
      patient_name: '김하늘',
    }),
    battery: records.first('batteries', { order_id: assistive })!.id,
    history: add('oxygen_history', { oxy_number: home, rental_id: oxygen, history_type: '점검' }),
    schedule: add('oxygen_schedules', { oxy_number: home, schedule_type: '입원', start_date: '2026-01-05' }),
    rentalEntry: add('rental_history', { order_id: oxygen, type: '결제', payment_status: '대기' }),
    electric: add('electric_discounts', { order_id: oxygen, oxy_number: home, patient_name: '김하늘' }),
    basicRecipient: add('basic_recipients', { client_id: recipient, patient_name: '김하늘' }),
    sheet: add('inspection_sheets', { target_num: target, rows: [{ visit_date: '2026-01-05' }] }),
    retrieval: add('retrieval_inspections', { product_barcode: home, product_name: '가정용 발생기' }),
    card: add('care_cards', { patient_id: oxygen, device_number: home, patient_name: '김하늘' }),
    ledger: add('ledger_entries', { type: '입금', paid_at: '2026-01-05' }),
    account: add('virtual_accounts', account),
    accountNumber: account.VANO,
    comment: add('virtual_account_comments', { vkey: '1', txt: '통화함', user_id: 'admin' }),
    subcategory: add('categories', { name: `아래 분류 ${mark}`, parent: category }),
    categoryName: `분류 ${mark}`,
    set: add('product_sets', {
      name: '입원 세트',
      categories: [{ id: 1, name: '기저귀', quantity: 1, price: 5000 }],
    }),
    connection: add('service_connections', { apiType: `other ${mark}` }),
    shop: add('shop_logins', { site_id: 'eroum', login_id: 'hanbit' }),
    fax: add('fax_addresses', { name: '한빛지사', fax_number: `031${mark}` }),
    intake: add('intake_records', { name: '김하늘' }),
    institution: institution.num,
    institutionCode: institution.company_id,
  }
}
