import {
  inSnakeCase,
  monthsLater,
  plainDay,
  refuse,
  writableFields,
  type Call,
  type Route,
  type Row,
} from '../engine'
import { listByOrder, listPatients } from './by-order'

/** "K1 K0" → "K1". The first key is the deposit that paid the claim, the others were cleared before. */
const keyOfDeposit = (keys: unknown) => String(keys ?? '').split(' ')[0]

/**
 * Stores which bank deposit paid which claim. A deposit pays one claim: deposits of other claims are skipped. A cleared
 * claim keeps the key, so that the same deposit is not suggested again.
 */
function save({ records }: Call, items: Row[]): Row {
  const saved: number[] = []
  const skipped: Row[] = []
  for (const { claimId, depositDate, depositAmount, refKey } of items) {
    const claim = records.get('assistance_claims', claimId)
    const key = keyOfDeposit(refKey)
    const paid = key ? records.list('assistance_claims', { deposit_date: { not: null } }) : []
    const isTaken = paid.some((one) => one.num !== claim?.num && keyOfDeposit(one.deposit_ref_key) === key)
    const reason = !claim ? 'not_found' : isTaken ? 'duplicate' : ''
    if (reason || !claim) {
      skipped.push({ claimId, reason })
      continue
    }
    records.change('assistance_claims', claim.num, {
      deposit_date: depositDate,
      deposit_amount: depositAmount,
      deposit_ref_key: String(refKey ?? ''),
    })
    saved.push(claim.num)
  }
  return { data: { saved, skipped }, message: `${saved.length}건의 입금 내역이 저장되었습니다.` }
}

function deposit(call: Call): Row {
  const { action, items, claim_id } = call.input
  if (action === 'save') return save(call, items ?? [])
  if (action !== 'clear') refuse(400, '알 수 없는 요청입니다.')
  const open = { deposit_date: null, deposit_amount: null }
  if (!call.records.change('assistance_claims', claim_id, open)) refuse(404, '청구 정보를 찾을 수 없습니다.')
  return { data: { saved: [], skipped: [] }, message: '입금 내역이 해제되었습니다.' }
}

/** Stores data read by the automation in the order's newest claim. Blank values change nothing. */
const fillIn =
  (names: string[]) =>
  ({ records, input }: Call): Row => {
    const claim = records.first(
      'assistance_claims',
      { order_id: Number(input.order_id) || null },
      { sort: 'num desc' },
    )
    if (!claim) refuse(404, '청구 정보를 찾을 수 없습니다.')
    const read = names.filter((name) => String(input[name] ?? '').trim()).map((name) => [name, input[name]])
    return { data: records.change('assistance_claims', claim.num, Object.fromEntries(read)) }
  }

/** The audiometry of a hearing aid is sent as a nested object, but stored with the other fields. */
const flattenHearing = ({ input }: Call) => {
  Object.assign(input, inSnakeCase(input.hearing ?? {}))
  delete input.hearing
}

/** The insurer pays for new batteries of a wheelchair after a year and a half. */
const BATTERY_MONTHS = 18

/** An order has one battery record. Each new date in it counts as a replacement. */
function saveBattery(call: Call, known?: Row): Row {
  const fields = writableFields(call, 'batteries')
  const day = plainDay(fields.replacement_date)
  const isNew = day && day !== known?.replacement_date
  const values = {
    ...fields,
    ...('replacement_date' in fields && {
      replacement_date: day,
      next_replacement_date: day && monthsLater(day, BATTERY_MONTHS),
      replacement_count: (known?.replacement_count ?? 0) + (isNew ? 1 : 0),
    }),
  }
  const battery = known
    ? call.records.change('batteries', known.id, values)
    : call.records.add('batteries', values)
  return { data: battery, message: '저장되었습니다.' }
}

export const assistanceRoutes: Route[] = [
  { on: 'GET /assistanceClaimData/:orderId', run: listByOrder('assistance_claims') },
  {
    on: 'POST /assistanceClaimData',
    required: ['orderId'],
    create: 'assistance_claims',
    before: flattenHearing,
  },
  { on: 'PUT /assistanceClaimData/:num', update: 'assistance_claims', before: flattenHearing },
  {
    on: 'PUT /assistancePrescriptionData/:orderId',
    run: fillIn([
      ...['prescription_date', 'doctor_license_no', 'doctor_name', 'care_institution_no'],
      ...['care_institution_name', 'patient_status'],
    ]),
  },
  {
    on: 'PUT /assistancePurchaseData/:orderId',
    run: fillIn([
      ...['model_name', 'manufacturer_name', 'manufacture_date', 'product_serial_number'],
      ...['base_amount', 'notice_amount', 'personal_amount', 'claim_amount'],
    ]),
  },
  { on: 'POST /assistanceDeposit', required: ['action', 'items[]?'], run: deposit },
  { on: 'GET /getAllAssistancePatients', run: listPatients('assistance_claims') },
  { on: 'GET /battery/:orderId', get: 'batteries', matchBy: ['order_id'] },
  {
    on: 'POST /battery',
    required: ['orderId'],
    run: (call) =>
      saveBattery(call, call.records.first('batteries', { order_id: Number(call.input.order_id) || null })),
  },
  {
    on: 'PUT /battery/:id',
    run: (call) =>
      saveBattery(
        call,
        call.records.get('batteries', call.input.id) ?? refuse(404, '배터리 정보를 찾을 수 없습니다.'),
      ),
  },
]
