/*
 * Gives a demo company the care records that surround its rented oxygen units. addOxygenCare is
 * the entry point: it swaps some units first, then reads the rented ones with an order into one
 * list that the inspection, discount, suspension and care card steps share, while the remaining
 * steps query their own tables. Data is written with requests through ask, except the unit memos,
 * which are changed directly in the records. Random draws and the current day come from the
 * company object.
 */
import type { Row } from '../engine'
import { failureFields } from './claim-steps'
import { ask, type Company } from './company'
import { dayAfter, monthsOn } from './days'
import { signatureOf } from './documents'

/** Replaces some rented units. */
function replaceUnits(company: Company): void {
  const { records } = company.scope
  const kind = { oxy_rental_type: '1' }
  const free = records.list('oxygen_devices', { ...kind, oxy_status: '0' }, { limit: 4 })
  // The limit pairs each rented unit with a free one: with three free units at most three rented
  // ones are read, so free[index] exists. The limit of four above also matches the four reasons
  // below.
  const rented = records.list('oxygen_devices', { ...kind, oxy_status: '1' }, { limit: free.length })
  for (const [index, { oxy_number: from, order_id: orderId }] of rented.entries()) {
    const to = free[index].oxy_number
    const reason = ['소음 발생', '산소 농도 저하', '전원 불량', '정기 교체'][index]
    ask(company, 'POST /replaceOxygenItem', { orderId, oldBarcode: from, newBarcode: to, reason })
    const numbers = { orderId, oldOxyNumber: from, newOxyNumber: to }
    ask(company, 'POST /oxygenClaimData/updateOxygenNumber', numbers)
  }
}

/** A rented unit with its patient, in the fields of the care lists. */
function holderOf({ scope }: Company, unit: Row): Row {
  // The unit must carry the number of an existing order, which is why addOxygenCare drops units
  // without an order_id. The detail part of the address may be missing, and trim then removes the
  // space left behind.
  const order = scope.records.get('orders', unit.order_id)!
  return {
    oxy_number: unit.oxy_number,
    order_id: order.num,
    patient_name: order.name,
    patient_ssn: order.number,
    address: `${order.address} ${order.addressdetail ?? ''}`.trim(),
  }
}

/** Adds inspections that are due soon, today or overdue, and the sheets of earlier ones. */
function addInspections(company: Company, units: Row[]): void {
  const { scope, random, timeline, staff } = company
  // Roughly 60 percent of the units become targets. The offset of -12 to 75 days sets how urgent
  // one is: -5 is five days overdue, 0 is due today. Listing 3개월 twice makes it about half of the
  // visit cycles.
  const targets = units
    .filter(() => random.isTrue(0.6))
    .map((unit) => ({
      ...holderOf(company, unit),
      oxy_name: unit.oxy_name,
      oxygen_id: unit.num,
      inspection_type: random.pick(['정기점검', '필터교체']),
      visit_cycle: random.pick(['1개월', '3개월', '3개월', '6개월']),
      replace_date: dayAfter(timeline.today, random.between(-12, 75)),
      status: random.weighted({ 대기: 85, 진행중: 15 }),
    }))
  ask(company, 'POST /addInspectionTargets', { targets })
  const firm = scope.allRecords.get('companies', scope.company)!
  for (const target of scope.records.list('inspection_targets').filter(() => random.isTrue(0.4))) {
    const order = scope.records.get('orders', target.order_id)!
    // Visits five, three and one months ago, oldest first, kept if they fall after the order day.
    // An order from four months ago keeps the last two; a visit on the order day itself is
    // dropped.
    const visits = [5, 3, 1]
      .map((months) => monthsOn(timeline.today, -months))
      .filter((day) => day > order.orderdate)
    if (!visits.length) continue
    const { sheetNum } = ask(company, 'GET /findOrCreateInspectionSheet/:targetNum', {
      targetNum: target.num,
    })
    // Drawn once per sheet, so the manager in the header and the inspector who confirms the rows
    // are the same person.
    const manager_name = random.pick(staff)
    ask(company, 'PUT /updateInspectionSheet', {
      num: sheetNum,
      patient_name: target.patient_name,
      company_name: firm.name,
      manager_name,
      first_rental_date: order.orderdate,
      contract_date: order.orderdate,
      visit_cycle: target.visit_cycle,
      device_model: target.oxy_name,
      oxy_number: target.oxy_number,
      memo: '',
      rows: visits.map((visit_date) => ({
        visit_date,
        disinfection: 'O',
        flow_rate: '2.0',
        oxygen_concentration: String(random.between(91, 95)),
        noise_level: String(random.between(38, 44)),
        replacement_part: random.pick(['', '흡입 필터', '캐뉼라']),
        inspection_result: '정상',
        patient_confirm: target.patient_name,
        inspector_confirm: manager_name,
      })),
    })
    for (const created_at of visits) {
      ask(company, 'POST /createOxygenHistory', {
        oxy_number: target.oxy_number,
        history_type: '점검',
        category: '',
        created_at,
        customer_name: target.patient_name,
        notes: '정기 방문점검, 이상 없음',
      })
    }
  }
}

/** Adds electricity discounts for home units. Some are not registered with the power company yet. */
function addDiscounts(company: Company, units: Row[]): void {
  const { scope, random, timeline } = company
  const targets = units
    .filter((unit) => unit.oxy_rental_type === '1' && random.isTrue(0.6))
    .map((unit) => {
      const claim = scope.records.first('oxygen_claims', { order_id: unit.order_id }, { sort: 'num desc' })
      // Holds false for about 30 percent of the units, otherwise a day 5 to 40 days after the
      // rental start. Both false and a day still to come end up as null below: a rental that began
      // 10 days ago with a draw of 30 has not been applied for yet.
      const applied = random.isTrue(0.7) && dayAfter(unit.oxy_rental_start, random.between(5, 40))
      return {
        ...holderOf(company, unit),
        product_name: unit.oxy_name,
        rental_type: '가정용',
        rental_start: unit.oxy_rental_start,
        rental_end: unit.oxy_rental_end,
        oxygen_id: claim?.num ?? null,
        kepco_apply_date: applied && applied <= timeline.today ? applied : null,
      }
    })
  ask(company, 'POST /addElectricDiscounts', { targets: [...targets, ...endedDiscounts(company)] })
}

/** Discounts of patients who have returned the unit. The power company must still be informed. */
function endedDiscounts({ scope }: Company): Row[] {
  // Takes the last four orders of the list. One without a home line or a claim drops out through
  // the empty array, so fewer than four may result.
  const ended = scope.records.list('orders', { kind: 'oxygen', delivery_status: 4 }).slice(-4)
  return ended.flatMap((order) => {
    const claim = scope.records.first('oxygen_claims', { order_id: order.num }, { sort: 'num desc' })
    const line = scope.records
      .list('order_lines', { order_id: order.num })
      .find(({ name2 }) => name2 === '가정용')
    if (!line || !claim) return []
    return {
      oxy_number: line.options.bcode[0],
      product_name: line.name3,
      rental_type: '가정용',
      patient_name: order.name,
      patient_ssn: order.number,
      address: order.address,
      order_id: order.num,
      rental_start: order.rental_start,
      rental_end: order.rental_end,
      oxygen_id: claim.num,
      kepco_apply_date: dayAfter(order.orderdate, 9),
    }
  })
}

/** Suspends the therapy of some patients, also in the history and schedule of their units. */
function addAdmissions(company: Company, units: Row[]): void {
  const { random, timeline } = company
  // The second index counts home units only, so the 5th, 22nd, 39th and so on are chosen. With
  // fewer than five home units nobody is suspended.
  const chosen = units.filter((unit) => unit.oxy_rental_type === '1').filter((_, index) => index % 17 === 4)
  for (const [index, unit] of chosen.entries()) {
    const { patient_name: patientName, order_id: orderId } = holderOf(company, unit)
    const start = dayAfter(timeline.today, -random.between(2, 20))
    // Even positions are hospital stays and odd ones are absences. The same parity test picks the
    // category, the history entry and the schedule below, so all of them must change together.
    const reason = ['폐렴으로 입원', '가족 방문으로 두 달간 부재'][index % 2]
    const category = index % 2 ? { category: '기타' } : { category: '입원', categoryStartDate: start }
    const suspension = { orderId, patientName, action: '중지', actionDate: start, reason, ...category }
    ask(company, 'POST /oxygenSuspension', suspension)
    ask(company, 'POST /createOxygenHistory', {
      oxy_number: unit.oxy_number,
      history_type: '중지',
      category: index % 2 ? '기타' : '입원',
      customer_name: patientName,
      notes: reason,
      created_at: start,
    })
    // An absence ends after 60 days, in line with the two months in its reason, while a hospital
    // stay has no known end and is sent with null.
    ask(company, 'POST /createOxygenSchedule', {
      oxy_number: unit.oxy_number,
      schedule_type: index % 2 ? '기타' : '입원',
      notes: reason,
      start_date: start,
      end_date: index % 2 ? dayAfter(start, 60) : null,
    })
  }
}

/** Checks returned units. The latest ones are still unchecked. */
function inspectReturned(company: Company): void {
  const { scope, random, timeline, staff } = company
  for (const { num, return_date } of scope.records.list('retrieval_inspections')) {
    const inspection_date = dayAfter(return_date, random.between(1, 6))
    // Leaves out inspections that would fall within the last week, so the latest returns stay
    // unchecked. A return 10 days ago with a draw of 3 lands 7 days ago and is skipped; a draw of
    // 2 lands on the limit and is kept.
    if (inspection_date > dayAfter(timeline.today, -8)) continue
    // One draw decides the noise, the oxygen concentration, the judgment and the note, so these
    // four agree.
    const isGood = random.isTrue(0.85)
    ask(company, 'PUT /updateRetrievalInspection', {
      num,
      inspection_date,
      inspector: random.pick(staff),
      dust_removal: 'O',
      disinfectant: 'O',
      exterior_cleaning: 'O',
      primary_filter: 'O',
      secondary_filter: 'O',
      flow_meter: 'O',
      vibration: 'O',
      noise: isGood ? 'O' : 'X',
      alarm: 'O',
      o2_concentration: isGood ? '94%' : '82%',
      judgment: isGood ? '합격' : '불합격',
      notes: isGood ? '' : '컴프레서 교체 필요',
    })
  }
}

/** Adds the patient records that the law requires: checks, training and visits, signed by both sides. */
function addCareCards(company: Company, units: Row[]): void {
  const { scope, random, timeline, staff } = company
  const firm = scope.allRecords.get('companies', scope.company)!
  // An order with two units appears twice in the list, so the Set removes repeats before the index
  // is applied. The 2nd, 7th, 12th order and so on are taken, nine at most.
  const orders = [...new Set(units.map((unit) => unit.order_id))]
    .filter((_, index) => index % 5 === 1)
    .slice(0, 9)
  for (const num of orders) {
    const order = scope.records.get('orders', num)!
    const inspector = signatureOf(random.pick(staff))
    const patient = signatureOf(order.name)
    const visits = [4, 2]
      .map((months) => monthsOn(timeline.today, -months))
      .filter((day) => day > order.orderdate)
    ask(company, 'POST /saveOxygenCareList', {
      records: units
        .filter((unit) => unit.order_id === num)
        .map((unit) => ({
          num: null,
          patient_id: num,
          patient_name: order.name,
          patient_phone: order.phone1,
          birth_date: '',
          check_date: order.orderdate,
          edu_date: order.orderdate,
          install_date: order.orderdate,
          device_type: unit.oxy_rental_type === '0' ? 'portable' : 'home',
          device_number: unit.oxy_number,
          device_name: unit.oxy_name,
          contract_period: `${order.oxygen_start} ~ ${order.oxygen_end}`,
          flow_rate_lpm: '2',
          oxygen_concentration: '93',
          alarm_working: 1,
          inspection_result: '정상',
          actions_taken: '',
          inspector_sign: inspector,
          patient_sign: patient,
          retrieve_date: '',
          notes: '',
          perf_check_equipment: 1,
          perf_check_alarm: 1,
          perf_check_cleaning: 1,
          edu_check_usage: 1,
          edu_check_emergency: 1,
          edu_check_other: 0,
          provider_name: firm.name,
          provider_phone: firm.phone,
          provider_callcenter: firm.phone,
          visit_rows: visits.map((date) => ({
            date,
            flowRate: '2',
            oxygenConc: String(random.between(91, 95)),
            noiseLevel: '41',
            alarmStatus: '정상',
            actions: '필터 청소',
            result: '정상',
            inspectorSign: inspector,
            patientSign: patient,
          })),
        })),
    })
    const signed = { patientName: order.name, residentNumber: order.number, signatureData: patient }
    ask(company, 'POST /patient/signature', signed)
  }
}

/** Completes the basic recipients. Some have a second institution, some lack data, and some are not listed. */
function completeRecipients(company: Company): void {
  const { scope, random } = company
  const towns = ['수원시청', '화성시청', '강서구청']
  for (const [index, { num, patient_name }] of scope.records.list('basic_recipients').entries()) {
    if (index % 6 === 5) {
      ask(company, 'DELETE /deleteBasicRecipient', { num })
      continue
    }
    if (index % 6 === 4) continue
    // Positions 0 and 3 of each six yield the first two towns, so two updates go out with the same
    // num, 수원시청 first. Otherwise the remainder is the index itself: 1 gives 화성시청 and 2 gives 강서구청.
    for (const guarantee_institution of index % 3 ? [towns[index % 3]] : towns.slice(0, 2)) {
      ask(company, 'PUT /updateBasicRecipient', {
        num,
        guarantee_institution,
        medical_aid_institution: '새솔호흡기내과의원',
        medical_institution_code: `31${random.digits(6)}`,
        visit_type: 2,
        bank_name: '농협은행',
        account_number: `000${random.digits(9)}`,
        account_holder: patient_name,
        account_resident: '',
      })
    }
  }
}

/** Adds memos to some units. */
function writeUnitMemos({ scope }: Company): void {
  const memos = [
    '필터 덮개 교체함',
    '소음 약간 있음, 다음 점검 때 확인',
    '예비 배터리 함께 보관',
    '외관 흠집 있음',
  ]
  for (const [index, { num }] of scope.records.list('oxygen_devices').entries()) {
    // The bitwise and drops the fraction and wraps around the four memos: index 13 gives 1.44 and
    // memo 1, index 40 gives 4.44 and memo 0. A list of another length would need a different
    // calculation.
    if (index % 9 === 4) scope.records.change('oxygen_devices', num, { oxy_memo: memos[(index / 9) & 3] })
  }
}

/** Adds what rented concentrators need: inspections, electricity discounts, suspensions, care cards. */
export function addOxygenCare(company: Company): void {
  const { records } = company.scope
  replaceUnits(company)
  // Read after the replacements so that the list reflects them. Later steps rely on order_id,
  // which holderOf uses to fetch the order.
  const units = records.list('oxygen_devices', { oxy_status: '1' }).filter((unit) => unit.order_id)
  addInspections(company, units)
  addDiscounts(company, units)
  addAdmissions(company, units)
  inspectReturned(company)
  writeUnitMemos(company)
  addCareCards(company, units)
  completeRecipients(company)

  const waiting = records.list('oxygen_claims', { status: ['환자등록', '위임내역등록'] })
  for (const [index, claim] of waiting.entries()) {
    if (index % 3) continue
    // Reached for positions 0, 3, 6 and so on, so seven waiting claims produce three failures.
    // patientId carries the number of the claim, and failureFields is spread last, so its values
    // win over equal keys above it.
    ask(company, 'POST /automationFailure', {
      patientId: claim.num,
      patientName: claim.name,
      orderId: claim.order_id,
      claimType: 'oxygen',
      failureStep: '위임내역등록',
      ...failureFields(claim, '신분증 파일이 첨부되지 않았습니다.'),
    })
  }
}
