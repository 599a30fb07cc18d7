/** Exports for other areas. They open screens by name (`app/screens.ts`). */
export type * from './pickers/picked'
export { rentalPeriod } from './pickers/products/rented-unit'
export * from './shared/return-fields'
export { default as ReturnFields } from './shared/ReturnFields.vue'
export { lineKey, lineNames } from './shared/line-view'
