export { keepBasicRecipient } from './basic-recipients'
export { clientOf, clientOfOrder } from './clients'
export {
  addHistory,
  isRented,
  registerUnit,
  removeUnit,
  rentedSentence,
  setUnitState,
  unitOf,
  type DeviceEvent,
} from './devices'
export { barcodesOf, itemNumber, noteHoldings, type Occasion } from './holdings'
export {
  isOxygenLine,
  isRentalLine,
  lineKinds,
  orderFlags,
  orderKind,
  type OrderFlags,
  type OrderKind,
} from './order-kind'
export { changeItem, moveStock, type StockReason, type StockWarning } from './stock'
