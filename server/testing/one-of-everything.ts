/*
 * Creates linked sample records on demand, so that a test can ask for a record by name and get its
 * number, key or other identifier. The returned function looks the name up in `recipes`, runs the
 * recipe in a transaction and remembers the result in `made`. Recipes call the same function for
 * the records they depend on, so asking for a feedback also creates its memo, sale, item and
 * client. Orders, collections, cancellations and documents go through the functions of the
 * application, while many simpler records are added directly to their tables.
 */
import { dayText, digitsOf, type Row, type Scope } from '../engine'
import { registerUnit } from '../effects'
import { collect } from '../orders/collection'
import { cancelOrder, placeOrder, trashOrder } from '../orders/order'
import { scheduleOf } from '../payments/transfer-schedule'
import { issueDocument } from '../relays/e-documents'
import { placeholderPicture } from '../sites/placeholder-picture'

/**
 * Shared by all calls in this process, so two sets for the same company get different marks.
 */
let round = 0

/** Creates records of every kind for tests. `one('sale')` creates an order once and returns its number. */
export function oneOfEverything(scope: Scope): (name: string) => any {
  const { records, allRecords, files, company } = scope
  // Company 43 in round 2 gives 43-2. The mark is part of barcodes, unit numbers and keys, which
  // keeps them distinct between sets.
  const mark = `${company}-${++round}`
  const made: Row = {}
  const one = (name: string): any => {
    // Checks for the name rather than the value, so a recipe that returned nothing is not run
    // again.
    if (!(name in made)) {
      if (!(name in recipes)) throw new Error(`There is no "${name}"`)
      // A recipe can call `one` again, so transactions nest. A name is remembered only after its
      // recipe returns, so recipes that need each other in a circle would never end.
      const value = records.transaction(recipes[name])
      // Keeps a value that the recipe has already put into `made` itself.
      made[name] ??= value
    }
    return made[name]
  }

  // Tables differ in the name of their key, such as num or id, so it is looked up before the new
  // record's number is read.
  const add = (table: string, fields: Row = {}): number => records.add(table, fields)[records.key(table)]
  // The round is padded to six digits: round 12 gives 500101-2000012.
  const number = `500101-2${String(round).padStart(6, '0')}`
  const secret = `비밀 ${mark}`
  const person = { name: '김하늘', number, phone1: '01000001001', address: secret, memo: secret }
  const rental = { rental_type: 'o', rental_start: '2026-01-01', rental_end: '2026-12-31' }

  const order = (fields: Row, ...lines: Row[]): number => {
    // The client with the same personal details has to exist before the order is placed.
    one('client')
    return placeOrder(scope, { ...person, ...fields }, lines).order.num
  }
  /** A line with a concentrator. Numbers with H are home units, those with M portable ones. */
  const rent = (unit: string) => {
    const kind = unit.startsWith('H') ? '가정용' : '휴대용'
    // Must come before itemOf, which finds the stock item by the unit number that registering
    // gives it as barcode.
    registerUnit(scope, { number: unit, name: `${kind} 발생기`, kind })
    return { id: itemOf(unit), quantity: 1, selected_target: '대여', options: { bcode: [unit] } }
  }
  const itemOf = (unit: string): number => records.first('stock_items', { bcode: unit })!.num
  // A unit has two records, a stock item and a device, each with its own number. This gives the
  // device's number and itemOf the item's; both fail if the unit is not registered.
  const unitOf = (unit: string): number => records.first('oxygen_devices', { oxy_number: unit })!.num
  // Collects the first `count` lines of an order. With fewer than all of them, the order is only
  // partly collected.
  const collectLines = (num: number, count: number) => {
    const lines = records.list('order_lines', { order_id: num }).slice(0, count)
    collect(scope, records.get('orders', num)!, lines, { returnReason: '고장' })
    return num
  }
  const claim = (order_id: number, status: string) =>
    add('oxygen_claims', {
      ...person,
      order_id,
      status,
      patient_type: '일반',
      receipt_type: '동시접수',
      home_start_date: '2026-01-01',
      home_end_date: '2026-01-31',
      home_count: '1차',
      home_oxygen_number: `H-${mark}`,
      mobile_oxygen_number: `M-${mark}`,
    })
  const storeFile = (kind: string, owner: string | number): string =>
    files.store({ name: '서류.png', bytes: placeholderPicture }, { kind, owner }).key
  // Links two companies, so it is written through allRecords. The direction matters: the first
  // company asks and the second is asked.
  const share = (requester: number, target: number, status: string): number =>
    allRecords.add('company_shares', { requester, target, status }).num
  const firm = (): number => allRecords.add('companies', { name: `업체 ${mark}` }).num
  // Returns a recipe instead of running one, so the document is issued only when its name is asked
  // for. The result is its key, such as cashbill-43-1.
  const document = (kind: 'taxinvoice' | 'cashbill' | 'statement') => (): string =>
    issueDocument(scope, kind, { mgtKey: `${kind}-${mark}`, totalAmount: '1000', itemName: '대여료' }).mgtKey
  // Also returns a recipe, whose result is the member_id, such as M43-1, and not the record's key.
  // `payer` wraps the call in a function of its own, because its fields need the client, which
  // must not be created while the recipes are being set up.
  const member = (id: string, fields: Row) => (): string => {
    add('cms_members', { member_id: `${id}${mark}`, member_name: '김하늘', ...fields })
    return `${id}${mark}`
  }
  // The negative quantity marks the item as coming back, and the item is created first if needed.
  const request = (table: string, fields: Row) =>
    add(table, { ...fields, products: [{ b_product_id: one('item'), name3: '휠체어', quantity: -1 }] })

  // Each entry is a function, so nothing is created until its name is asked for. Entries without a
  // record of their own return a text, or a value that another recipe left behind.
  const recipes: Record<string, () => unknown> = {
    mark: () => mark,
    number: () => number,
    secret: () => secret,
    compactToday: () => digitsOf(dayText()),

    client: () => add('clients', { ...person, customer_type: '산소', sub_type: '일반' }),
    staff: () => add('staff', { userId: `s${mark}`, name: '새 담당자', role: 'user' }),
    // The proof runs out one minute after it is created, so a test has to use it soon. The result
    // is the proof's text, not a number.
    proof: () => {
      const proof = { staff_id: one('staff'), proof: `P${mark}`, until: Date.now() + 60_000 }
      return allRecords.add('reset_proofs', proof).proof
    },
    // Returns the other company's number, not that of the share.
    friend: () => {
      const friend = firm()
      share(company, friend, 'approved')
      return friend
    },
    // Here the other company asks and this one has yet to answer; in `outgoing` this company asked
    // and was rejected.
    incoming: () => share(firm(), company, 'waiting'),
    outgoing: () => share(company, firm(), 'rejected'),
    connection: () => add('service_connections', { apiType: `other ${mark}` }),
    shop: () => add('shop_logins', { site_id: 'eroum', login_id: 'hanbit' }),
    paper: () => storeFile('company paper', company),
    announcement: () => {
      const { id } = allRecords.add('announcements', { title: '공지', content: '내용', type: 'info' })
      const file = { name: '공지.png', bytes: placeholderPicture }
      files.of(allRecords).store(file, { kind: 'announcement', owner: id })
      return id
    },

    // The comma runs the item's recipe first and then returns the barcode that recipe stores.
    // Other entries below use the same form.
    barcode: () => (one('item'), `W-${mark}`),
    item: () =>
      add('stock_items', {
        name0: '보조기기',
        name1: '이동',
        name3: '휠체어',
        bcode: `W-${mark}`,
        quantity: 9,
      }),
    category: () => add('categories', { name: `분류 ${mark}`, parent: null }),
    set: () =>
      add('product_sets', { name: '입원 세트', categories: [{ id: 1, name: '기저귀', quantity: 1 }] }),

    sale: () => order({ delivery_status: 1 }, { id: one('item'), quantity: 2, buyprice: 5000 }),
    plain: () => order({ ...rental, rental_type: '' }, { id: one('item'), selected_target: '대여' }),
    diabetes: () => order({ rental_type: 'd' }),
    // Rents a home and a portable unit. `home`, `mobile` and many records below refer to these two
    // numbers.
    oxygen: () => order({ ...rental, oxygen_start: '2026-01-01' }, rent(`H-${mark}`), rent(`M-${mark}`)),
    // The suffix gives this order a unit of its own, so it does not compete with `oxygen` for the
    // same device. The other rentals do the same with their own letters.
    otherOxygen: () => order(rental, rent(`H-${mark}-O`)),
    // Creates an order, a claim and a battery together. The numbers of the last two are kept in
    // `made`, where the next two entries read them after making sure this recipe has run.
    assistive: () => {
      const num = order({ rental_type: 'a' }, { id: one('item') })
      made.assistiveClaim = add('assistance_claims', { ...person, order_id: num })
      made.battery = add('batteries', { order_id: num, barcode: 'B-1' })
      return num
    },
    assistiveClaim: () => (one('assistive'), made.assistiveClaim),
    battery: () => (one('assistive'), made.battery),
    // The order has one line and it is collected, so nothing stays with the client.
    collected: () => collectLines(order(rental, rent(`H-${mark}-C`)), 1),
    // One of two lines is collected and the other stays rented.
    partly: () => collectLines(order(rental, rent(`H-${mark}-P`), rent(`M-${mark}-P`)), 1),
    // Read back rather than added: collecting part of the order in `partly` creates this record.
    partial: () => records.first('partial_collections', { order_id: one('partly') })!.num,
    stopped: () => order({ ...rental, rental_status: 2 }, rent(`H-${mark}-T`)),
    cancelled: () => {
      const num = order({}, { id: one('item') })
      cancelOrder(scope, num, { reason: '단순 변심' })
      return num
    },
    trashed: () => {
      const num = order({})
      trashOrder(scope, num)
      return num
    },
    // Needs an existing staff record with the role of a manufacturer and fails without one. The
    // item carries that company's name, which connects the order to it.
    partnerOrder: () => {
      const { companykey } = allRecords.first('staff', { role: 'manufacturer' })!
      const { name } = allRecords.get('companies', companykey)!
      // This `made` is the new item's number and hides the outer record of results inside this
      // recipe.
      const made = add('stock_items', { name0: '보조기기', name3: '보행기', company: name })
      return order({ delivery_method: 3 }, { id: made, buyprice: 5000 })
    },
    payment: () => add('order_payments', { order_id: one('sale'), payment_status: '대기' }),
    memo: () => add('order_memos', { order_id: one('sale'), manager: '한지우', text: '메모' }),
    // Belongs to the same sale as the memo it refers to.
    feedback: () => add('order_feedbacks', { order_id: one('sale'), comment_id: one('memo'), title: '확인' }),
    document: () => storeFile('order', one('sale')),
    return: () => request('sale_returns', { original_order_id: one('sale'), return_date: dayText() }),
    repair: () => request('after_service_orders', { order_id: one('assistive'), as_date: dayText() }),

    oxygenClaim: () => claim(one('oxygen'), '청구등록'),
    // Has units of its own, separate from those of `oxygenClaim`. The portable unit's stock item
    // is kept for openMobileItem.
    openClaim: () => {
      const num = order(rental, rent(`H-${mark}-J`), rent(`M-${mark}-J`))
      made.openMobileItem = itemOf(`M-${mark}-J`)
      return claim(num, '청구정보저장')
    },
    openMobileItem: () => (one('openClaim'), made.openMobileItem),
    diabetesClaim: () => add('diabetes_claims', { ...person, order_id: one('diabetes') }),
    folder: () => add('claim_folders', { folder_name: '확인 필요' }),
    group: () => {
      const fields = { oxygen_data_id: one('oxygenClaim'), folder_id: one('folder') }
      return add('claim_groups', { ...fields, group_type: 'folder' })
    },
    suspension: () => add('claim_suspensions', { order_id: one('oxygen'), action: '중지', reason: '입원' }),
    failure: () => add('automation_failures', { order_id: one('oxygen'), patient_name: '김하늘' }),

    home: () => (one('oxygen'), `H-${mark}`),
    mobile: () => (one('oxygen'), `M-${mark}`),
    // Only registering the unit matters here. The order line that `rent` returns is dropped, so
    // the unit is in no order.
    spare: () => (rent(`H-${mark}-S`), `H-${mark}-S`),
    // The device's number, while homeItem gives the number of the stock item for the same unit.
    homeUnit: () => unitOf(one('home')),
    spareUnit: () => unitOf(one('spare')),
    homeItem: () => itemOf(one('home')),
    spareItem: () => itemOf(one('spare')),
    history: () => add('oxygen_history', { oxy_number: one('home'), history_type: '점검' }),
    schedule: () => add('oxygen_schedules', { oxy_number: one('home'), start_date: '2026-01-05' }),
    rentalEntry: () => add('rental_history', { order_id: one('oxygen'), type: '결제' }),
    electric: () => add('electric_discounts', { order_id: one('oxygen'), oxy_number: one('home') }),
    basicRecipient: () => add('basic_recipients', { client_id: one('client'), patient_name: '김하늘' }),
    target: () =>
      add('inspection_targets', {
        oxy_number: one('home'),
        visit_cycle: '1개월',
        replace_date: '2026-01-05',
      }),
    sheet: () =>
      add('inspection_sheets', { target_num: one('target'), rows: [{ visit_date: '2026-01-05' }] }),
    retrieval: () => add('retrieval_inspections', { product_barcode: one('home') }),
    card: () => add('care_cards', { patient_id: one('oxygen'), device_number: one('home') }),

    ledger: () => add('ledger_entries', { type: '입금', paid_at: '2026-01-05' }),
    // Returns the key stored in the transaction, not the number of the record; the card approval,
    // withdrawal and submission do likewise.
    transaction: () => (add('bank_transactions', { TransRefKey: `T${mark}`, Deposit: '5000' }), `T${mark}`),
    approval: () => (add('card_approvals', { ApprovalNumber: `A${mark}` }), `A${mark}`),
    member: member('M', { account_no: '123', status: 1 }),
    /** Has only an agreement. */
    newMember: member('N', { agreement_type: '1' }),
    /** Pays for the client, without pending withdrawals. */
    payer: () => member('P', { client_id: one('client'), status: 1 })(),
    // The first withdrawal date in the schedule as of now, so it moves with the calendar instead
    // of being fixed.
    withdrawalDay: () => scheduleOf(new Date()).withdraw.dates[0].date,
    withdrawal: () => {
      const fields = { member_id: one('member'), withdraw_date: one('withdrawalDay'), req_amt: 1000 }
      add('cms_withdrawals', { ...fields, message_no: `W${mark}` })
      return `W${mark}`
    },
    account: () =>
      add('virtual_accounts', {
        CUSNM: '김하늘',
        MOBILENO: '01000001001',
        VANO: `79${mark}`,
        PAYITEMNM: '대여료',
        PAYITEMAMT: 5000,
        RCPENDDT: '20991231',
        PAYMASDT: '20260105',
        RESULTCD: 'E211',
      }),
    // Reads the account's number back from its record, while `account` gives the record's own key.
    accountNumber: () => records.get('virtual_accounts', one('account'))!.VANO,
    comment: () => add('virtual_account_comments', { vkey: one('account'), txt: '통화함' }),

    taxinvoice: document('taxinvoice'),
    cashbill: document('cashbill'),
    statement: document('statement'),
    // `cashbill` is issued while the arguments are evaluated, so its record exists when it is
    // searched for. The confirmation number comes from what issuing it stored.
    receiptNumber: () => records.first('e_documents', { mgt_key: one('cashbill') })!.record.confirmNum,
    submission: () => (add('bulk_submissions', { submit_id: `S${mark}` }), `S${mark}`),
    fax: () => add('fax_addresses', { name: '한빛지사', fax_number: `031${mark}` }),
    branch: () => add('insurer_branches', { area: '경기', name: '한빛지사', fax: '0310009002' }),
    // Added through allRecords with the company set explicitly.
    institution: () => {
      const fields = { company_id: `I${mark}`, company_name: '새솔의원', companykey: company }
      return allRecords.add('institutions', fields).num
    },
    // The institution's code in company_id, not its record number.
    institutionCode: () => (one('institution'), `I${mark}`),
    type: () =>
      allRecords.add('institution_types', { type_code: '99', type_name: '기타', companykey: company }).num,
    intake: () => add('intake_records', { name: '김하늘' }),
  }
  // Up to this point only the round has advanced; no record exists until the caller asks for one.
  return one
}
