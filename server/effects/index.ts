export {
  clientOf,
  clientsFor,
  clientsLike,
  customerOfOrder,
  findClient,
  ordersLike,
  ordersOf,
  withClients,
} from './clients'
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
export { barcodesOf, GOODS_ARE_BACK, itemNumber, trackHoldings } from './holdings'
export { concentratorsOf, isConcentrator, isRentalLine, orderFlags, orderKind } from './order-kind'
export { changeItem, moveStock, type StockWarning } from './stock'
