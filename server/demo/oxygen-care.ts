import type { Row } from '../engine'
import { ask, type Company } from './company'
import { dayAfter } from './diary'

/** Some units broke down and were replaced by others. */
function replaceUnits(company: Company): void {
  const { records } = company.scope
  const kind = { oxy_rental_type: '1' }
  const free = records.list('oxygen_devices', { ...kind, oxy_status: '0' }, { limit: 3 })
  const rented = records.list('oxygen_devices', { ...kind, oxy_status: '1' }, { limit: free.length })
  for (const [index, { oxy_number: from, order_id: orderId }] of rented.entries()) {
    const to = free[index].oxy_number
    ask(company, 'POST /replaceOxygenItem', {
      orderId,
      oldBarcode: from,
      newBarcode: to,
      reason: '소음 발생',
    })
    ask(company, 'POST /oxygenClaimData/updateOxygenNumber', {
      orderId,
      oldOxyNumber: from,
      newOxyNumber: to,
    })
  }
}

/** Inspections, electricity discounts and suspensions: what belongs to concentrators that are out. */
export function addOxygenCare(company: Company): void {
  const { scope, chance, diary } = company
  const { records } = scope
  replaceUnits(company)
  const units = records.list('oxygen_devices', { oxy_status: '1' }).filter((unit) => unit.order_id)
  const about = (unit: Row) => {
    const order = records.get('orders', unit.order_id)!
    return {
      ...{ oxy_number: unit.oxy_number, oxy_name: unit.oxy_name, order_id: order.num, oxygen_id: unit.num },
      ...{ patient_name: order.name, patient_ssn: order.number, address: order.address },
    }
  }
  const chosen = (share: number) => units.filter(() => chance.isTrue(share))
  const inspections = chosen(0.6).map((unit) => ({
    ...about(unit),
    inspection_type: chance.pick(['정기점검', '필터교체']),
    visit_cycle: chance.pick(['1개월', '3개월', '3개월', '6개월']),
    replace_date: dayAfter(diary.today, chance.between(-12, 75)),
    status: chance.of({ 대기: 85, 진행중: 15 }),
  }))
  ask(company, 'POST /addInspectionTargets', { targets: inspections })
  const discounts = chosen(0.45).map((unit) => ({
    ...about(unit),
    kepco_apply_date: chance.isTrue(0.7) ? dayAfter(diary.today, -chance.between(5, 200)) : null,
  }))
  ask(company, 'POST /addElectricDiscounts', { targets: discounts })

  for (const { patient_name, order_id } of chosen(0.07).map(about)) {
    const start = dayAfter(diary.today, -chance.between(5, 40))
    const suspension = {
      orderId: order_id,
      patientName: patient_name,
      category: '입원',
      categoryStartDate: start,
    }
    ask(company, 'POST /oxygenSuspension', {
      ...suspension,
      action: '중지',
      actionDate: start,
      reason: '폐렴으로 입원',
    })
    if (chance.isTrue(0.5)) {
      const actionDate = dayAfter(start, 4)
      ask(company, 'POST /oxygenSuspension', { ...suspension, action: '재개', actionDate, reason: '퇴원' })
    }
  }

  for (const recipient of records.list('basic_recipients')) {
    records.change('basic_recipients', recipient.num, {
      guarantee_institution: chance.pick(['수원시청', '화성시청', '강서구청']),
      medical_institution_code: `31${chance.digits(6)}`,
      ...{ visit_type: 2, bank_name: '농협은행', account_number: `000${chance.digits(9)}` },
      account_holder: recipient.patient_name,
    })
  }

  const waiting = records.list('oxygen_claims', { status: ['환자등록', '위임내역등록'] })
  for (const claim of waiting.filter(() => chance.isTrue(0.25))) {
    ask(company, 'POST /automationFailure', {
      ...{ patientId: claim.num, patientName: claim.name, orderId: claim.order_id, claimType: 'oxygen' },
      ...{ failureStep: claim.status === '환자등록' ? '위임내역등록' : '청구등록' },
      failureReason: chance.pick(['공단 화면이 응답하지 않았습니다.', '처방전 첨부파일을 찾을 수 없습니다.']),
    })
  }
}
