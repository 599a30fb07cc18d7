import { bare, dayText, refuse, type Call, type Route, type Row } from '../engine'

const deviceRoutes: Route[] = [
  { on: 'GET /getOxygenList', list: 'oxygen_devices', search: ['oxy_number', 'oxy_name', 'oxy_rental_name'] },
  {
    on: 'POST /registerOxygen',
    create: 'oxygen_devices',
    before: ({ records, input }) => {
      if (!input.oxy_number) refuse(400, '관리번호를 입력해주세요.')
      if (records.first('oxygen_devices', { oxy_number: String(input.oxy_number) })) {
        refuse(409, '이미 등록된 관리번호입니다.')
      }
    },
  },
  {
    on: 'POST /bulkRegisterOxygen',
    pending: { data: { total: 0, inserted: 0, productInserted: 0, skipped: 0 } },
  },
  { on: 'DELETE /deleteOxygen', remove: 'oxygen_devices' },
  { on: 'POST /updateOxygenMemo', run: setMemo },
  { on: 'POST /updateOxygen', update: 'oxygen_devices' },
  {
    on: 'GET /getOxygenHistory',
    list: 'oxygen_history',
    by: ['oxy_number', 'rental_id'],
    sort: 'created_at desc',
  },
  { on: 'POST /createOxygenHistory', create: 'oxygen_history' },
  { on: 'POST /updateOxygenHistory', update: 'oxygen_history' },
  { on: 'DELETE /deleteOxygenHistory', remove: 'oxygen_history' },
  { on: 'GET /getOxygenSchedules', list: 'oxygen_schedules', by: ['oxy_number'], sort: 'start_date desc' },
  { on: 'POST /createOxygenSchedule', create: 'oxygen_schedules' },
  { on: 'POST /updateOxygenSchedule', update: 'oxygen_schedules' },
  { on: 'DELETE /deleteOxygenSchedule', remove: 'oxygen_schedules' },
  {
    on: 'GET /getOxygenNameByNumber',
    run: ({ records, input }) => ({
      data: {
        oxyName:
          records.first('oxygen_devices', { oxy_number: String(input.oxy_number ?? '') })?.oxy_name ?? '',
      },
    }),
  },
  {
    on: 'GET /getOxygenStatusSummary',
    run: ({ records }) => {
      const total = records.count('oxygen_devices')
      const available = records.count('oxygen_devices', { oxy_status: '0' })
      const rented = records.count('oxygen_devices', { oxy_status: '1' })
      return { data: { total, available, rented, other: total - available - rented } }
    },
  },
  { on: 'GET /getTerminatedOxygenList', pending: { data: [] } },
  { on: 'GET /getReplaceableOxygens', pending: { data: [] } },
  { on: 'POST /replaceOxygenItem', pending: {} },
  { on: 'POST /bulkReplaceOxygenItems', pending: { results: { success: [], failed: [] } } },
]

function setMemo({ records, input }: Call): void {
  records.change('oxygen_devices', input.num, { oxy_memo: input.memo ?? '' })
}

const rentalRoutes: Route[] = [
  { on: 'POST /getRentalList', run: () => bare({ rentals: [], totalItems: 0, totalPages: 1 }) },
  { on: 'POST /extendRental', pending: {} },
  { on: 'POST /updateRental/:orderId', update: 'orders', key: 'order_id' },
  { on: 'POST /stopRental', pending: { message: '' } },
  { on: 'POST /partialStopRental', pending: {} },
  { on: 'POST /cancelStopRental/:orderId', pending: { message: '' } },
  { on: 'GET /getRentalHistory/:orderId', list: 'rental_history', by: ['order_id'], sort: 'num desc' },
  { on: 'POST /saveRentalHistory', create: 'rental_history' },
  { on: 'DELETE /deleteRentalHistory/:num', remove: 'rental_history' },
  { on: 'PUT /updateRentalHistoryMemo/:num', update: 'rental_history', only: ['memo'] },
  { on: 'PUT /updateRentalHistoryPaymentStatus/:num', update: 'rental_history', only: ['payment_status'] },
]

/** Adds one record for every element of `targets`. */
const addAll = (table: string) => (call: Call) => {
  const targets: Row[] = Array.isArray(call.input.targets) ? call.input.targets : []
  for (const { num: _, companykey: __, ...target } of targets) call.records.add(table, target)
  return { affectedRows: targets.length }
}

function sheetOf({ records, input }: Call): Row {
  const target_num = Number(input.target_num)
  const target = records.get('inspection_targets', target_num)
  if (!target) refuse(404, '점검 대상을 찾을 수 없습니다.')
  const sheet = records.first('inspection_sheets', { target_num })
  return { sheetNum: (sheet ?? records.add('inspection_sheets', { target_num, rows: [] })).num }
}

/** The sheet's head beside every visit; a sheet without visits is one row without a date. */
function sheetRows({ records, input }: Call): Row {
  const { rows = [], ...head } =
    records.get('inspection_sheets', input.sheet_num) ?? refuse(404, '점검표를 찾을 수 없습니다.')
  return { data: rows.length ? rows.map((row: Row) => ({ ...head, ...row, num: head.num })) : [head] }
}

const inspectionRoutes: Route[] = [
  { on: 'GET /getInspectionList', list: 'inspection_targets' },
  { on: 'POST /addInspectionTargets', run: addAll('inspection_targets') },
  {
    on: 'PUT /updateInspectionReplaceDate',
    run: ({ records, input }) =>
      void records.change('inspection_targets', input.num, { replace_date: input.replace_date }),
  },
  { on: 'PUT /updateInspectionStatus', update: 'inspection_targets', only: ['status'] },
  { on: 'DELETE /deleteInspectionTarget/:num', remove: 'inspection_targets' },
  { on: 'GET /findOrCreateInspectionSheet/:targetNum', run: sheetOf },
  { on: 'GET /getInspectionSheetDetail/:sheetNum', run: sheetRows },
  { on: 'PUT /updateInspectionSheet', update: 'inspection_sheets' },
  {
    on: 'GET /getRetrievalInspections',
    list: 'retrieval_inspections',
    by: ['product_barcode'],
    sort: 'num desc',
  },
  {
    on: 'POST /createRetrievalInspection',
    create: 'retrieval_inspections',
    before: ({ input }) => void (input.return_date = dayText()),
  },
  { on: 'PUT /updateRetrievalInspection', update: 'retrieval_inspections' },
  { on: 'DELETE /deleteRetrievalInspection', remove: 'retrieval_inspections' },
]

const signature = ({ input }: Call) => ({
  patient_name: String(input.patient_name ?? ''),
  resident_number: String(input.resident_number ?? '').replace(/\D/g, ''),
})

const careRoutes: Route[] = [
  {
    on: 'GET /getElectricDiscounts',
    list: 'electric_discounts',
    search: ['patient_name', 'oxy_number'],
    sort: 'num desc',
  },
  { on: 'POST /addElectricDiscounts', run: addAll('electric_discounts') },
  { on: 'DELETE /deleteElectricDiscount', remove: 'electric_discounts' },
  {
    on: 'PUT /updateElectricDiscountKepcoDate',
    run: ({ records, input }) =>
      void records.change('electric_discounts', input.num, { kepco_apply_date: input.kepco_apply_date }),
  },
  { on: 'GET /getBasicRecipients', list: 'basic_recipients', search: ['patient_name'] },
  { on: 'PUT /updateBasicRecipient', update: 'basic_recipients' },
  { on: 'DELETE /deleteBasicRecipient', remove: 'basic_recipients' },
  { on: 'GET /getBasicRecipientCandidates', pending: { data: [] } },
  { on: 'GET /getBasicRecipientInstitutionHistory', pending: { data: [] } },
  { on: 'POST /getOxygenCareByDevices', list: 'care_cards', by: ['patient_id'] },
  { on: 'POST /saveOxygenCareList', pending: { data: [] } },
  {
    on: 'GET /patient/signature',
    run: (call) => ({
      data: call.records.first('patient_signatures', signature(call))?.signature_data ?? null,
    }),
  },
  {
    on: 'POST /patient/signature',
    run: (call) =>
      void call.records.save('patient_signatures', signature(call), {
        signature_data: call.input.signature_data,
      }),
  },
  {
    on: 'DELETE /patient/signature',
    run: (call) => void call.records.remove('patient_signatures', signature(call)),
  },
]

export const deviceGroupRoutes: Route[] = [
  ...deviceRoutes,
  ...rentalRoutes,
  ...inspectionRoutes,
  ...careRoutes,
]
