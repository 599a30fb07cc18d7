import type { Row } from '../engine'
import { ask, type Company } from './company'
import { dayAfter, monthsOn } from './days'

/** Some units broke down and were replaced by others. */
function replaceUnits(company: Company): void {
  const { records } = company.scope
  const kind = { oxy_rental_type: '1' }
  const free = records.list('oxygen_devices', { ...kind, oxy_status: '0' }, { limit: 4 })
  const rented = records.list('oxygen_devices', { ...kind, oxy_status: '1' }, { limit: free.length })
  for (const [index, { oxy_number: from, order_id: orderId }] of rented.entries()) {
    const to = free[index].oxy_number
    const reason = ['소음 발생', '산소 농도 저하', '전원 불량', '정기 교체'][index]
    ask(company, 'POST /replaceOxygenItem', { orderId, oldBarcode: from, newBarcode: to, reason })
    const numbers = { orderId, oldOxyNumber: from, newOxyNumber: to }
    ask(company, 'POST /oxygenClaimData/updateOxygenNumber', numbers)
  }
}

/** A rented unit with its patient, as the lists of the care dashboard name them. */
function holderOf({ scope }: Company, unit: Row): Row {
  const order = scope.records.get('orders', unit.order_id)!
  return {
    ...{ oxy_number: unit.oxy_number, order_id: order.num, patient_name: order.name },
    ...{ patient_ssn: order.number, address: `${order.address} ${order.addressdetail ?? ''}`.trim() },
  }
}

/** Visits that are due soon, today or overdue, and the sheets that earlier ones have filled. */
function addInspections(company: Company, units: Row[]): void {
  const { scope, chance, diary, staff } = company
  const targets = units
    .filter(() => chance.isTrue(0.6))
    .map((unit) => ({
      ...{ ...holderOf(company, unit), oxy_name: unit.oxy_name, oxygen_id: unit.num },
      inspection_type: chance.pick(['정기점검', '필터교체']),
      visit_cycle: chance.pick(['1개월', '3개월', '3개월', '6개월']),
      replace_date: dayAfter(diary.today, chance.between(-12, 75)),
      status: chance.of({ 대기: 85, 진행중: 15 }),
    }))
  ask(company, 'POST /addInspectionTargets', { targets })
  const firm = scope.allRecords.get('companies', scope.company)!
  for (const target of scope.records.list('inspection_targets').filter(() => chance.isTrue(0.4))) {
    const order = scope.records.get('orders', target.order_id)!
    const visits = [5, 3, 1]
      .map((months) => monthsOn(diary.today, -months))
      .filter((day) => day > order.orderdate)
    if (!visits.length) continue
    const { sheetNum } = ask(company, 'GET /findOrCreateInspectionSheet/:targetNum', {
      targetNum: target.num,
    })
    const manager_name = chance.pick(staff)
    ask(company, 'PUT /updateInspectionSheet', {
      ...{ num: sheetNum, patient_name: target.patient_name, company_name: firm.name, manager_name },
      ...{
        first_rental_date: order.orderdate,
        contract_date: order.orderdate,
        visit_cycle: target.visit_cycle,
      },
      ...{ device_model: target.oxy_name, oxy_number: target.oxy_number, memo: '' },
      rows: visits.map((visit_date) => ({
        ...{
          visit_date,
          disinfection: 'O',
          flow_rate: '2.0',
          oxygen_concentration: String(chance.between(91, 95)),
        },
        ...{
          noise_level: String(chance.between(38, 44)),
          replacement_part: chance.pick(['', '흡입 필터', '캐뉼라']),
        },
        ...{
          inspection_result: '정상',
          patient_confirm: target.patient_name,
          inspector_confirm: manager_name,
        },
      })),
    })
    for (const created_at of visits) {
      ask(company, 'POST /createOxygenHistory', {
        ...{ oxy_number: target.oxy_number, history_type: '점검', category: '', created_at },
        ...{ customer_name: target.patient_name, notes: '정기 방문점검, 이상 없음' },
      })
    }
  }
}

/** Whoever has a concentrator at home pays less for electricity, once the power company knows of it. */
function addDiscounts(company: Company, units: Row[]): void {
  const { scope, chance, diary } = company
  const targets = units
    .filter((unit) => unit.oxy_rental_type === '1' && chance.isTrue(0.6))
    .map((unit) => {
      const claim = scope.records.first('oxygen_claims', { order_id: unit.order_id }, { sort: 'num desc' })
      return {
        ...{ ...holderOf(company, unit), product_name: unit.oxy_name, rental_type: '가정용' },
        ...{
          rental_start: unit.oxy_rental_start,
          rental_end: unit.oxy_rental_end,
          oxygen_id: claim?.num ?? null,
        },
        kepco_apply_date: chance.isTrue(0.7) ? dayAfter(diary.today, -chance.between(5, 200)) : null,
      }
    })
  ask(company, 'POST /addElectricDiscounts', { targets })
}

/** Some patients are in hospital just now; their units know it too. */
function addAdmissions(company: Company, units: Row[]): void {
  const { chance, diary } = company
  const chosen = units.filter((unit) => unit.oxy_rental_type === '1').filter((_, index) => index % 17 === 4)
  for (const [index, unit] of chosen.entries()) {
    const { patient_name: patientName, order_id: orderId } = holderOf(company, unit)
    const start = dayAfter(diary.today, -chance.between(2, 20))
    const reason = ['폐렴으로 입원', '가족 방문으로 두 달간 부재'][index % 2]
    const category = index % 2 ? { category: '기타' } : { category: '입원', categoryStartDate: start }
    const suspension = { orderId, patientName, action: '중지', actionDate: start, reason, ...category }
    ask(company, 'POST /oxygenSuspension', suspension)
    ask(company, 'POST /createOxygenSchedule', {
      ...{ oxy_number: unit.oxy_number, schedule_type: index % 2 ? '기타' : '입원', notes: reason },
      ...{ start_date: start, end_date: index % 2 ? dayAfter(start, 60) : null },
    })
  }
}

/** Units that came back are checked before they go out again; the last ones still wait for it. */
function inspectReturned(company: Company): void {
  const { scope, chance, diary, staff } = company
  for (const { num, return_date } of scope.records.list('retrieval_inspections')) {
    const inspection_date = dayAfter(return_date, chance.between(1, 6))
    if (inspection_date > dayAfter(diary.today, -8)) continue
    const isGood = chance.isTrue(0.85)
    ask(company, 'PUT /updateRetrievalInspection', {
      ...{ num, inspection_date, inspector: chance.pick(staff), dust_removal: 'O', disinfectant: 'O' },
      ...{
        exterior_cleaning: 'O',
        primary_filter: 'O',
        secondary_filter: 'O',
        flow_meter: 'O',
        vibration: 'O',
      },
      ...{ noise: isGood ? 'O' : 'X', alarm: 'O', o2_concentration: isGood ? '94%' : '82%' },
      ...{ judgment: isGood ? '합격' : '불합격', notes: isGood ? '' : '컴프레서 교체 필요' },
    })
  }
}

/** What belongs to concentrators that are out: inspections, electricity discounts, admissions, failures of the automation. */
export function addOxygenCare(company: Company): void {
  const { scope, chance } = company
  const { records } = scope
  replaceUnits(company)
  const units = records.list('oxygen_devices', { oxy_status: '1' }).filter((unit) => unit.order_id)
  addInspections(company, units)
  addDiscounts(company, units)
  addAdmissions(company, units)
  inspectReturned(company)

  for (const recipient of records.list('basic_recipients')) {
    if (chance.isTrue(0.2)) continue
    ask(company, 'PUT /updateBasicRecipient', {
      ...{ num: recipient.num, guarantee_institution: chance.pick(['수원시청', '화성시청', '강서구청']) },
      ...{ medical_aid_institution: '새솔호흡기내과의원', medical_institution_code: `31${chance.digits(6)}` },
      ...{ visit_type: 2, bank_name: '농협은행', account_number: `000${chance.digits(9)}` },
      account_holder: recipient.patient_name,
    })
  }

  const waiting = records.list('oxygen_claims', { status: ['환자등록', '위임내역등록'] })
  for (const [index, claim] of waiting.entries()) {
    if (index % 3) continue
    ask(company, 'POST /automationFailure', {
      ...{ patientId: claim.num, patientName: claim.name, orderId: claim.order_id, claimType: 'oxygen' },
      ...{ failureStep: '위임내역등록', failureReason: '신분증 파일이 첨부되지 않았습니다.' },
    })
  }
}
